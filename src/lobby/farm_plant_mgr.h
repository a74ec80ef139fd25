#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

struct ItemCfgItem;
struct SeedCfgItem;
namespace msg {
class pFarm;
class pFarmSkill;
class sFarmInfo;
class sFarmSkillUpdate;
class sFarmUpdate;
}  // namespace msg

/// A plot of the farm with its plant.
struct FarmPlantData : Object {
    int32_t mIndex = 0, mUnlock = 0;
    int32_t mId = 0;    ///< id of the seed, 0 for an empty plot
    int64_t mTime = 0;  ///< when the plant is ripe, in seconds of the server's clock
    int32_t mAutoPlant = 0, mAutoGain = 0;
    NullableRecordPtr<SeedCfgItem> mCfg;
    NullableRecordPtr<ItemCfgItem> mItemCfg;
    NullableRecordPtr<ItemCfgItem> mProduceCfg;  // used by scripts only

    void InitData(const NonNullPtr<msg::pFarm>& farm);
    void UpdateData(const NonNullPtr<msg::pFarm>& farm) { InitData(farm); }
    bool IsHarvest() const;    ///< ripe
    bool IsCanUpdate() const;  ///< still growing
    bool IsHavePlant() const { return mId > 0; }
};

/// The farm: its plots and skills.
class FarmPlantMgr : public SingletonBase<FarmPlantMgr> {
   public:
    int32_t mFarmSize = 24;
    OrderedMap<int32_t, NonNullPtr<FarmPlantData>> mFramDic;         ///< by the number of the plot, from 1 on
    OrderedMap<int32_t, NonNullPtr<msg::pFarmSkill>> mFarmSkillDic;  ///< by type

    void InitData(const NonNullPtr<msg::sFarmInfo>& info);
    void Update(const NonNullPtr<msg::sFarmUpdate>& update);
    void UpdateFarmSkill(const NonNullPtr<msg::sFarmSkillUpdate>& update);
};
