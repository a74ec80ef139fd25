#include "server/features.h"

namespace server {

/// Activities of type 2 give a gift for the first purchase, those of type 3 for a number of purchases.
void countPurchase(AccountContext& context) {
    for (msg::pPayActivity2& activity : *context.account.mutable_activities()->mutable_activites2()) {
        if (activity.time() <= context.now) continue;
        activity.clear_time();
        mailPurchaseGift(context, activity.reward());
    }
    for (msg::pPayActivity3& activity : *context.account.mutable_activities()->mutable_activites3())
        if (activity.paycount() > 0) activity.set_paycount(activity.paycount() - 1);
}

/// Claims the gift of one day of an activity of type 1. `day` counts from 1.
static void claimDay(AccountContext& context, const msg::cPayActivity1Get& request, msg::sPayActivity1Get& reply) {
    msg::pPayActivity1& activity =
        requireRecord(context.account.mutable_activities()->mutable_activites1(), &msg::pPayActivity1::id, request.id());
    const Items* days[] = {&activity.day1(), &activity.day2(), &activity.day3()};
    const int32_t index = request.day() - 1;
    require(
        activity.time() > context.now && index >= 0 && index < activity.state_size() && activity.state(index) == Complete,
        eResult::Fail);
    activity.set_state(index, Claimed);
    *reply.mutable_items() = grant(context, *days[index]);
}

/// Claims the gift of an activity of type 3. `payCount`, the number of purchases that are still missing, must be 0.
static void claimPurchaseGift(AccountContext& context, const msg::cPayActivity3Get& request, msg::sPayActivity3Get& reply) {
    msg::pPayActivity3& activity =
        requireRecord(context.account.mutable_activities()->mutable_activites3(), &msg::pPayActivity3::id, request.id());
    require(activity.paycount() == 0 && activity.isget() == 0, eResult::Fail);
    activity.set_isget(1);
    *reply.mutable_items() = grant(context, activity.reward());
}

/// Updates all activities. Type 1 unlocks one gift on each of the account's first three days.
static void updateActivities(AccountContext& context) {
    auto& held = *context.account.mutable_activities();
    const msg::sPayActivityList& offers = context.tables.offers.activities();
    const int64_t day = context.now / Day - context.account.created() / Day;
    const auto end = [&](const auto* before, const auto& offer) {
        return before ? before->time() : context.now + offer.time();
    };
    syncWithOffers(held.mutable_activites1(), offers.activites1(), [&](auto& activity, const auto* before) {
        activity.set_time(end(before, activity));
        for (int index = 0; index < 3; ++index) {
            const int32_t state = before && index < before->state_size() ? before->state(index) : Running;
            activity.add_state(state == Running && index <= day ? Complete : state);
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

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CpayActivity1Get, claimDay);
    handlers.add(messageID::CpayActivity3Get, claimPurchaseGift);
}

const Feature Activities{updateActivities, addHandlers};

}  // namespace server
