#include "server/features.h"
#include "server/session_manager.h"

namespace server {
namespace {
constexpr int32_t GuaranteedAfter = 10;   // draws without a special prize
constexpr int32_t SpecialChance = 3;  // percent

/// Ordinary prizes, with a special one now and then: at the latest when `left`, the draws until a sure one, runs out.
Items draw(AccountContext& turn, int32_t times, int32_t& left, const Items& special) {
    const auto& ordinary = turn.tables.offers.prizes();
    std::vector<int64_t> weights;
    for (const Prize& prize : ordinary) weights.push_back(prize.weight());
    Items won;
    for (int32_t i = 0; i < times; ++i) {
        left = std::max(left - 1, 0);
        const bool lucky = !special.empty() && (left < 1 || turn.random.between(1, 100) <= SpecialChance);
        if (lucky) left = GuaranteedAfter;
        *won.Add() =
            lucky ? special[turn.random.between(0, special.size() - 1)] : ordinary[weightedRandom(turn.random, weights)].item();
    }
    countTaskProgress(turn, Goal::Draw, times);
    const Items got = grant(turn, won);
    turn.sessions.addPrizes(turn, got);
    return got;
}

/// Option 1 is one draw, 2 is ten. Paid with tickets if there are enough, else with luck, else with money.
int32_t payDraws(AccountContext& turn, int32_t option) {
    const auto row = turn.tables.draws.GetConfigItem(option);
    require(bool(row), eResult::Fail);
    Items price;
    for (const auto* cell : {&row->costItem, &row->costLuck, &row->costMoney}) {
        if (!*cell || (*cell)->empty()) continue;
        price = parseItems(*cell);
        if (canPay(turn.account, price)) break;
    }
    pay(turn, price);
    return option == 1 ? 1 : 10;
}

void drawNormal(AccountContext& turn, const msg::cNormalRaffleRandom& request, msg::sNormalRaffleRandom& reply) {
    const int32_t times = payDraws(turn, request.type());
    int32_t left = turn.account.raffle().normalcount();
    *reply.mutable_items() = draw(turn, times, left, turn.tables.offers.bestprizes());
    turn.account.mutable_raffle()->set_normalcount(left);
}

/// The up raffle's special prize is the one that the player chose: an item of the table of its ids.
void select(AccountContext& turn, const msg::cUpRaffleSelect& request, msg::sUpRaffleSelect&) {
    require(bool(turn.tables.upItems.GetConfigItem(request.id())), eResult::NotFoundItem);
    *turn.account.mutable_raffle()->mutable_upitems() = singleItem(request.id(), 1);
}

void drawUp(AccountContext& turn, const msg::cUpRaffleRandom& request, msg::sUpRaffleRandom& reply) {
    require(turn.account.raffle().upitems_size() > 0, eResult::NotFoundItem);
    const int32_t times = payDraws(turn, request.type());
    int32_t left = turn.account.raffle().upcount();
    *reply.mutable_items() = draw(turn, times, left, turn.account.raffle().upitems());
    turn.account.mutable_raffle()->set_upcount(left);
}

/// Each stage costs more and gives one prize more than the one before; the last one a special prize.
void drawStep(AccountContext& turn, const msg::cStepRaffleRandom&, msg::sStepRaffleRandom& reply) {
    msg::sRaffleInfo& raffle = *turn.account.mutable_raffle();
    const auto row = turn.tables.steps.GetConfigItem(raffle.stepstage());
    require(bool(row), eResult::Fail);
    pay(turn, parseItems(row->cost));
    const bool isLast = !turn.tables.steps.GetConfigItem(row->id + 1);
    int32_t left = isLast ? row->id : GuaranteedAfter + row->id;
    *reply.mutable_items() = draw(turn, row->id, left, turn.tables.offers.bestprizes());
    raffle.set_stepstage(row->id + 1);
}

/// Special prizes are the pieces that the player did not win yet.
void drawSuit(AccountContext& turn, const msg::cSuitRaffleRandom& request, msg::sSuitRaffleRandom& reply) {
    msg::pSuitRaffle& suit =
        requireRecord(turn.account.mutable_suits()->mutable_suits(), &msg::pSuitRaffle::suitid, request.suitid());
    const int32_t times = payDraws(turn, request.type());
    Items missing;
    for (const int32_t piece : *turn.tables.sets.GetConfigItem(suit.suitid())->equips)
        if (!std::ranges::count(suit.ids(), piece)) *missing.Add() = makeItem(piece, 1);
    int32_t left = suit.count();
    *reply.mutable_items() = draw(turn, times, left, missing);
    suit.set_count(left);
    for (const msg::pItem& item : reply.items())
        if (findRecord(missing, &msg::pItem::id, item.id()) && !std::ranges::count(suit.ids(), item.id()))
            suit.add_ids(item.id());
}

void settle(AccountContext& turn) {
    msg::sRaffleInfo& raffle = *turn.account.mutable_raffle();
    if (raffle.normalcount() == 0) raffle.set_normalcount(GuaranteedAfter);
    if (turn.now >= raffle.steptime()) {
        raffle.set_steptime((turn.now / Day + 1) * Day);
        raffle.set_stepstage(1);
    }
    if (turn.now >= raffle.uptime()) {
        raffle.set_uptime((turn.now / Day + 7) * Day);
        raffle.set_upcount(GuaranteedAfter);
        raffle.clear_upitems();
    }
    for (const auto set : turn.tables.sets.rows()) {
        auto& suits = *turn.account.mutable_suits();
        if (!findRecord(suits.suits(), &msg::pSuitRaffle::suitid, set->id)) suits.add_suits()->set_suitid(set->id);
        msg::pSuitRaffle& suit = requireRecord(suits.mutable_suits(), &msg::pSuitRaffle::suitid, set->id);
        if (turn.now < suit.time()) continue;
        suit.set_time((turn.now / Day + 30) * Day);
        suit.set_count(GuaranteedAfter);
        suit.clear_ids();
    }
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CnormalRaffleRandom, drawNormal);
    rules.add(messageID::CupRaffleSelect, select);
    rules.add(messageID::CupRaffleRandom, drawUp);
    rules.add(messageID::CstepRaffleRandom, drawStep);
    rules.add(messageID::CsuitRaffleRandom, drawSuit);
}
}  // namespace

const Feature Raffles{settle, addRules};

}  // namespace server
