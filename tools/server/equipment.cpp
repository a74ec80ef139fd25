#include "platform/files/json.h"
#include "server/features.h"

namespace server {

constexpr int32_t TopQuality = 4, TopStar = 5;
constexpr int32_t CopyMaterial = 7102, TopCopyMaterial = 7104;  // stand for a second piece of the same kind

namespace {
bool isWeapon(const AccountContext& turn, const msg::pItem& piece) {
    return turn.tables.items.GetConfigItem(piece.id())->equipSlot == WeaponSlot;
}

/// The enhancement of this piece at a level; null at level 0 and beyond the last.
const EnhanceCfgItem* enhancement(const AccountContext& turn, const msg::pItem& piece, int32_t level) {
    const int32_t slot = turn.tables.items.GetConfigItem(piece.id())->equipSlot;
    for (const auto row : turn.tables.enhancements.rows())
        if (row->type == slot && row->level == level) return row.get();
    return nullptr;
}

Items materialsOf(const EnhanceCfgItem& row) {
    return parseItems(parseJson(row.meterial.value_or("[]"), "EnhanceConfig").as<Value::List>());
}

/// In the bag or on a hero.
msg::pItem& pieceOf(AccountContext& turn, int32_t uid) {
    for (msg::pRole& role : *turn.account.mutable_roles()->mutable_roles())
        for (msg::pItem& worn : *role.mutable_equips())
            if (worn.uid() == uid) return worn;
    return requireRecord(turn.account.mutable_bag()->mutable_items(), &msg::pItem::uid, uid, eResult::NotFoundItem);
}

bool isMaterialFor(const msg::pItem& target, const msg::pItem& material) {
    if (material.id() == TopCopyMaterial) return target.quality() >= TopQuality;
    if (material.id() == CopyMaterial) return target.quality() < TopQuality && material.quality() == target.quality();
    return material.id() == target.id() && material.quality() == target.quality();
}

void payMaterial(AccountContext& turn, const msg::pItem& target, int32_t uid) {
    const msg::pItem* material = findRecord(turn.account.bag().items(), &msg::pItem::uid, uid);
    require(material && (uid != target.uid() || !isEquipment(turn, target.id())), eResult::NotFoundItem);
    require(isMaterialFor(target, *material), eResult::NotEnogouhCost);
    removeFromStack(turn, uid, 1);
}

void addStar(AccountContext& turn, msg::pItem& piece) {
    require(piece.star() < TopStar, eResult::LvLimit);
    piece.set_star(piece.star() + 1);
    updateEquipmentStats(turn, piece);
}

/// `type` 1 asks for one level, 2 for as many as the player can pay.
void enhance(AccountContext& turn, const msg::cEquipEnhance& request, msg::sEquipEnhance&) {
    msg::pItem& piece = pieceOf(turn, request.uid());
    require(isEquipment(turn, piece.id()), eResult::NotFoundItem);
    int32_t steps = 0;
    do {
        const EnhanceCfgItem* next = enhancement(turn, piece, piece.lv() + 1);
        require(next || steps > 0, eResult::LvLimit);
        if (!next) break;
        const Items price = materialsOf(*next);
        if (steps > 0 && !canPay(turn.account, price)) break;
        pay(turn, price);
        piece.set_lv(piece.lv() + 1);
        ++steps;
    } while (request.type() == 2);
    updateEquipmentStats(turn, piece);
    countTaskProgress(turn, Goal::Enhance, steps);
}

/// Raises the quality, and at the top quality the stars. Pieces stay where they are, a hero's hands included; of other
/// items three units become one.
void upgrade(AccountContext& turn, const msg::cEquipUpgrade& request, msg::sEquipUpgrade& reply) {
    msg::pItem& target = pieceOf(turn, request.uid());
    const msg::pItem before = target;
    const bool isTop = target.quality() >= TopQuality;
    require(request.costs_size() == (isTop ? 1 : 2), eResult::NotEnogouhCost);
    if (!isEquipment(turn, target.id())) {
        require(!isTop, eResult::LvLimit);
        require(std::ranges::all_of(request.costs(), [&](int32_t uid) { return uid == before.uid(); }),
                eResult::NotEnogouhCost);
        removeFromStack(turn, before.uid(), 3);
        msg::pItem better = makeItem(before.id(), 1);
        better.set_quality(before.quality() + 1);
        Items made;
        *made.Add() = better;
        *reply.mutable_items() = grant(turn, made);
        return;
    }
    for (const int32_t uid : request.costs()) payMaterial(turn, target, uid);
    if (isTop) {
        addStar(turn, target);
    } else {
        target.set_quality(target.quality() + 1);
        updateEquipmentStats(turn, target);
    }
    *reply.add_items() = target;
}

void raiseStar(AccountContext& turn, const msg::cEquipStar& request, msg::sEquipStar& reply) {
    msg::pItem& piece = pieceOf(turn, request.uid());
    require(isEquipment(turn, piece.id()), eResult::NotFoundItem);
    payMaterial(turn, piece, request.cost());
    addStar(turn, piece);
    *reply.add_items() = piece;
}

/// Gives back all that the piece's levels have cost.
void reset(AccountContext& turn, const msg::cEquipReset& request, msg::sEquipReset& reply) {
    msg::pItem& piece = pieceOf(turn, request.uid());
    require(piece.lv() > 0, eResult::Fail);
    Items spent;
    for (int32_t level = 1; level <= piece.lv(); ++level)
        if (const EnhanceCfgItem* row = enhancement(turn, piece, level)) spent.MergeFrom(materialsOf(*row));
    piece.set_lv(0);
    updateEquipmentStats(turn, piece);
    *reply.mutable_items() = grant(turn, mergeItems(spent));
}
}  // namespace

void updateEquipmentStats(const AccountContext& turn, msg::pItem& piece) {
    constexpr int32_t GearHealth = 40, WeaponAttack = 8;  // of a common piece
    const bool weapon = isWeapon(turn, piece);
    const EnhanceCfgItem* level = enhancement(turn, piece, piece.lv());
    piece.mutable_mainattr()->set_attr(weapon ? msg::attack : msg::hpMax);
    piece.mutable_mainattr()->set_value((weapon ? WeaponAttack : GearHealth) * (piece.quality() + 1) *
                                            (10 + 2 * piece.star()) / 10 +
                                        (level ? weapon ? level->atk : level->hp : 0));
    piece.clear_properties();
    const auto row = turn.tables.equipment.GetConfigItem(piece.id());
    if (!row) return;
    const int32_t byQuality[] = {row->attrGreen, row->attrBlue, row->attrPurple, row->attrOrange};
    for (int32_t i = 0; i < std::min<int32_t>(piece.quality(), std::size(byQuality)); ++i)
        if (byQuality[i] > 0) piece.add_properties(byQuality[i]);
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CequipEnhance, enhance);
    rules.add(messageID::CequipUpgrade, upgrade);
    rules.add(messageID::CequipReset, reset);
    rules.add(messageID::CequipStar, raiseStar);
}

const Feature Equipment{nullptr, addRules};

}  // namespace server
