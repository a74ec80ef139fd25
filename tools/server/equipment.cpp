#include "platform/files/json.h"
#include "server/features.h"

namespace server {

constexpr int32_t TopQuality = 4, TopStar = 5, WeaponSlot = 6;
// Items that replace a second copy of the equipment as material: below the highest quality, and at the highest quality.
constexpr int32_t CopyMaterial = 7102, TopCopyMaterial = 7104;

namespace {
/// Returns the slot in which a hero wears the item, or 0 if it is no equipment.
int32_t slotOf(const AccountContext& context, const msg::pItem& item) {
    return context.tables.items.GetConfigItem(item.id())->equipSlot;
}

/// Returns the enhancement row of an item at a level, or null at level 0 and above the highest level.
const EnhanceCfgItem* enhancement(const AccountContext& context, const msg::pItem& piece, int32_t level) {
    const int32_t slot = slotOf(context, piece);
    for (const auto row : context.tables.enhancements.rows())
        if (row->type == slot && row->level == level) return row.get();
    return nullptr;
}

Items materialsOf(const EnhanceCfgItem& row) {
    return parseItems(parseJson(row.meterial.value_or("[]"), "EnhanceConfig").as<Value::List>());
}

/// Returns an item of the bag or of a hero.
msg::pItem& pieceOf(AccountContext& context, int32_t uid) {
    for (msg::pRole& role : *context.account.mutable_roles()->mutable_roles())
        for (msg::pItem& worn : *role.mutable_equips())
            if (worn.uid() == uid) return worn;
    return requireRecord(context.account.mutable_bag()->mutable_items(), &msg::pItem::uid, uid, eResult::NotFoundItem);
}

bool isMaterialFor(const msg::pItem& target, const msg::pItem& material) {
    if (material.id() == TopCopyMaterial) return target.quality() >= TopQuality;
    if (material.id() == CopyMaterial) return target.quality() < TopQuality && material.quality() == target.quality();
    return material.id() == target.id() && material.quality() == target.quality();
}

/// Spends an item of the bag as material for the equipment `target`.
void payMaterial(AccountContext& context, const msg::pItem& target, int32_t uid) {
    const msg::pItem* material = findRecord(context.account.bag().items(), &msg::pItem::uid, uid);
    require(material && uid != target.uid(), eResult::NotFoundItem);
    require(isMaterialFor(target, *material), eResult::NotEnogouhCost);
    removeFromStack(context, uid, 1);
}

void addStar(AccountContext& context, msg::pItem& piece) {
    require(piece.star() < TopStar, eResult::LvLimit);
    piece.set_star(piece.star() + 1);
    updateEquipmentStats(context, piece);
}

/// Enhances an item by one level (`type` 1) or by as many as the player can pay for (2).
void enhance(AccountContext& context, const msg::cEquipEnhance& request, msg::sEquipEnhance&) {
    msg::pItem& piece = pieceOf(context, request.uid());
    require(slotOf(context, piece) > 0, eResult::NotFoundItem);
    int32_t steps = 0;
    do {
        const EnhanceCfgItem* next = enhancement(context, piece, piece.lv() + 1);
        require(next || steps > 0, eResult::LvLimit);
        if (!next) break;
        const Items price = materialsOf(*next);
        if (steps > 0 && !canPay(context.account, price)) break;
        pay(context, price);
        piece.set_lv(piece.lv() + 1);
        ++steps;
    } while (request.type() == 2);
    updateEquipmentStats(context, piece);
    countTaskProgress(context, Goal::Enhance, steps);
}

/// Raises the quality of an item, or its stars if it has the highest quality. Equipment is upgraded in place, also on a hero; of
/// other items three units become one.
void upgrade(AccountContext& context, const msg::cEquipUpgrade& request, msg::sEquipUpgrade& reply) {
    msg::pItem& target = pieceOf(context, request.uid());
    const msg::pItem before = target;
    const bool isTop = target.quality() >= TopQuality;
    require(request.costs_size() == (isTop ? 1 : 2), eResult::NotEnogouhCost);
    if (slotOf(context, target) < 1) {
        require(!isTop, eResult::LvLimit);
        require(std::ranges::all_of(request.costs(), [&](int32_t uid) { return uid == before.uid(); }),
                eResult::NotEnogouhCost);
        removeFromStack(context, before.uid(), 3);
        msg::pItem better = makeItem(before.id(), 1);
        better.set_quality(before.quality() + 1);
        Items upgraded;
        *upgraded.Add() = better;
        *reply.mutable_items() = grant(context, upgraded);
        return;
    }
    for (const int32_t uid : request.costs()) payMaterial(context, target, uid);
    if (isTop) {
        addStar(context, target);
    } else {
        target.set_quality(target.quality() + 1);
        updateEquipmentStats(context, target);
    }
    *reply.add_items() = target;
}

void raiseStar(AccountContext& context, const msg::cEquipStar& request, msg::sEquipStar& reply) {
    msg::pItem& piece = pieceOf(context, request.uid());
    require(slotOf(context, piece) > 0, eResult::NotFoundItem);
    payMaterial(context, piece, request.cost());
    addStar(context, piece);
    *reply.add_items() = piece;
}

/// Resets an item to level 0 and returns everything that its levels have cost.
void reset(AccountContext& context, const msg::cEquipReset& request, msg::sEquipReset& reply) {
    msg::pItem& piece = pieceOf(context, request.uid());
    require(piece.lv() > 0, eResult::Fail);
    Items spent;
    for (int32_t level = 1; level <= piece.lv(); ++level)
        if (const EnhanceCfgItem* row = enhancement(context, piece, level)) spent.MergeFrom(materialsOf(*row));
    piece.set_lv(0);
    updateEquipmentStats(context, piece);
    *reply.mutable_items() = grant(context, mergeItems(spent));
}
}  // namespace

void updateEquipmentStats(const AccountContext& context, msg::pItem& piece) {
    constexpr int32_t GearHealth = 40, WeaponAttack = 8;  // of an item of the lowest quality
    const bool weapon = slotOf(context, piece) == WeaponSlot;
    const EnhanceCfgItem* level = enhancement(context, piece, piece.lv());
    piece.mutable_mainattr()->set_attr(weapon ? msg::attack : msg::hpMax);
    piece.mutable_mainattr()->set_value((weapon ? WeaponAttack : GearHealth) * (piece.quality() + 1) *
                                            (10 + 2 * piece.star()) / 10 +
                                        (level ? weapon ? level->atk : level->hp : 0));
    piece.clear_properties();
    const auto row = context.tables.equipment.GetConfigItem(piece.id());
    if (!row) return;
    const int32_t byQuality[] = {row->attrGreen, row->attrBlue, row->attrPurple, row->attrOrange};
    for (int32_t i = 0; i < std::min<int32_t>(piece.quality(), std::size(byQuality)); ++i)
        if (byQuality[i] > 0) piece.add_properties(byQuality[i]);
}

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CequipEnhance, enhance);
    handlers.add(messageID::CequipUpgrade, upgrade);
    handlers.add(messageID::CequipReset, reset);
    handlers.add(messageID::CequipStar, raiseStar);
}

const Feature Equipment{nullptr, addHandlers};

}  // namespace server
