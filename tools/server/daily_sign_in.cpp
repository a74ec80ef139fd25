#include "server/features.h"

namespace server {

/// The next reward in the row, whichever day it is: a missed day only delays the later ones.
static Items claimNextReward(AccountContext& turn, msg::sSignInfo& sign) {
    const auto& table = turn.tables.signs;
    require(static_cast<size_t>(sign.getday()) < table.mCfgDict.size(), eResult::Fail);
    const auto row = table.GetConfigItem(table.mCfgDict.nth(sign.getday())->first);
    sign.set_getday(sign.getday() + 1);
    return grant(turn, parseItems(row->rewards));
}

static void claimToday(AccountContext& turn, const msg::cSignGet&, msg::sSignGet& reply) {
    msg::sSignInfo& sign = *turn.account.mutable_sign();
    require(sign.isget() == 0, eResult::Fail);
    sign.set_isget(1);
    *reply.mutable_items() = claimNextReward(turn, sign);
}

/// One missed day can be made up for on each day.
static void claimMissedDay(AccountContext& turn, const msg::cSignReGet&, msg::sSignReGet& reply) {
    msg::sSignInfo& sign = *turn.account.mutable_sign();
    const int32_t missed = sign.day() - sign.getday() - (sign.isget() ? 0 : 1);
    require(missed > 0 && sign.isreget() == 0, eResult::Fail);
    sign.set_isreget(1);
    *reply.mutable_items() = claimNextReward(turn, sign);
}

static void settleSign(AccountContext& turn) {
    msg::sSignInfo& sign = *turn.account.mutable_sign();
    const auto days = static_cast<int32_t>(turn.tables.signs.mCfgDict.size());
    if (turn.now >= sign.endtime()) {
        sign.Clear();
        sign.set_endtime((turn.now / Day + days) * Day);
    }
    if (turn.newDay) {
        sign.clear_isget();
        sign.clear_isreget();
    }
    sign.set_day(days - static_cast<int32_t>((sign.endtime() - 1 - turn.now) / Day));
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CsignGet, claimToday);
    rules.add(messageID::CsignReGet, claimMissedDay);
}

const Feature Sign{settleSign, addRules};

}  // namespace server
