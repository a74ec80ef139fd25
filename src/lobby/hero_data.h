#pragma once
#include "lobby/good_base.h"
#include "net/message_id.h"

struct HeroCfgItem;
struct SkillCfgItem;
namespace msg {
class pAttr;
class pRole;
}

struct AttrData : Object {
    eAttr AttrType{};
    int32_t AttrValue = 0;
    void initData(const NonNullPtr<msg::pAttr>& data);
};

/// A skill of a hero, kept by the scripts.
struct SkillData : Object {
    int32_t mSkillId = 0, mBaseId = 0, mLv = 0;
    NullableRecordPtr<SkillCfgItem> mCfg;
};

class RoleData : public Object {
   public:
    int32_t mUid = 0;
    int32_t mId = 0;
    int32_t mLv = 1;
    int32_t mExp = 0;
    int32_t mOldExp = 0;              ///< before the last update
    int32_t mJobLv = 1, mJobExp = 0;  ///< kept for the scripts
    int32_t mAcupoint = 0;
    ListOf<msg::pAttr> mAttr;
    OrderedMap<eAttr, NonNullPtr<AttrData>> mAttrDict;
    OrderedMap<int32_t, NonNullPtr<GoodEquip>> mEquipDict;  ///< what the hero wears, by the server's number
    int32_t mWeaponId = 0;                              ///< kept for the scripts
};

/// A hero that the player owns. The battle takes the current one as it stands here.
class HeroData : public RoleData {
   public:
    using Numbers = std::vector<int32_t>;

    RecordPtr<HeroCfgItem> mCfg;
    int32_t mSoulTired = 0;
    NonNullPtr<Numbers> mLvUpPrs;
    int32_t mExpDrugCount = 0;  ///< kept for the scripts
    ListOf<msg::pAttr> mOldAttr;  ///< before the last update
    int32_t mSkillId = 0;
    OrderedMap<int32_t, NonNullPtr<SkillData>> mPassiveSkillDict;  ///< kept for the scripts
    OrderedMap<int32_t, int32_t> mDrugCount;                   ///< kept for the scripts
    NonNullPtr<Numbers> mSetProperties, mAcupoints, mAcupointProperties;

    void initData(const NonNullPtr<msg::pRole>& data);
    void UpdateData(const NonNullPtr<msg::pRole>& data);
    /// The first half of an update: what the record counts as 0 comes off, and ends unless another hero wears it.
    void unequipItems(const NonNullPtr<msg::pRole>& data);
    void updateSkillId();

    Numbers GetEquipPropertys() const;
    Numbers GetEquipAndSetPropertys() const;  ///< and those of the sets
    Numbers GetPropertys() const;             ///< and those of acupoints and relics: all that count in a battle
    Numbers GetUnlockProperties() const;
    Numbers GetEquipSet() const { return *mSetProperties; }
    bool CheckSets(int32_t setsId) const;
    float GetBaseVale(int32_t index) const;
    bool CheckInEquip(int32_t id) const;
    bool CheckResIdInEquip(int32_t resId) const;
    bool CheckInEquipBySlot(int32_t equipSlot) const { return GetEquipDataBySlot(equipSlot) != nullptr; }
    std::shared_ptr<GoodEquip> GetEquipDataBySlot(int32_t equipSlot) const;
    bool CheckHaveWeapon() const { return mWeaponId > 0 && mWeaponId != 400000; }
    std::vector<NonNullPtr<GoodEquip>> GetEquips() const;
    void UpdateHp(int64_t /*hp*/) {}  ///< the battle reports a pet's here

   private:
    void applyState(const NonNullPtr<msg::pRole>& data);
    void equipItems(const std::vector<NonNullPtr<msg::pItem>>& equips);
};
