/*
 * Holds the player's items and answers the questions of screens and scripts about them. A stored
 * item is one shared object found through several indexes: `mDataDict` by uid, `mGoodsResidDict`
 * by table row, and either `mSortEquipDict` or `mSortNoEquipDict` for sorted display. Server
 * records enter through `initData` and `UpdateGoods`; whatever changes a sort key must also move
 * the item in its list. Equipped items live apart in `mBeEquipDataDict` and have their own update
 * path. The list queries walk the sorted maps quality by quality and filter the result.
 */
#include "lobby/good_data_mgr.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "foundation/notify_mgr.h"
#include "lobby/player_data_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"

// Returns whether `a` belongs before `b`. Each criterion counts only if the earlier ones leave the
// pair undecided, so quality 4 at level 1 comes before quality 3 at level 50. Two pieces of the
// same row that match in everything else compare as equal, and neither goes first.
bool sortEquips(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) {
    if (a->mQuality != b->mQuality) return a->mQuality > b->mQuality;
    if (a->Level() != b->Level()) return a->Level() > b->Level();
    if (a->Star() > 0 && b->Star() > 0 && a->Star() != b->Star()) return a->Star() > b->Star();
    if (a->IsSet() != b->IsSet()) return a->IsSet();
    return a->mResId < b->mResId;
}
static bool sortGoodsByResId(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) { return a->mResId < b->mResId; }
static bool hasHigherQuality(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) { return a->mQuality > b->mQuality; }

// Tests the class of the object, which follows from the row's `type`, whereas the sorted lists are
// chosen by the row's `equipSlot`.
static bool isEquip(const GoodBase& good) { return dynamic_cast<const GoodEquip*>(&good) != nullptr; }

// ------------------------------------------------------------------ updates from the server

std::shared_ptr<GoodBase> GoodDataMgr::NewGood(int32_t resId) const {
    const auto row = ItemConfig::GetInstance().GetConfigItem(resId);
    if (!row) {
        Log::e("NewGood Cfg is Null,resId=", resId);
        return nullptr;
    }
    // The order of these tests matters, since each relies on the earlier ones: types below 6
    // become `GoodEquip`, 6 to 8 `GoodWeapon`, 52 to 56 `GoodMedicine`. Everything else, such as a
    // seed with type 60, is a plain `GoodBase`.
    if (row->type < int32_t(ItemType::Weapon)) return makeRecord<GoodEquip>();
    if (row->type <= int32_t(ItemType::Disk)) return makeRecord<GoodWeapon>();
    if (row->type >= int32_t(ItemType::MediSpecial) && row->type <= int32_t(ItemType::MediRealm))
        return makeRecord<GoodMedicine>();
    return makeRecord<GoodBase>();
}

// Returns the extra row that goes into `mCfg`. Null is the normal result for items that are
// neither seeds nor pills, and is logged only if the item itself is unknown.
std::shared_ptr<ConfigItem> GoodDataMgr::GetCfg(int32_t resId) {
    const auto row = ItemConfig::GetInstance().GetConfigItem(resId);
    if (!row) {
        Log::e("NewGood Cfg is Null,resId=", resId);
        return nullptr;
    }
    if (row->type == int32_t(ItemType::Seed))
        return std::shared_ptr<SeedCfgItem>(SeedConfig::GetInstance().GetConfigItem(resId));
    if (row->type >= int32_t(ItemType::MediSpecial) && row->type <= int32_t(ItemType::MediRealm))
        return std::shared_ptr<DrugCfgItem>(DrugConfig::GetInstance().GetConfigItem(resId));
    return nullptr;
}

std::shared_ptr<GoodBase> GoodDataMgr::GetOrNewGood(int32_t uid, int32_t resId) {
    if (auto held = GetGood(uid)) return held;
    auto good = NewGood(resId);
    if (!good) return nullptr;
    // A new item gets nothing but its uid here. It has no table row yet and stands in `mDataDict`
    // alone, so code that walks `mDataDict` must expect a null `mItemCfg`.
    good->mId = uid;
    mDataDict.insert({uid, good});
    return good;
}

/// Updates `held`, or creates the item if `held` is null. Returns null and logs an error for an unknown item.
std::shared_ptr<GoodBase> GoodDataMgr::createOrUpdateItem(std::shared_ptr<GoodBase> held, const NonNullPtr<msg::pItem>& record) {
    if (!held) held = NewGood(record->id());
    if (!held) return nullptr;
    const std::shared_ptr<ItemCfgItem> row = ItemConfig::GetInstance().GetConfigItem(record->id());
    // Refills a held item in place, so everyone who shares the object sees the new state.
    held->initData(record->uid(), row, GetCfg(record->id()), record->num(), record);
    return held;
}

// Enters a record into all indexes of the bag, or enters it anew if the uid is held. The item must
// leave its lists before it is refilled and return afterwards, because the lists are found by the
// old quality and sorted by the values that change.
void GoodDataMgr::store(const NonNullPtr<msg::pItem>& record) {
    const auto held = GetGood(record->uid());
    if (held) removeFromLists(*held);  // its quality may change, and so its position
    const auto filled = createOrUpdateItem(held, record);
    // An unknown item ends here, before any index has been touched for it.
    if (!filled) return;
    const NonNullPtr<GoodBase> good = filled;
    mDataDict[good->mId] = good;
    insertSorted(*mGoodsResidDict[good->mResId], good, hasHigherQuality);
    // Equipment is grouped by the quality the server reports, other items by the quality of their
    // table row. `removeFromLists` must make the same choice, or it would search the wrong list.
    if (good->equipSlot() > 0)
        insertSorted(sortedListOf(*good, good->mQuality), good, sortEquips);
    else
        insertSorted(sortedListOf(*good, good->mItemCfg->quality), good, sortGoodsByResId);
}

void GoodDataMgr::initData(const NonNullPtr<msg::sBagList>& list) {
    // Records without a table row are skipped quietly. Items held from before are not cleared:
    // they are refilled if the list names them and stay otherwise.
    for (const auto& record : recordsOf<msg::pItem>({list, msg::sBagList::kItemsFieldNumber}))
        if (ItemConfig::GetInstance().GetConfigItem(record->id())) store(record);
}

void GoodDataMgr::UpdateGoods(const MessageList& goods) {
    for (const auto& record : recordsOf<msg::pItem>(goods)) {
        // The local pointer keeps the item alive while `UpdateData` runs, since a count below 1
        // makes `destroy` erase it from `mDataDict`.
        if (const auto held = GetGood(record->uid()))
            held->UpdateData(record);
        else
            store(record);
    }
}

void GoodDataMgr::UpdateBeEquips(const std::vector<NonNullPtr<msg::pItem>>& equips) {
    for (const auto& record : equips) {
        // Looks among the equipped items and not in the bag, so a new record gets an object of its
        // own that does not enter the bag's indexes.
        if (const auto held = find(mBeEquipDataDict, record->uid()))
            held->UpdateData(record);
        else if (const auto equip = createOrUpdateItem(nullptr, record))
            mBeEquipDataDict.insert({record->uid(), equip});
    }
    // Sent once after the loop, so listeners see all records applied.
    NotifyMgr::GetInstance().SendMsg(GameEvent::RefreshPackage);
}

void GoodDataMgr::removeFromLists(const GoodBase& good) {
    // Compares addresses, so another item with equal values stays in the list.
    const auto matches = [&](const NonNullPtr<GoodBase>& other) { return other.get().get() == &good; };
    std::erase_if(*mGoodsResidDict[good.mResId], matches);
    // An item made by `GetOrNewGood` has no row yet and stands in no sorted list. Without this
    // test `sortedListOf` would throw.
    if (good.mItemCfg) std::erase_if(sortedListOf(good, good.equipSlot() > 0 ? good.mQuality : good.mItemCfg->quality), matches);
}

void GoodDataMgr::destroy(const GoodBase& good) {
    // `UpdateData` also runs on equipped items, which may not be the bag's object for that uid.
    // The comparison of addresses keeps the bag unchanged in that case. `held` also keeps `good`
    // valid until the erase is done.
    if (const auto held = GetGood(good.mId); held.get() == &good) {
        removeFromLists(good);
        mDataDict.erase(good.mId);
    }
    // Sent even if the bag did not hold the item, as in `DestroyGood` for an unknown uid.
    NotifyMgr::GetInstance().SendMsg(GameEvent::ChangeEquip);
}

void GoodDataMgr::DestroyGood(int32_t uid) {
    if (const auto held = GetGood(uid))
        destroy(*held);
    else
        NotifyMgr::GetInstance().SendMsg(GameEvent::ChangeEquip);
}

// Returns the list itself for changing, and creates an empty one for a new key. The quality is a
// parameter because callers also need the list for an item's former quality.
GoodList& GoodDataMgr::sortedListOf(const GoodBase& good, int32_t quality) {
    if (!good.mItemCfg) throw ArgumentError("the item has no row in ItemConfig");
    return good.equipSlot() > 0 ? mSortEquipDict[quality] : mSortNoEquipDict[{quality, good.mItemCfg->attributeType}];
}

void GoodDataMgr::updateSorting(const GoodBase& good, int32_t previousQuality) {
    const auto held = GetGood(good.mId);
    // Equipped items that are not in the bag must not slip into its lists, hence the comparison of
    // addresses. Other items are grouped by the quality of their row, which an update does not
    // change, so they need no move.
    if (held.get() == &good && good.equipSlot() > 0) UpdateQualityDict(previousQuality, good.mQuality, held);
}

// Restores the order after a change of level or stars. It sorts the group for the current quality
// alone, so a changed quality needs `UpdateQualityDict` instead.
void GoodDataMgr::UpdateEquipSort(const GoodBase& good) {
    const auto group = mSortEquipDict.find(good.mQuality);
    if (group != mSortEquipDict.end()) stableSort(group->second, sortEquips);
}

void GoodDataMgr::UpdateQualityDict(int32_t preQuality, int32_t curQuality, const NonNullPtr<GoodBase>& good) {
    std::erase(sortedListOf(*good, preQuality), good);
    GoodList& group = sortedListOf(*good, curQuality);
    // Prevents a double entry if the item is already in the new group. With equal qualities the
    // first erase has done the work, and the insertion puts the item in its new place.
    std::erase(group, good);
    insertSorted(group, good, good->equipSlot() > 0 ? sortEquips : sortGoodsByResId);
}

// ------------------------------------------------------------------ single items and counts

std::shared_ptr<GoodBase> GoodDataMgr::GetGood(int32_t uid) const { return find(mDataDict, uid); }

const GoodList& GoodDataMgr::stacksOf(int32_t resId) const {
    // Static, so that the reference returned for an unknown row stays valid after the call.
    static const GoodList none;
    const auto found = mGoodsResidDict.find(resId);
    return found == mGoodsResidDict.end() ? none : *found->second;
}

int32_t GoodDataMgr::GetGoodsNumByResId(int32_t resId) const {
    // Adds up in 64 bits, so the running sum cannot overflow. Stacks of 5 and 7 give 12.
    int64_t sum = 0;
    for (const auto& good : stacksOf(resId)) sum += good->mNum;
    return static_cast<int32_t>(sum);
}

int32_t GoodDataMgr::GetGoodNum(int32_t resId) const {
    const PlayerDataMgr& player = PlayerDataMgr::GetInstance();
    switch (resId) {  // currencies are part of the profile, not of the bag
        case 1: return player.mManaStone;
        case 2: return player.mManaAir;
        case 3: return player.mWater;
        case 6: return player.mLuck;
        case 13: return player.mRelic;
        // All other ids are counted in the bag, over all stacks and qualities.
        default: return GetGoodsNumByResId(resId);
    }
}

std::shared_ptr<GoodBase> GoodDataMgr::GetGoodByResId(int32_t resId) const {
    // Takes the first match in the order of `mDataDict`, whatever its quality. Use
    // `GetGoodByQuality` if the quality matters.
    for (const auto& [uid, good] : mDataDict)
        if (good->mResId == resId) return good;
    return makeRecord<GoodBase>();  // the screens read its mNum, which is 0
}

NonNullPtr<GoodList> GoodDataMgr::GetGoodsByResId(int32_t resId) const {
    const auto found = mGoodsResidDict.find(resId);
    // A known row yields the bag's own list, which changes with the bag and must not be edited by
    // the caller. For an unknown row the caller gets a new empty list that has no tie to the bag.
    return found == mGoodsResidDict.end() ? NonNullPtr<GoodList>() : found->second;
}

std::shared_ptr<GoodBase> GoodDataMgr::GetGoodByQuality(int32_t resId, int32_t quality) const {
    for (const auto& good : stacksOf(resId))
        if (good->mQuality == quality) return good;
    return nullptr;
}

std::shared_ptr<GoodEquip> GoodDataMgr::GetBeEquip(int32_t uid) const {
    // Null both for an unknown uid and for an item whose class is not `GoodEquip`.
    return std::dynamic_pointer_cast<GoodEquip>(find(mBeEquipDataDict, uid));
}

GoodList GoodDataMgr::GetGoodEquips(int32_t slot) const {
    // Covers equipped items only, those of all heroes together.
    return filterRecords(mBeEquipDataDict, [&](const GoodBase& good) { return good.equipSlot() == slot; });
}

std::shared_ptr<GoodBase> GoodDataMgr::GetEquipedData(int32_t resId) const {
    for (const auto& [uid, good] : mBeEquipDataDict)
        if (good->mResId == resId) return good;
    return nullptr;
}

static bool isUsableInSlot(const GoodBase& good, int32_t slot, int32_t heroId) {
    // The cast is needed because `isUsableBy` exists on equipment alone. Other classes give null
    // and so false.
    const auto* equip = dynamic_cast<const GoodEquip*>(&good);
    return equip && equip->equipSlot() == slot && equip->isUsableBy(heroId);
}

bool GoodDataMgr::CheckExistEquipByIndex(int32_t slot, int32_t heroId) const {
    // Searches equipment only, because the lobby calls this for each free slot of each hero.
    return std::any_of(mSortEquipDict.begin(), mSortEquipDict.end(), [&](const auto& group) {
        return std::any_of(group.second.begin(), group.second.end(),
                           [&](const NonNullPtr<GoodBase>& good) { return isUsableInSlot(*good, slot, heroId); });
    });
}

// ------------------------------------------------------------------ sorted lists

GoodList GoodDataMgr::itemsInCategories(int32_t first, int32_t last, bool reverse) const {
    GoodList all;
    if (first == Equipment) all = valuesOf(mBeEquipDataDict);
    // Equipped items stand best first in both directions, since `reverse` affects the bag's part
    // alone.
    stableSort(all, sortEquips);
    const auto add = [&](const GoodList& group) {
        for (const auto& good : group)
            if (good->mNum > 0) all.push_back(good);
    };
    for (int32_t i = 0; i <= MaxQuality; ++i) {
        // Without `reverse`, i = 0 gives `MaxQuality` and the last round gives 0.
        const int32_t quality = reverse ? i : MaxQuality - i;
        for (int32_t category = first; category <= last; ++category) {
            if (category != Equipment) {
                // Uses `find`, because this method is const and a lookup must not create empty
                // groups.
                const auto group = mSortNoEquipDict.find({quality, category});
                if (group != mSortNoEquipDict.end()) add(group->second);
            } else if (const auto group = mSortEquipDict.find(quality); group != mSortEquipDict.end()) {
                // A group is turned round only when the list holds nothing but equipment. In a
                // mixed list the groups keep their inner order and just the qualities run the
                // other way.
                if (reverse && last == Equipment)
                    add(GoodList(group->second.rbegin(), group->second.rend()));
                else
                    add(group->second);
            }
        }
    }
    return all;
}

GoodList GoodDataMgr::SortGoodsLst() const { return itemsInCategories(Equipment, LastCategory, false); }

std::optional<GoodList> GoodDataMgr::itemsInCategory(int32_t category, bool reverse) const {
    // An empty bag gives no list at all rather than an empty one, even if heroes have items
    // equipped. Category 0 stands for all categories; an unknown category gives an empty list.
    if (category == 0 && mDataDict.empty()) return std::nullopt;
    if (category == 0) return itemsInCategories(Equipment, LastCategory, reverse);
    if (category < Equipment || category > LastCategory) return GoodList();
    return itemsInCategories(category, category, reverse);
}
std::optional<GoodList> GoodDataMgr::GetGoodsData() const { return itemsInCategory(0, false); }
std::optional<GoodList> GoodDataMgr::GetReverseGoodsData() const { return itemsInCategory(0, true); }
std::optional<GoodList> GoodDataMgr::GetDataByType(int32_t category) const { return itemsInCategory(category, false); }
std::optional<GoodList> GoodDataMgr::GetReverseDataByType(int32_t category) const { return itemsInCategory(category, true); }

GoodList GoodDataMgr::GetEquipsByType(const GoodList& equips, int32_t slot) const {
    return filterRecords(equips, [&](const GoodBase& good) { return good.equipSlot() == slot; });
}

GoodList GoodDataMgr::GetEquipDataByType(int32_t slot) const {
    // Includes the equipped items for this slot, ahead of those in the bag.
    return GetEquipsByType(itemsInCategories(Equipment, Equipment, false), slot);
}

GoodList GoodDataMgr::GetReverseEquipByType(int32_t slot) const {
    GoodList all = GetGoodEquips(slot);
    // Sorts the equipped part on its own before the bag's items are appended, so these stay at the
    // front.
    stableSort(all, reversesortEquips);
    for (const auto& [quality, group] : mSortEquipDict) {
        // Applies the same quality range as `itemsInCategories`.
        if (quality < 0 || quality > MaxQuality) continue;
        for (const auto& good : group)
            if (good->mNum > 0 && good->equipSlot() == slot) all.push_back(good);
    }
    return all;
}

GoodList GoodDataMgr::GetEquips(int32_t minLevel) const {
    // The test of the class matters for a `minLevel` of 0 or less, which plain items pass too,
    // because their `Level` is 0.
    return filterRecords(itemsInCategories(Equipment, Equipment, false),
                         [&](const GoodBase& good) { return isEquip(good) && good.Level() >= minLevel; });
}

/// Leaves out items for slots above 6, unlike `GetEquips`.
GoodList GoodDataMgr::GetReversEquips(int32_t minLevel) const {
    return filterRecords(itemsInCategories(Equipment, Equipment, true), [&](const GoodBase& good) {
        return good.equipSlot() <= 6 && isEquip(good) && good.Level() >= minLevel;
    });
}

GoodList GoodDataMgr::GetArrayByHeroId(int32_t heroId, int32_t slot) const {
    // Items equipped by any hero are part of the result, so a caller who wants free ones must
    // check `CheckEquiped` or `mHeroId`.
    return filterRecords(itemsInCategories(Equipment, Equipment, false),
                         [&](const GoodBase& good) { return isUsableInSlot(good, slot, heroId); });
}

static ClassBinding<GoodDataMgr> goodDataMgr("GoodDataMgr", {
    {"GetInstance", property(&GoodDataMgr::GetInstance)},
    {"mEquipAdvanceNum", &GoodDataMgr::mEquipAdvanceNum},
    {"mSpecialId", &GoodDataMgr::mSpecialId},
    {"mSpecialAdvanceId", &GoodDataMgr::mSpecialAdvanceId},
    {"initData", &GoodDataMgr::initData},
    {"UpdateGoods", &GoodDataMgr::UpdateGoods},
    {"UpdateBeEquips", method([](GoodDataMgr& self, const MessageList& equips) {
         self.UpdateBeEquips(recordsOf<msg::pItem>(equips));
     })},
    {"NewGood", &GoodDataMgr::NewGood},
    {"GetOrNewGood", &GoodDataMgr::GetOrNewGood},
    {"GetCfg", &GoodDataMgr::GetCfg},
    {"DestroyGood", &GoodDataMgr::DestroyGood},
    {"DestroyBeEquip", &GoodDataMgr::DestroyBeEquip},
    {"UpdateEquipSort", &GoodDataMgr::UpdateEquipSort},
    {"UpdateQualityDict", &GoodDataMgr::UpdateQualityDict},
    {"GetGood", &GoodDataMgr::GetGood},
    {"GetGoodsNumByResId", &GoodDataMgr::GetGoodsNumByResId},
    {"GetGoodNum", &GoodDataMgr::GetGoodNum},
    {"GetGoodByResId", &GoodDataMgr::GetGoodByResId},
    {"GetGoodsByResId", &GoodDataMgr::GetGoodsByResId},
    {"GetGoodByQuality", &GoodDataMgr::GetGoodByQuality},
    {"GetBeEquip", &GoodDataMgr::GetBeEquip},
    {"GetGoodEquips", &GoodDataMgr::GetGoodEquips},
    {"GetEquipedData", &GoodDataMgr::GetEquipedData},
    {"CheckExistEquipByIndex", &GoodDataMgr::CheckExistEquipByIndex},
    {"SortGoodsLst", &GoodDataMgr::SortGoodsLst},
    {"GetGoodsData", &GoodDataMgr::GetGoodsData},
    {"GetReverseGoodsData", &GoodDataMgr::GetReverseGoodsData},
    {"GetDataByType", &GoodDataMgr::GetDataByType},
    {"GetReverseDataByType", &GoodDataMgr::GetReverseDataByType},
    {"GetEquipDataByType", &GoodDataMgr::GetEquipDataByType},
    {"GetReverseEquipByType", &GoodDataMgr::GetReverseEquipByType},
    {"GetEquips", &GoodDataMgr::GetEquips},
    {"GetReversEquips", &GoodDataMgr::GetReversEquips},
    {"GetEquipsByType", &GoodDataMgr::GetEquipsByType},
    {"GetArrayByHeroId", &GoodDataMgr::GetArrayByHeroId},
    {"GetEquipAdvances", &GoodDataMgr::GetEquipAdvances},
    {"GetAdvanceEquips", &GoodDataMgr::GetAdvanceEquips},
    {"GetAdvanceEquipsByType", &GoodDataMgr::GetAdvanceEquipsByType},
    {"GetReverseAdvanceEquips", &GoodDataMgr::GetReverseAdvanceEquips},
    {"GetSpecials", &GoodDataMgr::GetSpecials},
    {"GetMedicinesByType", &GoodDataMgr::GetMedicinesByType},
    {"GetMedicinesByLevel", &GoodDataMgr::GetMedicinesByLevel},
    {"GetCurLevelDrug", &GoodDataMgr::GetCurLevelDrug},
    {"GetCultDrugs", &GoodDataMgr::GetCultDrugs},
    {"GetPropertyByLevel", &GoodDataMgr::GetPropertyByLevel},
    {"GetSeedTree", &GoodDataMgr::GetSeedTree},
    {"GetScroll", &GoodDataMgr::GetScroll},
});
