#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

struct AlchemyCfgItem;
struct FurnaceCfgItem;
struct FurnaceLvCfgItem;
struct ItemCfgItem;
namespace msg {
class sAlchemyInfo;
}

/// A recipe of alchemy.
struct AlchemyData : Object {
    int32_t mId = 0;
    int32_t mType = 0;  // used by scripts only
    NullableRecordPtr<AlchemyCfgItem> mCfg;
    NullableRecordPtr<ItemCfgItem> mItemCfg;  ///< the product
    int32_t mNum = 0;                         // used by scripts only

    void InitData(int32_t id);
    void Update() {}  ///< does nothing; for scripts
};

/// A furnace and its level.
struct AlchemyFurnace : Object {
    static constexpr int32_t MaxLevel = 5;

    int32_t mId = 0;
    int32_t mType = 0;  // used by scripts only
    NullableRecordPtr<FurnaceCfgItem> mCfg;
    NullableRecordPtr<FurnaceLvCfgItem> mFurnaceLvCfg;  ///< of the current level
    int32_t mLv = 1;

    void InitData(int32_t id);
    void Updata(int32_t lv);
    void UpLv();
    std::shared_ptr<FurnaceLvCfgItem> GetFurnaceLvCfg(int32_t lv) const;
    bool CheckUnlock() const;
};

/// Recipes and furnaces. Both are defined in tables; the server sends the levels of the furnaces.
class AlchemyMgr : public SingletonBase<AlchemyMgr> {
   public:
    using Alchemys = std::vector<NonNullPtr<AlchemyData>>;

    void InitData(const NonNullPtr<msg::sAlchemyInfo>& info);
    void UpdateFurnace(int32_t id, int32_t lv);
    /// Returns a furnace or null. `key` is the id of the furnace minus 1.
    std::shared_ptr<AlchemyFurnace> GetFurnace(int32_t key) const;
    Alchemys GetAlchemys() const;                    ///< recipes whose dungeon is cleared
    Alchemys GetAlchemysByType(int32_t type) const;  ///< of these, the recipes for items of this type
    /// Sorts `list` itself by id and returns it.
    NonNullPtr<Alchemys> SortAlchmey(const NonNullPtr<Alchemys>& list, bool isReverse) const;
    std::vector<int32_t> GetUnlockFurnacesWeight() const;  ///< weights of the five qualities, summed over unlocked furnaces
    int32_t GetDoublePercent() const;                      ///< probability of a double yield, in percent
    float GetManaCostPercet() const;                       ///< discount that furnace 2 gives if unlocked, in percent
    int32_t GetCostDown() const;                           ///< sum of the discounts of all furnaces, including locked ones
    int32_t FurnaceMaxNum() const { return static_cast<int32_t>(mAlchemyFurnaces.size()); }

   protected:
    void onCreate() override;

   private:
    std::shared_ptr<FurnaceLvCfgItem> unlockedLevelRow(int32_t key) const;
    OrderedMap<int32_t, NonNullPtr<AlchemyData>> mAlchemys;
    OrderedMap<int32_t, NonNullPtr<AlchemyFurnace>> mAlchemyFurnaces;
};
