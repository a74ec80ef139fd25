#pragma once
#include <map>
#include <optional>

#include "foundation/singleton.h"
#include "lobby/good_base.h"

using GoodList = std::vector<NonNullPtr<GoodBase>>;

/// The player's bag and, separate from it, the equipment that heroes use. Keeps the items in sorted lists, so that a
/// query only joins them. Categories of items: 0 is all, 1 equipment, 2 to 4 the attribute types of other items. `uid` is
/// the id of an item (`GoodBase::mId`), `resId` that of its row; `tier` is a tier of 36 hero levels, from 0 on.
class GoodDataMgr : public SingletonBase<GoodDataMgr> {
   public:
    // An advance improves the quality of an item. It takes items of the same kind, or a special material instead of them.
    int32_t mEquipAdvanceNum = 2;      ///< number of materials that an advance takes
    int32_t mSpecialId = 7102;         ///< id of the special material for items up to quality 3
    int32_t mSpecialAdvanceId = 7104;  ///< id of the special material for items from quality 4 on

    // updates from the server
    void initData(const NonNullPtr<msg::sBagList>& list);
    void UpdateGoods(const MessageList& goods);
    void UpdateBeEquips(const std::vector<NonNullPtr<msg::pItem>>& equips);  ///< equipment of the heroes
    void DestroyGood(int32_t uid);
    void DestroyBeEquip(int32_t uid) { mBeEquipDataDict.erase(uid); }  ///< removes equipment of a hero
    /// Removes this object from the bag, but not another one with the same id: heroes have separate objects.
    void destroy(const GoodBase& good);
    /// Sorts an item of the bag again after its quality, level or stars have changed.
    void updateSorting(const GoodBase& good, int32_t previousQuality);
    void UpdateEquipSort(const GoodBase& good);
    void UpdateQualityDict(int32_t preQuality, int32_t curQuality, const NonNullPtr<GoodBase>& good);

    /// Creates an empty item of the class for its type. Returns null and logs an error if `ItemConfig` has no such row.
    std::shared_ptr<GoodBase> NewGood(int32_t resId) const;
    static std::shared_ptr<ConfigItem> GetCfg(int32_t resId);  ///< see `GoodBase::mCfg`
    std::shared_ptr<GoodBase> GetOrNewGood(int32_t uid, int32_t resId);

    // single items and counts in the bag
    std::shared_ptr<GoodBase> GetGood(int32_t uid) const;
    int32_t GetGoodsNumByResId(int32_t resId) const;
    int32_t GetGoodNum(int32_t resId) const;  ///< also for currencies
    std::shared_ptr<GoodBase> GetGoodByResId(int32_t resId) const;
    NonNullPtr<GoodList> GetGoodsByResId(int32_t resId) const;  ///< the bag's own list, which keeps changing
    std::shared_ptr<GoodBase> GetGoodByQuality(int32_t resId, int32_t quality) const;
    bool CheckExistEquipByIndex(int32_t slot, int32_t heroId) const;  ///< whether the hero could equip an item in this slot

    // equipment of the heroes
    std::shared_ptr<GoodEquip> GetBeEquip(int32_t uid) const;
    GoodList GetGoodEquips(int32_t slot) const;
    std::shared_ptr<GoodBase> GetEquipedData(int32_t resId) const;

    // sorted lists of the bag and the equipment of the heroes, which comes first
    GoodList SortGoodsLst() const;
    std::optional<GoodList> GetGoodsData() const;  ///< nothing if the bag is empty
    std::optional<GoodList> GetReverseGoodsData() const;
    std::optional<GoodList> GetDataByType(int32_t category) const;
    std::optional<GoodList> GetReverseDataByType(int32_t category) const;
    GoodList GetEquipDataByType(int32_t slot) const;
    GoodList GetReverseEquipByType(int32_t slot) const;
    GoodList GetEquips(int32_t minLevel) const;
    GoodList GetReversEquips(int32_t minLevel) const;
    GoodList GetEquipsByType(const GoodList& equips, int32_t slot) const;  ///< those in `equips` for this slot
    GoodList GetArrayByHeroId(int32_t heroId, int32_t slot) const;         ///< those that the hero can use in this slot

    // materials, pills and seeds, in good_data_mgr_queries.cpp
    /// Returns the materials with which `target`, an item with `star` stars, can be advanced.
    GoodList GetEquipAdvances(const NonNullPtr<GoodBase>& target, int32_t star) const;
    GoodList GetAdvanceEquips() const;  ///< equipment, then special materials
    GoodList GetAdvanceEquipsByType(int32_t slot) const;
    GoodList GetReverseAdvanceEquips() const;
    GoodList GetSpecials(bool reverse) const;           ///< special materials
    GoodList GetMedicinesByType(int32_t type) const;    ///< items of this `ItemType`
    GoodList GetMedicinesByLevel(int32_t type, int32_t tier) const;
    GoodList GetCurLevelDrug(int32_t heroLevel) const;  ///< pills that `DrugLevelConfig` lists for this level
    GoodList GetCultDrugs(int32_t tier) const;          ///< pills for experience that a hero of this tier can use
    GoodList GetPropertyByLevel(int32_t tier) const;    ///< pills for attributes that become usable in this tier
    OrderedMap<int32_t, GoodList> GetSeedTree() const;  ///< seeds by the column `plantState`
    GoodList GetScroll() const { return {}; }           ///< always empty; for scripts

   private:
    static constexpr int32_t MaxQuality = 4;
    enum Category { Equipment = 1, LastCategory = 4 };

    std::shared_ptr<GoodBase> createOrUpdateItem(std::shared_ptr<GoodBase> held, const NonNullPtr<msg::pItem>& record);
    void store(const NonNullPtr<msg::pItem>& record);
    void removeFromLists(const GoodBase& good);
    GoodList& sortedListOf(const GoodBase& good, int32_t quality);
    const GoodList& stacksOf(int32_t resId) const;  ///< empty if there is none
    /// Returns the items of the categories `first` to `last`, the best quality first, or last with `reverse`.
    GoodList itemsInCategories(int32_t first, int32_t last, bool reverse) const;
    std::optional<GoodList> itemsInCategory(int32_t category, bool reverse) const;

    OrderedMap<int32_t, NonNullPtr<GoodBase>> mDataDict;               // by item id
    OrderedMap<int32_t, NonNullPtr<GoodBase>> mBeEquipDataDict;        // equipment of the heroes, by item id
    OrderedMap<int32_t, NonNullPtr<GoodList>> mGoodsResidDict;         // stacks by row id, the best quality first
    std::map<int32_t, GoodList> mSortEquipDict;                        // equipment by its quality
    std::map<std::pair<int32_t, int32_t>, GoodList> mSortNoEquipDict;  // others by quality and attribute type
};

/// Returns whether equipment `a` is shown before `b`. Compares stars only if both items have some, so this is not a strict
/// weak ordering: use `stableSort`.
bool sortEquips(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b);
inline bool reversesortEquips(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) { return sortEquips(b, a); }
