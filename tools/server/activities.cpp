#include "server/features.h"

namespace server {

void countPurchase(Turn& turn) {
    for (msg::pPayActivity3& activity : *turn.account.mutable_activities()->mutable_activites3())
        if (activity.paycount() > 0) activity.set_paycount(activity.paycount() - 1);
}

/// Days count from 1.
static void getDay(Turn& turn, const msg::cPayActivity1Get& request, msg::sPayActivity1Get& reply) {
    msg::pPayActivity1& activity = recordOf(turn.account.mutable_activities()->mutable_activites1(),
                                            &msg::pPayActivity1::id, request.id());
    const Items* days[] = {&activity.day1(), &activity.day2(), &activity.day3()};
    const int32_t place = request.day() - 1;
    require(place >= 0 && place < activity.state_size() && activity.state(place) == Complete, eResult::Fail);
    activity.set_state(place, Taken);
    *reply.mutable_items() = grant(turn, *days[place]);
}

/// Open once `payCount`, the purchases still to make, is 0.
static void getForPurchases(Turn& turn, const msg::cPayActivity3Get& request, msg::sPayActivity3Get& reply) {
    msg::pPayActivity3& activity = recordOf(turn.account.mutable_activities()->mutable_activites3(),
                                            &msg::pPayActivity3::id, request.id());
    require(activity.paycount() == 0 && activity.isget() == 0, eResult::Fail);
    activity.set_isget(1);
    *reply.mutable_items() = grant(turn, activity.reward());
}

/// The first kind opens one reward on each of its first three days.
static void settleActivities(Turn& turn) {
    auto& held = *turn.account.mutable_activities();
    const msg::sPayActivityList& offers = turn.tables.offers.activities();
    if (held.ByteSizeLong() == 0) {
        held = offers;
        for (msg::pPayActivity1& activity : *held.mutable_activites1()) {
            activity.set_time(turn.now + activity.time());
            for (int day = 0; day < 3; ++day) activity.add_state(Running);
        }
        for (msg::pPayActivity2& activity : *held.mutable_activites2()) activity.set_time(turn.now + activity.time());
    }
    const int64_t day = turn.now / Day - turn.account.created() / Day;
    for (msg::pPayActivity1& activity : *held.mutable_activites1())
        for (int place = 0; place < activity.state_size(); ++place)
            if (activity.state(place) == Running && place <= day) activity.set_state(place, Complete);
}

static void addRules(Rules& rules) {
    rules.on(messageID::CpayActivity1Get, getDay);
    rules.on(messageID::CpayActivity3Get, getForPurchases);
}

const Feature Activities{settleActivities, addRules};

}  // namespace server
