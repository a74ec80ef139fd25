#include "server/features.h"

namespace server {
namespace {

msg::pRole& heroOf(AccountContext& context, int32_t id) {
    return requireRecord(context.account.mutable_roles()->mutable_roles(), &msg::pRole::id, id, eResult::NotFoundRole);
}

void addHero(AccountContext& context, int32_t id) {
    msg::pRole& hero = *context.account.mutable_roles()->add_roles();
    hero.set_id(id);
    hero.set_lv(1);
}

enum class LevelUpKind { Plain, Big, Huge };

/// Returns the kind of the level-up that follows a level. Refuses the request at the highest level.
LevelUpKind nextLevelUp(const AccountContext& context, int32_t level) {
    const auto row = context.tables.levels.GetConfigItem(level);
    require(row && context.tables.levels.GetConfigItem(level + 1), eResult::LvLimit);
    if (level % LevelsPerTier == 0) return LevelUpKind::Huge;
    return row->lvupBigID > 0 ? LevelUpKind::Big : LevelUpKind::Plain;
}

void levelUp(AccountContext& context, int32_t id, LevelUpKind step) {
    msg::pRole& hero = heroOf(context, id);
    require(nextLevelUp(context, hero.lv()) == step, eResult::LvLimit);
    const int32_t need = context.tables.levels.GetConfigItem(hero.lv())->exp;
    require(hero.exp() >= need, eResult::NotEnogouhCost);
    hero.set_exp(hero.exp() - need);
    hero.set_lv(hero.lv() + 1);
}
void plainLevelUp(AccountContext& context, const msg::cRoleLvUp& request, msg::sRoleLvUp&) {
    levelUp(context, request.roleid(), LevelUpKind::Plain);
}
/// Big and huge level-ups are minigames in the client, which reports the result.
void bigLevelUp(AccountContext& context, const msg::cRoleBigLvUp& request, msg::sRoleBigLvUp&) {
    require(request.success() > 0, eResult::Fail);
    levelUp(context, request.roleid(), LevelUpKind::Big);
}
/// A huge level-up begins the next tier. It costs a pill of the old tier.
void hugeLevelUp(AccountContext& context, const msg::cRoleHugeLvUp& request, msg::sRoleHugeLvUp&) {
    constexpr int32_t TierPill = 56;  // item type
    require(request.success() > 0, eResult::Fail);
    const int32_t tier = (heroOf(context, request.roleid()).lv() - 1) / LevelsPerTier;
    levelUp(context, request.roleid(), LevelUpKind::Huge);
    for (const auto pill : context.tables.pills.rows())
        if (context.tables.items.GetConfigItem(pill->id)->type == TierPill && pill->costState == tier)
            return pay(context, singleItem(pill->id, 1));
}

void select(AccountContext& context, const msg::cRoleSelect& request, msg::sRoleSelect&) {
    context.account.mutable_player()->set_roleid(heroOf(context, request.roleid()).id());
}

/// Unequips an item that the hero has equipped. Equips any other one, from the bag or from another hero.
void changeEquip(AccountContext& context, const msg::cRoleChangeEquip& request, msg::sRoleChangeEquip&) {
    Items& bag = *context.account.mutable_bag()->mutable_items();
    const auto slotOf = [&](const msg::pItem& item) { return context.tables.items.GetConfigItem(item.id())->equipSlot; };
    const auto move = [](Items& from, Items::iterator at, Items& to) {
        *to.Add() = *at;
        from.erase(at);
    };
    msg::pRole& hero = heroOf(context, request.roleid());
    for (msg::pRole& other : *context.account.mutable_roles()->mutable_roles()) {
        Items& worn = *other.mutable_equips();
        const auto at = std::ranges::find(worn, request.uid(), &msg::pItem::uid);
        if (at == worn.end()) continue;
        move(worn, at, bag);
        if (&other == &hero) return;
    }
    const auto item = std::ranges::find(bag, request.uid(), &msg::pItem::uid);
    require(item != bag.end() && slotOf(*item) > 0, eResult::NotFoundItem);
    const auto row = context.tables.equipment.GetConfigItem(item->id());
    require(!row || row->professionClass < 1 || row->professionClass == hero.id(), eResult::RoleLimit);
    Items& worn = *hero.mutable_equips();
    const auto old = std::ranges::find(worn, slotOf(*item), slotOf);
    const int32_t uid = item->uid();
    if (old != worn.end()) move(worn, old, bag);
    move(bag, std::ranges::find(bag, uid, &msg::pItem::uid), worn);
}

/// Buys a hero for one of two prices, `costType` 1 or 2. The first weapon of the hero's school is included.
void unlock(AccountContext& context, const msg::cRoleUnlock& request, msg::sRoleUnlock&) {
    require(bool(context.tables.heroes.GetConfigItem(request.roleid())), eResult::NotFoundRole);
    require(!findRecord(context.account.roles().roles(), &msg::pRole::id, request.roleid()), eResult::RoleLimit);
    require(request.costtype() == 1 || request.costtype() == 2, eResult::Fail);
    pay(context, request.costtype() == 1 ? context.tables.offers.hero() : context.tables.offers.heroelse());
    addHero(context, request.roleid());
    for (const auto row : context.tables.equipment.rows()) {
        if (row->professionClass != request.roleid()) continue;
        grant(context, singleItem(row->id, 1));
        break;
    }
}

/// Opens an acupoint of the hero's list for golden needles and puts it into a free slot, `index`. There are as many slots as
/// acupoints.
void changeAcupoint(AccountContext& context, const msg::cRoleChangeAcupoint& request, msg::sRoleChangeAcupoint&) {
    constexpr int32_t Needle = 5112;
    msg::pRole& hero = heroOf(context, request.roleid());
    const auto own = context.tables.heroAcupoints.GetConfigItem(hero.id());
    const auto point = std::ranges::find(*own->acupointList, request.acupointid());
    require(point != own->acupointList->end(), eResult::NotFoundItem);
    require(hero.lv() >= context.tables.acupoints.GetConfigItem(request.acupointid())->unlockLevel, eResult::LvLimit);
    require(!std::ranges::count(hero.acupoints(), request.acupointid()), eResult::Fail);
    hero.mutable_acupoints()->Resize(static_cast<int>(own->acupointList->size()), 0);
    require(request.index() >= 0 && request.index() < hero.acupoints_size() && hero.acupoints(request.index()) == 0,
            eResult::Fail);
    pay(context, singleItem(Needle, own->cost->at(point - own->acupointList->begin())));
    hero.set_acupoints(request.index(), request.acupointid());
}

/// Attributes of a hero without equipment: at level 0, and added by each level. In the units of the protocol.
constexpr struct {
    msg::eAttr attribute;
    int32_t value, perLevel;
} BaseAttributes[] = {
    {msg::hpMax, 200, 20},    {msg::attack, 20, 2}, {msg::speed, 3500, 0},  {msg::crit, 50, 0},
    {msg::critHarm, 1500, 0}, {msg::rebirth, 1, 0}, {msg::collect, 200, 0}, {msg::dash, 2, 0},
    {msg::invince, 2, 0},     {msg::qi, 50, 5},     {msg::qiSpeed, 40, 0},  {msg::qiTime, 3, 0},
    {msg::reroll, 2, 0},      {msg::skillCount, 6, 0}, {msg::shield, 300, 0},
};

/// Computes a hero's attributes from level, tiers, equipment, pills, sets and acupoints.
void updateAttributes(const AccountContext& context, msg::pRole& hero) {
    std::array<int32_t, msg::eAttr_ARRAYSIZE> values{};
    for (const auto& [attribute, value, perLevel] : BaseAttributes) values[attribute] = value + perLevel * hero.lv();
    for (const msg::pItem& worn : hero.equips()) values.at(worn.mainattr().attr()) += worn.mainattr().value();
    if (const msg::pDrugRole* pills = findRecord(context.account.pills().roles(), &msg::pDrugRole::id, hero.id()))
        for (const auto& [pill, count] : pills->drugcount()) {
            const auto row = context.tables.pills.GetConfigItem(pill);  // `typec` is the attribute
            if (row && msg::eAttr_IsValid(row->typec)) values[row->typec] += row->effectc * count;
        }
    hero.clear_attrs();
    for (int i = 0; i < msg::eAttr_ARRAYSIZE; ++i) {
        hero.add_attrs()->set_attr(static_cast<msg::eAttr>(i));
        hero.mutable_attrs(i)->set_value(values[i]);
    }

    hero.clear_setsproperties();
    for (const auto set : context.tables.sets.rows()) {
        if (!set->equips || !set->attrSets) continue;
        const auto worn = std::ranges::count_if(
            hero.equips(), [&](const msg::pItem& piece) { return std::ranges::count(*set->equips, piece.id()) > 0; });
        // Every two items of a set activate one of its attributes.
        for (int64_t i = 0; i < worn / 2 && i < std::ssize(*set->attrSets); ++i)
            hero.add_setsproperties((*set->attrSets)[i]);
    }
    hero.clear_acupointproperties();
    for (const int32_t id : hero.acupoints())
        if (const auto row = context.tables.acupoints.GetConfigItem(id); row && row->attrId > 0)
            hero.add_acupointproperties(row->attrId);
    for (const auto tier : context.tables.tiers.rows())
        if (hero.lv() >= tier->minLevel)
            for (const int32_t attribute : *tier->effect) hero.add_acupointproperties(attribute);
}

void update(AccountContext& context) {
    const auto& heroes = *context.account.mutable_roles()->mutable_roles();
    if (heroes.empty()) addHero(context, context.tables.heroes.mCfgDict.front().first);
    if (!findRecord(heroes, &msg::pRole::id, context.account.player().roleid()))
        context.account.mutable_player()->set_roleid(heroes[0].id());
    for (msg::pRole& hero : *context.account.mutable_roles()->mutable_roles()) updateAttributes(context, hero);
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CroleSelect, select);
    handlers.add(messageID::CroleChangeEquip, changeEquip);
    handlers.add(messageID::CroleLvUp, plainLevelUp);
    handlers.add(messageID::CroleBigLvUp, bigLevelUp);
    handlers.add(messageID::CroleHugeLvUp, hugeLevelUp);
    handlers.add(messageID::CroleUnlock, unlock);
    handlers.add(messageID::CroleChangeAcupoint, changeAcupoint);
}
}  // namespace

int32_t heroAttribute(const AccountContext& context, msg::eAttr attribute) {
    const msg::pRole* hero = findRecord(context.account.roles().roles(), &msg::pRole::id, context.account.player().roleid());
    return hero && attribute < hero->attrs_size() ? hero->attrs(attribute).value() : 0;
}

const Feature Heroes{update, addHandlers};

}  // namespace server
