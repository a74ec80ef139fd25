#include "server/features.h"

namespace server {

/// Grants the next reward of the series. A missed day delays the rewards, none is lost.
static Items claimNextReward(AccountContext& context, msg::sSignInfo& sign) {
    const auto& table = context.tables.signs;
    require(static_cast<size_t>(sign.getday()) < table.mCfgDict.size(), eResult::Fail);
    const auto row = table.GetConfigItem(table.mCfgDict.nth(sign.getday())->first);
    sign.set_getday(sign.getday() + 1);
    return grant(context, parseItems(row->rewards));
}

static void claimToday(AccountContext& context, const msg::cSignGet&, msg::sSignGet& reply) {
    msg::sSignInfo& sign = *context.account.mutable_sign();
    require(sign.isget() == 0, eResult::Fail);
    sign.set_isget(1);
    *reply.mutable_items() = claimNextReward(context, sign);
}

/// Claims the reward of a missed day. This is possible once a day.
static void claimMissedDay(AccountContext& context, const msg::cSignReGet&, msg::sSignReGet& reply) {
    msg::sSignInfo& sign = *context.account.mutable_sign();
    const int32_t missed = sign.day() - sign.getday() - (sign.isget() ? 0 : 1);
    require(missed > 0 && sign.isreget() == 0, eResult::Fail);
    sign.set_isreget(1);
    *reply.mutable_items() = claimNextReward(context, sign);
}

static void updateSign(AccountContext& context) {
    msg::sSignInfo& sign = *context.account.mutable_sign();
    const auto days = static_cast<int32_t>(context.tables.signs.mCfgDict.size());
    const int64_t end = (context.now / Day + days) * Day;  // of a series that begins today
    if (context.now >= sign.endtime() || sign.endtime() > end) {  // later if the clock was ahead
        sign.Clear();
        sign.set_endtime(end);
    }
    if (context.newDay) {
        sign.clear_isget();
        sign.clear_isreget();
    }
    sign.set_day(days - static_cast<int32_t>((sign.endtime() - 1 - context.now) / Day));
}

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CsignGet, claimToday);
    handlers.add(messageID::CsignReGet, claimMissedDay);
}

const Feature DailySignIn{updateSign, addHandlers};

}  // namespace server
