#pragma once
#include "lobby/good_base.h"
#include "net/message_id.h"

struct HeroCfgItem;
struct SkillCfgItem;
namespace msg {
class pAttr;
class pRole;
}

/// An attribute of a hero.
struct AttrData : Object {
    eAttr AttrType{};
    int32_t AttrValue = 0;
    void initData(const NonNullPtr<msg::pAttr>& data);
};

/// A skill of a hero, used by scripts only.
struct SkillData : Object {
    int32_t mSkillId = 0, mBaseId = 0, mLv = 0;
    NullableRecordPtr<SkillCfgItem> mCfg;
};

/// The common data of heroes as scripts see it.
class RoleData : public Object {
   public:
    int32_t mUid = 0;
    int32_t mId = 0;
    int32_t mLv = 1;
    int32_t mExp = 0;
    int32_t mOldExp = 0;              ///< `mExp` before the last update
    int32_t mJobLv = 1, mJobExp = 0;  ///< used by scripts only
    int32_t mAcupoint = 0;
    ListOf<msg::pAttr> mAttr;
    OrderedMap<eAttr, NonNullPtr<AttrData>> mAttrDict;
    OrderedMap<int32_t, NonNullPtr<GoodEquip>> mEquipDict;  ///< equipment, by item id
    int32_t mWeaponId = 0;                                  ///< set by scripts only
};

/// A hero that the player owns. A battle starts with the values of the current hero.
class HeroData : public RoleData {
   public:
    using Numbers = std::vector<int32_t>;

    RecordPtr<HeroCfgItem> mCfg;
    int32_t mSoulTired = 0;        ///< for scripts, as the server reports it
    NonNullPtr<Numbers> mLvUpPrs;  ///< for scripts, as the server reports it
    int32_t mExpDrugCount = 0;    ///< used by scripts only
    ListOf<msg::pAttr> mOldAttr;  ///< `mAttr` before the last update
    int32_t mSkillId = 0;
    OrderedMap<int32_t, NonNullPtr<SkillData>> mPassiveSkillDict;  ///< used by scripts only
    OrderedMap<int32_t, int32_t> mDrugCount;                       ///< used by scripts only
    NonNullPtr<Numbers> mSetProperties, mAcupoints, mAcupointProperties;

    void initData(const NonNullPtr<msg::pRole>& data);
    void UpdateData(const NonNullPtr<msg::pRole>& data);
    /// The first half of an update: unequips the items that `data` reports with a count of 0, and destroys them unless
    /// another hero has them equipped.
    void unequipItems(const NonNullPtr<msg::pRole>& data);
    void updateSkillId();

    // ids of properties, which are rows of AttrColourConfig
    Numbers GetEquipPropertys() const;        ///< of the equipment, without those that the hero screen does not list
    Numbers GetEquipAndSetPropertys() const;  ///< `GetEquipPropertys` and those of sets
    Numbers GetPropertys() const;             ///< also of acupoints and relics: all that are active in a battle
    Numbers GetUnlockProperties() const;      ///< all of the equipment
    Numbers GetEquipSet() const { return *mSetProperties; }
    bool CheckSets(int32_t property) const;  ///< whether an equipment set adds this property
    float GetBaseVale(int32_t index) const;  ///< sum of the equipment's main attributes of this kind, an `eAttr`
    bool CheckInEquip(int32_t id) const;  ///< whether the item with this id is equipped
    bool CheckResIdInEquip(int32_t resId) const;
    bool CheckInEquipBySlot(int32_t equipSlot) const { return GetEquipDataBySlot(equipSlot) != nullptr; }
    std::shared_ptr<GoodEquip> GetEquipDataBySlot(int32_t equipSlot) const;
    bool CheckHaveWeapon() const { return mWeaponId > 0 && mWeaponId != 400000; }  ///< 400000 is the fist
    std::vector<NonNullPtr<GoodEquip>> GetEquips() const;
    void UpdateHp(int64_t /*hp*/) {}  ///< does nothing; for scripts

   private:
    void applyState(const NonNullPtr<msg::pRole>& data);
    void equipItems(const std::vector<NonNullPtr<msg::pItem>>& equips);
};
