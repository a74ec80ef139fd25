#include "server/features.h"

namespace server {
namespace {
constexpr int32_t CultivationPill = 54, AttributePill = 55;  // item types
constexpr int64_t SecondsPerWater = 300;

/// A hero and the record of the hero's pills.
struct HeroWithPills {
    msg::pDrugRole& pills;
    msg::pRole& hero;
};
HeroWithPills requireHeroWithPills(AccountContext& context, int32_t id) {
    msg::pRole& hero =
        requireRecord(context.account.mutable_roles()->mutable_roles(), &msg::pRole::id, id, eResult::NotFoundRole);
    return {requireRecord(context.account.mutable_pills()->mutable_roles(), &msg::pDrugRole::id, id), hero};
}

/// Returns the row of a pill. Refuses the request if the pill has another item type or the hero's tier is too low for it.
const DrugCfgItem& requirePill(const AccountContext& context, int32_t id, int32_t itemType, const msg::pRole& hero) {
    const auto row = context.tables.pills.GetConfigItem(id);
    require(row && context.tables.items.GetConfigItem(id)->type == itemType, eResult::NotFoundItem);
    require(row->costState <= (hero.lv() - 1) / LevelsPerTier, eResult::LvLimit);
    return *row;
}

void raiseCount(AccountContext& context, const msg::cDrugHoleCountLvUp& request, msg::sDrugHoleCountLvUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(context, request.roleid()).pills;
    const auto next = context.tables.holeCounts.GetConfigItem(pills.holecountlv() + 1);
    require(bool(next), eResult::LvLimit);
    pay(context, parseItems(next->cost));
    pills.set_holecountlv(next->id);
}

void raiseEffect(AccountContext& context, const msg::cDrugHoleEffectLvUp& request, msg::sDrugHoleEffectLvUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(context, request.roleid()).pills;
    const auto next = context.tables.holeEffects.GetConfigItem(pills.holeeffectlv() + 1);
    require(bool(next), eResult::LvLimit);
    pay(context, parseItems(next->cost));
    pills.set_holeeffectlv(next->id);
}

void putIn(AccountContext& context, const msg::cDrugHolePutIn& request, msg::sDrugHolePutIn&) {
    const auto [pills, hero] = requireHeroWithPills(context, request.roleid());
    const DrugCfgItem& row = requirePill(context, request.drugid(), CultivationPill, hero);
    require(pills.drugholes_size() < pills.holecountlv(), eResult::Fail);
    pay(context, singleItem(row.id, 1));
    if (pills.drugholes_size() == 0) pills.set_drugtime(context.now + row.period);
    pills.add_drugholes(row.id);
}

/// Removes the first pill and starts the next one at the time `from`.
void startNext(const AccountContext& context, msg::pDrugRole& pills, int64_t from) {
    pills.mutable_drugholes()->erase(pills.drugholes().begin());
    pills.set_drugtime(pills.drugholes_size() ? from + context.tables.pills.GetConfigItem(pills.drugholes(0))->period : 0);
}

/// Returns a pill to the bag. `pos` counts from 0. The progress of the first pill is lost.
void getOut(AccountContext& context, const msg::cDrugHoleGetOut& request, msg::sDrugHoleGetOut&) {
    msg::pDrugRole& pills = requireHeroWithPills(context, request.roleid()).pills;
    require(request.pos() >= 0 && request.pos() < pills.drugholes_size(), eResult::Fail);
    grant(context, singleItem(pills.drugholes(request.pos()), 1));
    if (request.pos() == 0)
        startNext(context, pills, context.now);
    else
        pills.mutable_drugholes()->erase(pills.drugholes().begin() + request.pos());
}

/// Shortens the time of the first pill: five minutes for each unit of water.
void speedUp(AccountContext& context, const msg::cDrugHoleSpeedUp& request, msg::sDrugHoleSpeedUp&) {
    msg::pDrugRole& pills = requireHeroWithPills(context, request.roleid()).pills;
    require(pills.drugholes_size() > 0, eResult::Fail);
    pay(context, multiplyCounts(singleItem(WaterItem, 1), request.itemnum()));
    pills.set_drugtime(pills.drugtime() - request.itemnum() * SecondsPerWater);
}

/// Adds a buff, which has the id of its item. Repeated uses extend its time.
void addBuff(AccountContext& context, const msg::cDrugHoleAddBuff& request, msg::sDrugHoleAddBuff&) {
    msg::pDrugRole& pills = requireHeroWithPills(context, request.roleid()).pills;
    const auto row = context.tables.pillBuffs.GetConfigItem(request.itemid());
    require(bool(row), eResult::NotFoundItem);
    pay(context, multiplyCounts(singleItem(row->id, 1), request.itemnum()));
    auto& buffs = *pills.mutable_drugbuffs();
    auto buff = std::ranges::find(buffs, row->id, &msg::pDrugBuff::id);
    if (buff == buffs.end()) {
        buffs.Add()->set_id(row->id);
        buff = buffs.end() - 1;
        buff->set_time(context.now);
    }
    buff->set_time(buff->time() + int64_t{row->time} * request.itemnum());
}

void takeFromPool(AccountContext& context, const msg::cExpFromExpPool& request, msg::sExpFromExpPool&) {
    const auto [pills, hero] = requireHeroWithPills(context, request.roleid());
    const int32_t sum = addClamped(pills.baseexppool(), pills.exppool());
    require(sum > 0, eResult::Fail);
    hero.set_exp(addClamped(hero.exp(), sum));
    pills.clear_baseexppool();
    pills.clear_exppool();
}

void use(AccountContext& context, const msg::cDrugUse& request, msg::sDrugUse&) {
    const auto [pills, hero] = requireHeroWithPills(context, request.roleid());
    const DrugCfgItem& row = requirePill(context, request.drugid(), AttributePill, hero);
    int32_t& used = (*pills.mutable_drugcount())[row.id];
    require(used < row.useMax, eResult::RoleLimit);
    pay(context, singleItem(row.id, 1));
    ++used;
}

/// Returns the bonus on the experience of the current pill, in percent, as clients show it. The effect of buffs is in
/// thousandths. A buff counts if it is still active when the pill is finished, which may be long ago if the player was offline.
int32_t effectBonusPercent(const AccountContext& context, const msg::pDrugRole& pills) {
    constexpr int32_t TwoCardsBonus = 10;
    int32_t thousandths = 0;
    for (const msg::pDrugBuff& buff : pills.drugbuffs())
        if (buff.time() > pills.drugtime()) thousandths += context.tables.pillBuffs.GetConfigItem(buff.id())->effect;
    return thousandths / 10 + context.tables.holeEffects.GetConfigItem(pills.holeeffectlv())->expBuff +
           (countActiveCards(context.account) > 1 ? TwoCardsBonus : 0);
}

void update(AccountContext& context) {
    auto& all = *context.account.mutable_pills();
    const int64_t minutes = context.now / 60 - context.account.minute();
    context.account.set_minute(context.now / 60);
    for (const msg::pRole& hero : context.account.roles().roles()) {
        if (!findRecord(all.roles(), &msg::pDrugRole::id, hero.id())) {
            msg::pDrugRole& added = *all.add_roles();
            added.set_id(hero.id());
            added.set_holecountlv(1);
            added.set_holeeffectlv(1);
        }
        msg::pDrugRole& pills = requireRecord(all.mutable_roles(), &msg::pDrugRole::id, hero.id());
        while (pills.drugholes_size() > 0 && pills.drugtime() <= context.now) {
            const int64_t exp = context.tables.pills.GetConfigItem(pills.drugholes(0))->effectc;
            pills.set_exppool(addClamped(pills.exppool(), exp * (100 + effectBonusPercent(context, pills)) / 100));
            startNext(context, pills, pills.drugtime());
        }
        removeIf(pills.mutable_drugbuffs(), [&](const msg::pDrugBuff& buff) { return buff.time() <= context.now; });
        // Heroes also gain some experience without pills, up to a limit that depends on their level.
        if (const auto level = context.tables.levels.GetConfigItem(hero.lv()); level && minutes > 0)
            pills.set_baseexppool(std::max<int64_t>(
                pills.baseexppool(),
                std::min<int64_t>(pills.baseexppool() + minutes * level->freeExp, level->freeExpMax)));
    }
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CdrugHoleCountLvUp, raiseCount);
    handlers.add(messageID::CdrugHoleEffectLvUp, raiseEffect);
    handlers.add(messageID::CdrugHolePutIn, putIn);
    handlers.add(messageID::CdrugHoleGetOut, getOut);
    handlers.add(messageID::CdrugHoleSpeedUp, speedUp);
    handlers.add(messageID::CdrugHoleAddBuff, addBuff);
    handlers.add(messageID::CexpFromExpPool, takeFromPool);
    handlers.add(messageID::CdrugUse, use);
}
}  // namespace

const Feature Pills{update, addHandlers};

}  // namespace server
