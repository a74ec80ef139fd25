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

/// The buff of the pills that a hero has taken. Several pills of one type extend its time.
class DrugBuff : public Object {
   public:
    int32_t mId = 0;
    std::shared_ptr<msg::pDrugBuff> mDrugData;
    NullableRecordPtr<DrugBuffCfgItem> mDrugCfgItem;
    bool mRemoved = false;  ///< during an update: the message has not contained this buff yet

    void InitData(const NonNullPtr<msg::pDrugBuff>& data);
    void Update(const NonNullPtr<msg::pDrugBuff>& data);
    void SetState() { mRemoved = true; }
    int64_t GetRemainTime() const;  ///< in seconds, at least 0
    int32_t Buff() const;
    int32_t GetBuffNum() const;      ///< remaining periods, each the time of one pill, including the current one
    int64_t GetOneBuffTime() const;  ///< remaining seconds of the current period

   private:
    int64_t mTime = 0;  // end, in seconds of the server's clock
};

/// The cultivation of a hero: the pool of experience, the slots ("holes") for pills, and the buffs of pills.
class DrugRole : public Object {
   public:
    using Buffs = std::vector<NonNullPtr<DrugBuff>>;

    int32_t mId = 0;  ///< id of the hero
    int32_t mExpPool = 0, mBaseExpPool = 0;       ///< experience to claim: from pills; gained over time without them
    int32_t mNum = 0;                             // used by scripts only
    NullableRecordPtr<AlchemyCfgItem> mCfg;       // used by scripts only
    NullableRecordPtr<ItemCfgItem> mItemCfg;      // used by scripts only
    OrderedMap<int32_t, int32_t> mDrugCount;      ///< how often the hero has taken each pill, by pill id
    NonNullPtr<std::vector<int32_t>> mDrugHoles;  ///< ids of the pills in the slots

    void InitData(const NonNullPtr<msg::pDrugRole>& data);
    void Update(const NonNullPtr<msg::pDrugRole>& data);
    int32_t HoleCountLv() const { return mHoleCountLv; }
    int32_t HoleEffectLv() const { return mHoleEffectLv; }
    int32_t HoleMaxCountLv() const;
    int32_t HoleMaxEffecttLv() const;
    int64_t DrugTime() const;  ///< seconds until the pill in the first slot is used up, negative afterwards
    int32_t UseDrugHoleCount() const { return static_cast<int32_t>(mDrugHoles->size()); }
    std::shared_ptr<DrugBuff> GetBuff(int32_t id) const;
    float GetBuff() const;           ///< sum of all buffs, 1 is 100 %
    NonNullPtr<Buffs> GetBuffs() const { return mDrugBuffs; }
    int32_t GetTotalBuff() const;    ///< in percent, with the bonuses of the slots and of two active cards
    int32_t CurCultDrug() const { return mDrugHoles->empty() ? 0 : mDrugHoles->front(); }
    std::shared_ptr<DrugHoleCountCfgItem> GetCountLvCfg(int32_t lv) const;
    std::shared_ptr<DrugHoleEffectCfgItem> GetEffectLvCfg(int32_t lv) const;
    bool CheckPropertyDrugs() const;  ///< the bag contains a pill that the hero can still take
    bool CheckAutoPutDrug() const { return UseDrugHoleCount() < mHoleCountLv; }  ///< has an empty slot

   private:
    void applyState(const msg::pDrugRole& data);
    int32_t effectSum() const;  ///< of all buffs, in thousandths
    int32_t mHoleCountLv = 1, mHoleEffectLv = 1;
    int64_t mDrugTime = 0;
    NonNullPtr<Buffs> mDrugBuffs;
};

/// The cultivation of all heroes.
class DrugRoleMgr : public SingletonBase<DrugRoleMgr> {
   public:
    OrderedMap<int32_t, NonNullPtr<DrugRole>> mDrugRoleDic;  ///< by hero id
    bool AutoPutDrugNotice = false;                          // used by scripts only

    void UpdateData(const MessageList& roles);
    std::shared_ptr<DrugRole> GetDrugRoleById(int32_t id) const;
    bool CheckPropertyDrugs() const;  ///< for any hero, see `DrugRole`
    bool CheckAntoDrugs() const;      ///< any hero has an empty slot
};

/// A type with a value, for scripts.
struct CultValue : Object {
    int32_t type = 0, value = 0;
    void Init(int32_t newType, int32_t newValue) {
        type = newType;
        value = newValue;
    }
    void Update(int32_t newValue) { value = newValue; }
    void Clear() { value = 0; }
};
