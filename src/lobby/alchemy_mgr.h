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

/// A recipe.
struct AlchemyData : Object {
    int32_t mId = 0;
    int32_t mType = 0;  // kept for the scripts
    NullableRecordPtr<AlchemyCfgItem> mCfg;
    NullableRecordPtr<ItemCfgItem> mItemCfg;  ///< what it makes
    int32_t mNum = 0;            // kept for the scripts

    void InitData(int32_t id);
    void Update() {}
};

struct AlchemyFurnace : Object {
    static constexpr int32_t TopLevel = 5;

    int32_t mId = 0;
    int32_t mType = 0;  // kept for the scripts
    NullableRecordPtr<FurnaceCfgItem> mCfg;
    NullableRecordPtr<FurnaceLvCfgItem> mFurnaceLvCfg;  ///< of the current level
    int32_t mLv = 1;

    void InitData(int32_t id);
    void Updata(int32_t lv);
    void UpLv();
    std::shared_ptr<FurnaceLvCfgItem> GetFurnaceLvCfg(int32_t lv) const;
    bool CheckUnlock() const;
};

/// Recipes and furnaces come from the tables, the furnaces' levels from the server.
class AlchemyMgr : public SingletonBase<AlchemyMgr> {
   public:
    using Alchemys = std::vector<NonNullPtr<AlchemyData>>;

    void InitData(const NonNullPtr<msg::sAlchemyInfo>& info);
    void UpdateFurnace(int32_t id, int32_t lv);
    /// By the furnace's id minus 1.
    std::shared_ptr<AlchemyFurnace> GetFurnace(int32_t key) const;
    Alchemys GetAlchemys() const;  ///< those that the player may use
    Alchemys GetAlchemysByType(int32_t type) const;
    NonNullPtr<Alchemys> SortAlchmey(const NonNullPtr<Alchemys>& list, bool isReverse) const;
    std::vector<int32_t> GetUnlockFurnacesWeight() const;
    int32_t GetDoublePercent() const;
    float GetManaCostPercet() const;
    int32_t GetCostDown() const;  ///< of all furnaces, the locked ones too
    int32_t FurnaceMaxNum() const { return static_cast<int32_t>(mAlchemyFurnaces.size()); }

   protected:
    void onCreate() override;

   private:
    std::shared_ptr<FurnaceLvCfgItem> unlockedLevelRow(int32_t key) const;
    OrderedMap<int32_t, NonNullPtr<AlchemyData>> mAlchemys;
    OrderedMap<int32_t, NonNullPtr<AlchemyFurnace>> mAlchemyFurnaces;
};
