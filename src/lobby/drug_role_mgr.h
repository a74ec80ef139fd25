#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

struct AlchemyCfgItem;
struct DrugBuffCfgItem;
struct DrugHoleCountCfgItem;
struct DrugHoleEffectCfgItem;
struct ItemCfgItem;
namespace msg {
class pDrugBuff;
class pDrugRole;
}  // namespace msg

/// The effect of pills that were taken: several of one kind last one after the other.
class DrugBuff : public Object {
   public:
    int32_t mId = 0;
    std::shared_ptr<msg::pDrugBuff> mDrugData;
    NullableRecordPtr<DrugBuffCfgItem> mDrugCfgItem;
    bool mRemoved = false;  ///< while a push is applied: not named by it so far

    void InitData(const NonNullPtr<msg::pDrugBuff>& data);
    void Update(const NonNullPtr<msg::pDrugBuff>& data);
    void SetState() { mRemoved = true; }
    int64_t GetRemainTime() const;  ///< seconds, never below 0
    int32_t Buff() const;
    int32_t GetBuffNum() const;      ///< how many periods still run, the current one included
    int64_t GetOneBuffTime() const;  ///< what is left of the current one

   private:
    int64_t mTime = 0;  // when it ends, by the server's clock
};

/// A hero's cultivation: the pool of experience, the holes with their pills, the buffs.
class DrugRole : public Object {
   public:
    using Buffs = std::vector<NonNullPtr<DrugBuff>>;

    int32_t mId = 0;  ///< the hero's
    int32_t mExpPool = 0, mBaseExpPool = 0;
    int32_t mNum = 0;                         // kept for the scripts
    NullableRecordPtr<AlchemyCfgItem> mCfg;                // kept for the scripts
    NullableRecordPtr<ItemCfgItem> mItemCfg;               // kept for the scripts
    OrderedMap<int32_t, int32_t> mDrugCount;  ///< how often each pill was taken, by its id
    NonNullPtr<std::vector<int32_t>> mDrugHoles;  ///< the pills in the holes

    void InitData(const NonNullPtr<msg::pDrugRole>& data);
    void Update(const NonNullPtr<msg::pDrugRole>& data);
    int32_t HoleCountLv();
    int32_t HoleEffectLv();
    int32_t HoleMaxCountLv() const;
    int32_t HoleMaxEffecttLv() const;
    int64_t DrugTime() const;  ///< seconds, below 0 once it is over
    int32_t UseDrugHoleCount() const { return static_cast<int32_t>(mDrugHoles->size()); }
    std::shared_ptr<DrugBuff> GetBuff(int32_t id) const;
    float GetBuff() const;
    NonNullPtr<Buffs> GetBuffs() const { return mDrugBuffs; }
    int32_t GetTotalBuff() const;
    int32_t CurCultDrug() const { return mDrugHoles->empty() ? 0 : mDrugHoles->front(); }
    std::shared_ptr<DrugHoleCountCfgItem> GetCountLvCfg(int32_t lv) const;
    std::shared_ptr<DrugHoleEffectCfgItem> GetEffectLvCfg(int32_t lv) const;
    bool CheckPropertyDrugs() const;  ///< the bag holds a pill that the hero may still take
    bool CheckAutoPutDrug() const { return UseDrugHoleCount() < mHoleCountLv; }

   private:
    void takeState(const msg::pDrugRole& data);
    int32_t effectSum() const;
    int32_t mHoleCountLv = 1, mHoleEffectLv = 1;
    int64_t mDrugTime = 0;
    NonNullPtr<Buffs> mDrugBuffs;
};

class DrugRoleMgr : public SingletonBase<DrugRoleMgr> {
   public:
    OrderedMap<int32_t, NonNullPtr<DrugRole>> mDrugRoleDic;  ///< by hero
    bool AutoPutDrugNotice = false;                      // kept for the scripts

    void UpdateData(const MessageList& roles);
    std::shared_ptr<DrugRole> GetDrugRoleById(int32_t id) const;
    bool CheckPropertyDrugs() const;
    bool CheckAntoDrugs() const;
};

/// A pair for the scripts.
struct CultValue : Object {
    int32_t type = 0, value = 0;
    void Init(int32_t newType, int32_t newValue) {
        type = newType;
        value = newValue;
    }
    void Update(int32_t newValue) { value = newValue; }
    void Clear() { value = 0; }
};
