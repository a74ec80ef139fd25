#include "server/features.h"

namespace server {
namespace {
constexpr int32_t CultivationPill = 54, PropertyPill = 55;  // kinds of item
constexpr int64_t SecondsForWater = 300;

/// The pills of a hero together with the hero.
struct HeroWithPills {
    msg::pDrugRole& pills;
    msg::pRole& hero;
};
HeroWithPills requireHeroWithPills(AccountContext& turn, int32_t id) {
    msg::pRole& hero =
        requireRecord(turn.account.mutable_roles()->mutable_roles(), &msg::pRole::id, id, eResult::NotFoundRole);
    return {requireRecord(turn.account.mutable_pills()->mutable_roles(), &msg::pDrugRole::id, id), hero};
}

const DrugCfgItem& pillOf(const AccountContext& turn, int32_t id, int32_t kind, const msg::pRole& hero) {
    const auto row = turn.tables.pills.GetConfigItem(id);
    require(row && turn.tables.items.GetConfigItem(id)->type == kind, eResult::NotFoundItem);
    require(row->costState <= (hero.lv() - 1) / StageLevels, eResult::LvLimit);
    return *row;
}

void raiseCount(AccountContext& turn, const msg::cDrugHoleCountLvUp& request, msg::sDrugHoleCountLvUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(turn, request.roleid()).pills;
    const auto next = turn.tables.holeCounts.GetConfigItem(pills.holecountlv() + 1);
    require(bool(next), eResult::LvLimit);
    pay(turn, parseItems(next->cost));
    pills.set_holecountlv(next->id);
}

void raiseEffect(AccountContext& turn, const msg::cDrugHoleEffectLvUp& request, msg::sDrugHoleEffectLvUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(turn, request.roleid()).pills;
    const auto next = turn.tables.holeEffects.GetConfigItem(pills.holeeffectlv() + 1);
    require(bool(next), eResult::LvLimit);
    pay(turn, parseItems(next->cost));
    pills.set_holeeffectlv(next->id);
}

void putIn(AccountContext& turn, const msg::cDrugHolePutIn& request, msg::sDrugHolePutIn&) {
    const auto [pills, hero] = requireHeroWithPills(turn, request.roleid());
    const DrugCfgItem& row = pillOf(turn, request.drugid(), CultivationPill, hero);
    require(pills.drugholes_size() < pills.holecountlv(), eResult::Fail);
    pay(turn, singleItem(row.id, 1));
    if (pills.drugholes_size() == 0) pills.set_drugtime(turn.now + row.period);
    pills.add_drugholes(row.id);
}

void startNext(const AccountContext& turn, msg::pDrugRole& pills, int64_t from) {
    pills.mutable_drugholes()->erase(pills.drugholes().begin());
    pills.set_drugtime(pills.drugholes_size() ? from + turn.tables.pills.GetConfigItem(pills.drugholes(0))->period : 0);
}

/// Holes are numbered from 0. What the first pill has done so far is lost.
void getOut(AccountContext& turn, const msg::cDrugHoleGetOut& request, msg::sDrugHoleGetOut&) {
    msg::pDrugRole& pills = requireHeroWithPills(turn, request.roleid()).pills;
    require(request.pos() >= 0 && request.pos() < pills.drugholes_size(), eResult::Fail);
    grant(turn, singleItem(pills.drugholes(request.pos()), 1));
    if (request.pos() == 0)
        startNext(turn, pills, turn.now);
    else
        pills.mutable_drugholes()->erase(pills.drugholes().begin() + request.pos());
}

/// Each unit of water saves five minutes.
void speedUp(AccountContext& turn, const msg::cDrugHoleSpeedUp& request, msg::sDrugHoleSpeedUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(turn, request.roleid()).pills;
    require(pills.drugholes_size() > 0, eResult::Fail);
    pay(turn, multiplyCounts(singleItem(WaterItem, 1), request.itemnum()));
    pills.set_drugtime(pills.drugtime() - request.itemnum() * SecondsForWater);
}

/// A buff has the id of the item that gives it; uses add up.
void addBuff(AccountContext& turn, const msg::cDrugHoleAddBuff& request, msg::sDrugHoleAddBuff&) {
    msg::pDrugRole& pills = requireHeroWithPills(turn, request.roleid()).pills;
    const auto row = turn.tables.pillBuffs.GetConfigItem(request.itemid());
    require(bool(row), eResult::NotFoundItem);
    pay(turn, multiplyCounts(singleItem(row->id, 1), request.itemnum()));
    auto& buffs = *pills.mutable_drugbuffs();
    auto buff = std::ranges::find(buffs, row->id, &msg::pDrugBuff::id);
    if (buff == buffs.end()) {
        buffs.Add()->set_id(row->id);
        buff = buffs.end() - 1;
        buff->set_time(turn.now);
    }
    buff->set_time(buff->time() + int64_t{row->time} * request.itemnum());
}

void takeFromPool(AccountContext& turn, const msg::cExpFromExpPool& request, msg::sExpFromExpPool&) {
    const auto [pills, hero] = requireHeroWithPills(turn, request.roleid());
    const int32_t sum = addClamped(pills.baseexppool(), pills.exppool());
    require(sum > 0, eResult::Fail);
    hero.set_exp(addClamped(hero.exp(), sum));
    pills.clear_baseexppool();
    pills.clear_exppool();
}

void use(AccountContext& turn, const msg::cDrugUse& request, msg::sDrugUse&) {
    const auto [pills, hero] = requireHeroWithPills(turn, request.roleid());
    const DrugCfgItem& row = pillOf(turn, request.drugid(), PropertyPill, hero);
    int32_t& taken = (*pills.mutable_drugcount())[row.id];
    require(taken < row.useMax, eResult::RoleLimit);
    pay(turn, singleItem(row.id, 1));
    ++taken;
}

/// What a pill gives more, in percent, as clients show it. Buffs count in thousandths.
int32_t effectBonusPercent(const AccountContext& turn, const msg::pDrugRole& pills) {
    constexpr int32_t ForTwoCards = 10;
    int32_t thousandths = 0;
    for (const msg::pDrugBuff& buff : pills.drugbuffs())
        thousandths += turn.tables.pillBuffs.GetConfigItem(buff.id())->effect;
    return thousandths / 10 + turn.tables.holeEffects.GetConfigItem(pills.holeeffectlv())->expBuff +
           (countActiveCards(turn.account) > 1 ? ForTwoCards : 0);
}

void settle(AccountContext& turn) {
    auto& all = *turn.account.mutable_pills();
    const int64_t minutes = turn.now / 60 - turn.account.minute();
    turn.account.set_minute(turn.now / 60);
    for (const msg::pRole& hero : turn.account.roles().roles()) {
        if (!findRecord(all.roles(), &msg::pDrugRole::id, hero.id())) {
            msg::pDrugRole& made = *all.add_roles();
            made.set_id(hero.id());
            made.set_holecountlv(1);
            made.set_holeeffectlv(1);
        }
        msg::pDrugRole& pills = requireRecord(all.mutable_roles(), &msg::pDrugRole::id, hero.id());
        while (pills.drugholes_size() > 0 && pills.drugtime() <= turn.now) {
            const int64_t exp = turn.tables.pills.GetConfigItem(pills.drugholes(0))->effectc;
            pills.set_exppool(addClamped(pills.exppool(), exp * (100 + effectBonusPercent(turn, pills)) / 100));
            startNext(turn, pills, pills.drugtime());
        }
        removeIf(pills.mutable_drugbuffs(), [&](const msg::pDrugBuff& buff) { return buff.time() <= turn.now; });
        // Heroes gather a little by themselves, up to what their level holds.
        if (const auto level = turn.tables.levels.GetConfigItem(hero.lv()); level && minutes > 0)
            pills.set_baseexppool(std::max<int64_t>(
                pills.baseexppool(),
                std::min<int64_t>(pills.baseexppool() + minutes * level->freeExp, level->freeExpMax)));
    }
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CdrugHoleCountLvUp, raiseCount);
    rules.add(messageID::CdrugHoleEffectLvUp, raiseEffect);
    rules.add(messageID::CdrugHolePutIn, putIn);
    rules.add(messageID::CdrugHoleGetOut, getOut);
    rules.add(messageID::CdrugHoleSpeedUp, speedUp);
    rules.add(messageID::CdrugHoleAddBuff, addBuff);
    rules.add(messageID::CexpFromExpPool, takeFromPool);
    rules.add(messageID::CdrugUse, use);
}
}  // namespace

const Feature Pills{settle, addRules};

}  // namespace server
