// Raffles, which players call wishes: the normal one, the up raffle, whose special prize the player chooses, the step raffle, and
// one for each equipment set.
#include "server/features.h"
#include "server/session_manager.h"

namespace server {
namespace {
constexpr int32_t GuaranteedAfter = 10;   // draws after which a special prize is certain
constexpr int32_t SpecialProbability = 3;  // percent

/// Draws and grants prizes. `left` counts down the draws until a special prize is certain; one can also be won before.
Items draw(AccountContext& context, int32_t times, int32_t& left, const Items& special) {
    const auto& ordinary = context.tables.offers.prizes();
    std::vector<int64_t> weights;
    for (const Prize& prize : ordinary) weights.push_back(prize.weight());
    Items won;
    for (int32_t i = 0; i < times; ++i) {
        left = std::max(left - 1, 0);
        const bool isSpecial = !special.empty() && (left < 1 || context.random.between(1, 100) <= SpecialProbability);
        if (isSpecial) left = GuaranteedAfter;
        *won.Add() = isSpecial ? special[context.random.between(0, special.size() - 1)]
                               : ordinary[weightedRandom(context.random, weights)].item();
    }
    countTaskProgress(context, Goal::Draw, times);
    const Items got = grant(context, won);
    context.sessions.addPrizes(context, got);
    return got;
}

/// Pays for one draw (option 1) or ten (option 2) and returns their number. Pays with tickets, or with luck if there are not
/// enough tickets, or else with money.
int32_t payDraws(AccountContext& context, int32_t option) {
    const auto row = context.tables.draws.GetConfigItem(option);
    require(bool(row), eResult::Fail);
    Items price;
    for (const auto* cell : {&row->costItem, &row->costLuck, &row->costMoney}) {
        if (!*cell || (*cell)->empty()) continue;
        price = parseItems(*cell);
        if (canPay(context.account, price)) break;
    }
    pay(context, price);
    return option == 1 ? 1 : 10;
}

void drawNormal(AccountContext& context, const msg::cNormalRaffleRandom& request, msg::sNormalRaffleRandom& reply) {
    const int32_t times = payDraws(context, request.type());
    int32_t left = context.account.raffle().normalcount();
    *reply.mutable_items() = draw(context, times, left, context.tables.offers.bestprizes());
    context.account.mutable_raffle()->set_normalcount(left);
}

/// Chooses the special prize of the up raffle: an item of `UpConfig`.
void select(AccountContext& context, const msg::cUpRaffleSelect& request, msg::sUpRaffleSelect&) {
    require(bool(context.tables.upItems.GetConfigItem(request.id())), eResult::NotFoundItem);
    *context.account.mutable_raffle()->mutable_upitems() = singleItem(request.id(), 1);
}

void drawUp(AccountContext& context, const msg::cUpRaffleRandom& request, msg::sUpRaffleRandom& reply) {
    require(context.account.raffle().upitems_size() > 0, eResult::NotFoundItem);
    const int32_t times = payDraws(context, request.type());
    int32_t left = context.account.raffle().upcount();
    *reply.mutable_items() = draw(context, times, left, context.account.raffle().upitems());
    context.account.mutable_raffle()->set_upcount(left);
}

/// Draws the next step of the step raffle. Each step costs more and gives one prize more; the last one gives a special prize.
void drawStep(AccountContext& context, const msg::cStepRaffleRandom&, msg::sStepRaffleRandom& reply) {
    msg::sRaffleInfo& raffle = *context.account.mutable_raffle();
    const auto row = context.tables.steps.GetConfigItem(raffle.stepstage());
    require(bool(row), eResult::Fail);
    pay(context, parseItems(row->cost));
    const bool isLast = !context.tables.steps.GetConfigItem(row->id + 1);
    int32_t left = isLast ? row->id : GuaranteedAfter + row->id;  // reaches 0 only at the last step
    *reply.mutable_items() = draw(context, row->id, left, context.tables.offers.bestprizes());
    raffle.set_stepstage(row->id + 1);
}

/// Draws from the raffle of an equipment set. Special prizes are the items of the set that the player has not won yet, and then
/// those of the normal raffle.
void drawSuit(AccountContext& context, const msg::cSuitRaffleRandom& request, msg::sSuitRaffleRandom& reply) {
    msg::pSuitRaffle& suit =
        requireRecord(context.account.mutable_suits()->mutable_suits(), &msg::pSuitRaffle::suitid, request.suitid());
    const int32_t times = payDraws(context, request.type());
    Items missing;
    for (const int32_t piece : *context.tables.sets.GetConfigItem(suit.suitid())->equips)
        if (!std::ranges::count(suit.ids(), piece)) *missing.Add() = makeItem(piece, 1);
    int32_t left = suit.count();
    *reply.mutable_items() = draw(context, times, left, missing.empty() ? context.tables.offers.bestprizes() : missing);
    suit.set_count(left);
    for (const msg::pItem& item : reply.items())
        if (findRecord(missing, &msg::pItem::id, item.id()) && !std::ranges::count(suit.ids(), item.id()))
            suit.add_ids(item.id());
}

void update(AccountContext& context) {
    msg::sRaffleInfo& raffle = *context.account.mutable_raffle();
    if (raffle.normalcount() == 0) raffle.set_normalcount(GuaranteedAfter);
    if (context.now >= raffle.steptime()) {
        raffle.set_steptime((context.now / Day + 1) * Day);
        raffle.set_stepstage(1);
    }
    if (context.now >= raffle.uptime()) {
        raffle.set_uptime((context.now / Day + 7) * Day);
        raffle.set_upcount(GuaranteedAfter);
        raffle.clear_upitems();
    }
    for (const auto set : context.tables.sets.rows()) {
        auto& suits = *context.account.mutable_suits();
        if (!findRecord(suits.suits(), &msg::pSuitRaffle::suitid, set->id)) suits.add_suits()->set_suitid(set->id);
        msg::pSuitRaffle& suit = requireRecord(suits.mutable_suits(), &msg::pSuitRaffle::suitid, set->id);
        if (context.now < suit.time()) continue;
        suit.set_time((context.now / Day + 30) * Day);
        suit.set_count(GuaranteedAfter);
        suit.clear_ids();
    }
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CnormalRaffleRandom, drawNormal);
    handlers.add(messageID::CupRaffleSelect, select);
    handlers.add(messageID::CupRaffleRandom, drawUp);
    handlers.add(messageID::CstepRaffleRandom, drawStep);
    handlers.add(messageID::CsuitRaffleRandom, drawSuit);
}
}  // namespace

const Feature Raffles{update, addHandlers};

}  // namespace server
