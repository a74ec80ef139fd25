#include "server/features.h"

namespace server {

/// The second kind is a present for the first purchase in its time.
void countPurchase(AccountContext& turn) {
    for (msg::pPayActivity2& activity : *turn.account.mutable_activities()->mutable_activites2()) {
        if (activity.time() <= turn.now) continue;
        activity.clear_time();
        mailPurchaseGift(turn, activity.reward());
    }
    for (msg::pPayActivity3& activity : *turn.account.mutable_activities()->mutable_activites3())
        if (activity.paycount() > 0) activity.set_paycount(activity.paycount() - 1);
}

/// Days count from 1.
static void getDay(AccountContext& turn, const msg::cPayActivity1Get& request, msg::sPayActivity1Get& reply) {
    msg::pPayActivity1& activity =
        requireRecord(turn.account.mutable_activities()->mutable_activites1(), &msg::pPayActivity1::id, request.id());
    const Items* days[] = {&activity.day1(), &activity.day2(), &activity.day3()};
    const int32_t place = request.day() - 1;
    require(
        activity.time() > turn.now && place >= 0 && place < activity.state_size() && activity.state(place) == Complete,
        eResult::Fail);
    activity.set_state(place, Taken);
    *reply.mutable_items() = grant(turn, *days[place]);
}

/// Open once `payCount`, the purchases still to make, is 0.
static void getForPurchases(AccountContext& turn, const msg::cPayActivity3Get& request, msg::sPayActivity3Get& reply) {
    msg::pPayActivity3& activity =
        requireRecord(turn.account.mutable_activities()->mutable_activites3(), &msg::pPayActivity3::id, request.id());
    require(activity.paycount() == 0 && activity.isget() == 0, eResult::Fail);
    activity.set_isget(1);
    *reply.mutable_items() = grant(turn, activity.reward());
}

/// The first kind opens one reward on each of the player's first three days.
static void settleActivities(AccountContext& turn) {
    auto& held = *turn.account.mutable_activities();
    const msg::sPayActivityList& offers = turn.tables.offers.activities();
    const int64_t day = turn.now / Day - turn.account.created() / Day;
    const auto end = [&](const auto* before, const auto& offer) {
        return before ? before->time() : turn.now + offer.time();
    };
    syncWithOffers(held.mutable_activites1(), offers.activites1(), [&](auto& activity, const auto* before) {
        activity.set_time(end(before, activity));
        for (int place = 0; place < 3; ++place) {
            const int32_t state = before && place < before->state_size() ? before->state(place) : Running;
            activity.add_state(state == Running && place <= day ? Complete : state);
        }
    });
    syncWithOffers(held.mutable_activites2(), offers.activites2(),
          [&](auto& activity, const auto* before) { activity.set_time(end(before, activity)); });
    syncWithOffers(held.mutable_activites3(), offers.activites3(), [](auto& activity, const auto* before) {
        if (!before) return;
        activity.set_paycount(before->paycount());
        activity.set_isget(before->isget());
    });
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CpayActivity1Get, getDay);
    rules.add(messageID::CpayActivity3Get, getForPurchases);
}

const Feature Activities{settleActivities, addRules};

}  // namespace server
