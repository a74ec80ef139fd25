#pragma once
#include <map>
#include <optional>

#include "foundation/singleton.h"
#include "lobby/good_base.h"

using GoodList = std::vector<NonNullPtr<GoodBase>>;

/// The player's bag, and apart from it the equipment that heroes wear. The screens' lists are kept in order, so that a
/// query only joins them. Categories: 0 is everything, 1 equipment, 2 to 4 the attribute types of all other items.
class GoodDataMgr : public SingletonBase<GoodDataMgr> {
   public:
    int32_t mEquipAdvanceNum = 2;      ///< how many materials an advance takes
    int32_t mSpecialId = 7102;         ///< the material that fits any item up to quality 3
    int32_t mSpecialAdvanceId = 7104;  ///< the same from quality 4 on

    // what the server reports
    void initData(const NonNullPtr<msg::sBagList>& list);
    void UpdateGoods(const MessageList& goods);
    void UpdateBeEquips(const std::vector<NonNullPtr<msg::pItem>>& equips);
    void DestroyGood(int32_t uid);
    void DestroyBeEquip(int32_t uid) { mBeEquipDataDict.erase(uid); }
    /// Takes this very item out; a hero's record of the same number leaves the bag as it is.
    void destroy(const GoodBase& good);
    /// Moves an item of the bag to its place after a change of quality, level or stars.
    void updateSorting(const GoodBase& good, int32_t qualityBefore);
    void UpdateEquipSort(const GoodBase& good);
    void UpdateQualityDict(int32_t preQuality, int32_t curQuality, const NonNullPtr<GoodBase>& good);

    /// An empty item of the class that its row asks for; null and an error line without a row.
    std::shared_ptr<GoodBase> NewGood(int32_t resId) const;
    static std::shared_ptr<ConfigItem> GetCfg(int32_t resId);
    std::shared_ptr<GoodBase> GetOrNewGood(int32_t id, int32_t resId);

    // single items and numbers
    std::shared_ptr<GoodBase> GetGood(int32_t id) const;
    int32_t GetGoodsNumByResId(int32_t id) const;
    int32_t GetGoodNum(int32_t id) const;  ///< knows the currencies too
    std::shared_ptr<GoodBase> GetGoodByResId(int32_t resId) const;
    NonNullPtr<GoodList> GetGoodsByResId(int32_t resId) const;  ///< the bag's own list, which goes on changing
    std::shared_ptr<GoodBase> GetGoodByQuality(int32_t resId, int32_t quality) const;
    std::shared_ptr<GoodEquip> GetBeEquip(int32_t uid) const;
    GoodList GetGoodEquips(int32_t equipSlot) const;
    std::shared_ptr<GoodBase> GetEquipedData(int32_t resId) const;
    bool CheckExistEquipByIndex(int32_t type, int32_t heroId) const;

    // ordered lists, worn items first
    GoodList SortGoodsLst() const;
    std::optional<GoodList> GetGoodsData() const;  ///< nothing for an empty bag
    std::optional<GoodList> GetReverseGoodsData() const;
    std::optional<GoodList> GetDataByType(int32_t type) const;
    std::optional<GoodList> GetReverseDataByType(int32_t type) const;
    GoodList GetEquipDataByType(int32_t equipType) const;
    GoodList GetReverseEquipByType(int32_t equipType) const;
    GoodList GetEquips(int32_t lv) const;
    GoodList GetReversEquips(int32_t lv) const;
    GoodList GetEquipsByType(const GoodList& equips, int32_t index) const;
    GoodList GetArrayByHeroId(int32_t heroId, int32_t slot) const;

    // materials, pills and seeds: good_queries.cpp
    GoodList GetEquipAdvances(const NonNullPtr<GoodBase>& target, int32_t star) const;
    GoodList GetAdvanceEquips() const;
    GoodList GetAdvanceEquipsByType(int32_t type) const;
    GoodList GetReverseAdvanceEquips() const;
    GoodList GetSpecials(bool reverse) const;
    GoodList GetMedicinesByType(int32_t type) const;
    GoodList GetMedicinesByLevel(int32_t type, int32_t level) const;
    GoodList GetCurLevelDrug(int32_t level) const;
    GoodList GetCultDrugs(int32_t level) const;
    GoodList GetPropertyByLevel(int32_t level) const;
    OrderedMap<int32_t, GoodList> GetSeedTree() const;
    GoodList GetScroll() const { return {}; }

   private:
    static constexpr int32_t MaxQuality = 4;
    enum Category { Equipment = 1, LastCategory = 4 };

    std::shared_ptr<GoodBase> createOrUpdateItem(std::shared_ptr<GoodBase> held, const NonNullPtr<msg::pItem>& record);
    void store(const NonNullPtr<msg::pItem>& record);
    void removeFromLists(const GoodBase& good);
    GoodList& sortedListOf(const GoodBase& good, int32_t quality);
    const GoodList& stacksOf(int32_t resId) const;  ///< empty without one
    GoodList equippedItems() const;
    /// The categories `first` to `last` of every quality, the best first unless `reverse`.
    GoodList itemsInCategories(int32_t first, int32_t last, bool reverse) const;
    std::optional<GoodList> itemsInCategory(int32_t type, bool reverse) const;

    OrderedMap<int32_t, NonNullPtr<GoodBase>> mDataDict;              // by the server's number
    OrderedMap<int32_t, NonNullPtr<GoodBase>> mBeEquipDataDict;       // what heroes wear: objects of their own
    OrderedMap<int32_t, NonNullPtr<GoodList>> mGoodsResidDict;        // stacks of one kind, the best quality first
    std::map<int32_t, GoodList> mSortEquipDict;                   // by the item's own quality
    std::map<std::pair<int32_t, int32_t>, GoodList> mSortNoEquipDict;  // by quality and attribute type of the row
};

/// The order in which equipment is shown. Stars count only when both have some, so it is no strict order: sort with
/// stableSort.
bool sortEquips(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b);
inline bool reversesortEquips(const NonNullPtr<GoodBase>& a, const NonNullPtr<GoodBase>& b) { return sortEquips(b, a); }
