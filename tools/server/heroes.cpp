#include "server/features.h"

namespace server {
namespace {

msg::pRole& heroOf(AccountContext& turn, int32_t id) {
    return requireRecord(turn.account.mutable_roles()->mutable_roles(), &msg::pRole::id, id, eResult::NotFoundRole);
}

void addHero(AccountContext& turn, int32_t id) {
    msg::pRole& hero = *turn.account.mutable_roles()->add_roles();
    hero.set_id(id);
    hero.set_lv(1);
}

enum class LevelUpKind { Plain, Big, Huge };

/// The way out of a hero's level, the huge step from one stage to the next; refuses at the last one.
LevelUpKind nextLevelUp(const AccountContext& turn, int32_t level) {
    const auto row = turn.tables.levels.GetConfigItem(level);
    require(row && turn.tables.levels.GetConfigItem(level + 1), eResult::LvLimit);
    if (level % StageLevels == 0) return LevelUpKind::Huge;
    return row->lvupBigID > 0 ? LevelUpKind::Big : LevelUpKind::Plain;
}

void levelUp(AccountContext& turn, int32_t id, LevelUpKind step) {
    msg::pRole& hero = heroOf(turn, id);
    require(nextLevelUp(turn, hero.lv()) == step, eResult::LvLimit);
    const int32_t need = turn.tables.levels.GetConfigItem(hero.lv())->exp;
    require(hero.exp() >= need, eResult::NotEnogouhCost);
    hero.set_exp(hero.exp() - need);
    hero.set_lv(hero.lv() + 1);
}
void plainLevelUp(AccountContext& turn, const msg::cRoleLvUp& request, msg::sRoleLvUp&) {
    levelUp(turn, request.roleid(), LevelUpKind::Plain);
}
/// The two larger steps are small games, which the client plays and reports.
void bigLevelUp(AccountContext& turn, const msg::cRoleBigLvUp& request, msg::sRoleBigLvUp&) {
    require(request.success() > 0, eResult::Fail);
    levelUp(turn, request.roleid(), LevelUpKind::Big);
}
/// It takes a pill of the stage that ends.
void hugeLevelUp(AccountContext& turn, const msg::cRoleHugeLvUp& request, msg::sRoleHugeLvUp&) {
    constexpr int32_t RealmPill = 56;  // kind of item
    require(request.success() > 0, eResult::Fail);
    const int32_t stage = (heroOf(turn, request.roleid()).lv() - 1) / StageLevels;
    levelUp(turn, request.roleid(), LevelUpKind::Huge);
    for (const auto pill : turn.tables.pills.rows())
        if (turn.tables.items.GetConfigItem(pill->id)->type == RealmPill && pill->costState == stage)
            return pay(turn, singleItem(pill->id, 1));
}

void select(AccountContext& turn, const msg::cRoleSelect& request, msg::sRoleSelect&) {
    turn.account.mutable_player()->set_roleid(heroOf(turn, request.roleid()).id());
}

/// Takes an item off when the hero wears it, else puts it on: from the bag or from another hero.
void changeEquip(AccountContext& turn, const msg::cRoleChangeEquip& request, msg::sRoleChangeEquip&) {
    Items& bag = *turn.account.mutable_bag()->mutable_items();
    const auto slotOf = [&](const msg::pItem& item) { return turn.tables.items.GetConfigItem(item.id())->equipSlot; };
    const auto move = [](Items& from, Items::iterator at, Items& to) {
        *to.Add() = *at;
        from.erase(at);
    };
    msg::pRole& hero = heroOf(turn, request.roleid());
    for (msg::pRole& other : *turn.account.mutable_roles()->mutable_roles()) {
        Items& worn = *other.mutable_equips();
        const auto at = std::ranges::find(worn, request.uid(), &msg::pItem::uid);
        if (at == worn.end()) continue;
        move(worn, at, bag);
        if (&other == &hero) return;
    }
    const auto item = std::ranges::find(bag, request.uid(), &msg::pItem::uid);
    require(item != bag.end() && slotOf(*item) > 0, eResult::NotFoundItem);
    const auto row = turn.tables.equipment.GetConfigItem(item->id());
    require(!row || row->professionClass < 1 || row->professionClass == hero.id(), eResult::RoleLimit);
    Items& worn = *hero.mutable_equips();
    const auto old = std::ranges::find(worn, slotOf(*item), slotOf);
    const int32_t uid = item->uid();
    if (old != worn.end()) move(worn, old, bag);
    move(bag, std::ranges::find(bag, uid, &msg::pItem::uid), worn);
}

/// A hero is bought with one of two prices, `costType` 1 or 2. He brings the weapon with which his school begins.
void unlock(AccountContext& turn, const msg::cRoleUnlock& request, msg::sRoleUnlock&) {
    require(bool(turn.tables.heroes.GetConfigItem(request.roleid())), eResult::NotFoundRole);
    require(!findRecord(turn.account.roles().roles(), &msg::pRole::id, request.roleid()), eResult::RoleLimit);
    require(request.costtype() == 1 || request.costtype() == 2, eResult::Fail);
    pay(turn, request.costtype() == 1 ? turn.tables.offers.hero() : turn.tables.offers.heroelse());
    addHero(turn, request.roleid());
    for (const auto row : turn.tables.equipment.rows()) {
        if (row->professionClass != request.roleid()) continue;
        grant(turn, singleItem(row->id, 1));
        break;
    }
}

/// Golden needles open an acupoint of the hero's list. It takes a place that is still free; there are as many as
/// points, numbered from 0.
void changeAcupoint(AccountContext& turn, const msg::cRoleChangeAcupoint& request, msg::sRoleChangeAcupoint&) {
    constexpr int32_t Needle = 5112;
    msg::pRole& hero = heroOf(turn, request.roleid());
    const auto own = turn.tables.heroAcupoints.GetConfigItem(hero.id());
    const auto point = std::ranges::find(*own->acupointList, request.acupointid());
    require(point != own->acupointList->end(), eResult::NotFoundItem);
    require(hero.lv() >= turn.tables.acupoints.GetConfigItem(request.acupointid())->unlockLevel, eResult::LvLimit);
    require(!std::ranges::count(hero.acupoints(), request.acupointid()), eResult::Fail);
    hero.mutable_acupoints()->Resize(static_cast<int>(own->acupointList->size()), 0);
    require(request.index() >= 0 && request.index() < hero.acupoints_size() && hero.acupoints(request.index()) == 0,
            eResult::Fail);
    pay(turn, singleItem(Needle, own->cost->at(point - own->acupointList->begin())));
    hero.set_acupoints(request.index(), request.acupointid());
}

/// What a hero has by himself at level 0, and what each level adds, in the units of the protocol.
constexpr struct {
    msg::eAttr attribute;
    int32_t value, perLevel;
} BaseAttributes[] = {{msg::hpMax, 200, 20},    {msg::attack, 20, 2}, {msg::speed, 3500, 0},  {msg::crit, 50, 0},
           {msg::critHarm, 1500, 0}, {msg::rebirth, 1, 0}, {msg::collect, 200, 0},
           {msg::dash, 2, 0},        {msg::invince, 2, 0}, {msg::qi, 50, 5},       {msg::qiSpeed, 40, 0},
           {msg::qiTime, 3, 0},      {msg::reroll, 2, 0},  {msg::skillCount, 6, 0}};

/// What follows from a hero's level, what he wears, took and learned.
void updateAttributes(const AccountContext& turn, msg::pRole& hero) {
    std::array<int32_t, msg::eAttr_ARRAYSIZE> values{};
    for (const auto& [attribute, value, perLevel] : BaseAttributes) values[attribute] = value + perLevel * hero.lv();
    for (const msg::pItem& worn : hero.equips()) values.at(worn.mainattr().attr()) += worn.mainattr().value();
    if (const msg::pDrugRole* pills = findRecord(turn.account.pills().roles(), &msg::pDrugRole::id, hero.id()))
        for (const auto& [pill, count] : pills->drugcount()) {
            const auto row = turn.tables.pills.GetConfigItem(pill);  // `typec` is the attribute
            if (row && msg::eAttr_IsValid(row->typec)) values[row->typec] += row->effectc * count;
        }
    hero.clear_attrs();
    for (int i = 0; i < msg::eAttr_ARRAYSIZE; ++i) {
        hero.add_attrs()->set_attr(static_cast<msg::eAttr>(i));
        hero.mutable_attrs(i)->set_value(values[i]);
    }

    hero.clear_setsproperties();
    for (const auto set : turn.tables.sets.rows()) {
        if (!set->equips || !set->attrSets) continue;
        const auto worn = std::ranges::count_if(
            hero.equips(), [&](const msg::pItem& piece) { return std::ranges::count(*set->equips, piece.id()) > 0; });
        // Every second piece wakes one attribute of the set.
        for (int64_t i = 0; i < worn / 2 && i < std::ssize(*set->attrSets); ++i)
            hero.add_setsproperties((*set->attrSets)[i]);
    }
    hero.clear_acupointproperties();
    for (const int32_t id : hero.acupoints())
        if (const auto row = turn.tables.acupoints.GetConfigItem(id); row && row->attrId > 0)
            hero.add_acupointproperties(row->attrId);
}

void settle(AccountContext& turn) {
    const auto& heroes = *turn.account.mutable_roles()->mutable_roles();
    if (heroes.empty()) addHero(turn, turn.tables.heroes.mCfgDict.front().first);
    if (!findRecord(heroes, &msg::pRole::id, turn.account.player().roleid()))
        turn.account.mutable_player()->set_roleid(heroes[0].id());
    for (msg::pRole& hero : *turn.account.mutable_roles()->mutable_roles()) updateAttributes(turn, hero);
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CroleSelect, select);
    rules.add(messageID::CroleChangeEquip, changeEquip);
    rules.add(messageID::CroleLvUp, plainLevelUp);
    rules.add(messageID::CroleBigLvUp, bigLevelUp);
    rules.add(messageID::CroleHugeLvUp, hugeLevelUp);
    rules.add(messageID::CroleUnlock, unlock);
    rules.add(messageID::CroleChangeAcupoint, changeAcupoint);
}
}  // namespace

int32_t heroAttribute(const AccountContext& turn, msg::eAttr attribute) {
    const msg::pRole* hero = findRecord(turn.account.roles().roles(), &msg::pRole::id, turn.account.player().roleid());
    return hero && attribute < hero->attrs_size() ? hero->attrs(attribute).value() : 0;
}

const Feature Heroes{settle, addRules};

}  // namespace server
