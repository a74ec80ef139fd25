/*
 * Turns the server's record of a hero into the state that scripts and battles read. The first
 * message and every update share `applyState` for plain values and attributes and `equipItems` for
 * equipment; an update first takes off what the server reports as gone. The equipment objects are
 * shared with `GoodDataMgr`, so a change there shows up here. The skill is chosen last, because it
 * depends on the weapon. The property queries build on each other, each joining further sources to
 * the list before it.
 */
#include "lobby/hero_data.h"

#include "config/tables/items.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "lobby/good_data_mgr.h"
#include "lobby/record_merger.h"
#include "lobby/relic_mgr.h"

void AttrData::initData(const NonNullPtr<msg::pAttr>& data) {
    AttrType = static_cast<eAttr>(data->attr());
    AttrValue = data->value();
}

/// Applies the values that the first message and all updates have in common. Attributes that `data` lacks stay.
void HeroData::applyState(const NonNullPtr<msg::pRole>& data) {
    mLv = data->lv();
    mExp = data->exp();
    mSoulTired = data->soultired();
    mLvUpPrs = copyNumbers(data->lvupvars());
    mSetProperties = copyNumbers(data->setsproperties());
    mAcupoints = copyNumbers(data->acupoints());
    mAcupointProperties = copyNumbers(data->acupointproperties());
    mAttr = {data, msg::pRole::kAttrsFieldNumber};
    // Reuses the entry of a known attribute and creates one for a new attribute, so a message may
    // carry only some of them.
    for (const auto& attr : recordsOf<msg::pAttr>(mAttr)) mAttrDict[static_cast<eAttr>(attr->attr())]->initData(attr);
    // Looks the value up with `find`, because `[]` would add an empty entry. Without such an
    // attribute `mAcupoint` keeps its value.
    const auto acupoint = mAttrDict.find(eAttr::Acupoint);
    if (acupoint != mAttrDict.end()) mAcupoint = acupoint->second->AttrValue;
}

void HeroData::initData(const NonNullPtr<msg::pRole>& data) {
    // The id has to be set before `equipItems`, which marks the items with it, and `mCfg` before
    // `updateSkillId`, which may need the default skill.
    mId = mUid = data->id();
    mCfg = HeroConfig::GetInstance().GetConfigItem(mId);
    // `applyState` keeps attributes that the message lacks, so those of an earlier record have to
    // be removed here.
    mAttrDict.clear();
    applyState(data);
    // Old and new values start out equal, so a comparison after the first message shows no gain.
    mOldAttr = mAttr;
    mOldExp = mExp;
    equipItems(recordsOf<msg::pItem>({data, msg::pRole::kEquipsFieldNumber}));
    updateSkillId();
}

void HeroData::UpdateData(const NonNullPtr<msg::pRole>& data) {
    // Must run before `applyState` overwrites the values: if experience rises from 100 to 150,
    // `mOldExp` is 100 and `mExp` 150.
    mOldExp = mExp;
    mOldAttr = mAttr;
    applyState(data);
    unequipItems(data);
    // The same list reports items put on and items taken off. Without the filter, those with a
    // count of 0, just removed by `unequipItems`, would be passed on to be equipped again.
    equipItems(filterRecords(recordsOf<msg::pItem>({data, msg::pRole::kEquipsFieldNumber}),
                             [](const msg::pItem& item) { return item.num() > 0; }));
    updateSkillId();
}

void HeroData::unequipItems(const NonNullPtr<msg::pRole>& data) {
    GoodDataMgr& bag = GoodDataMgr::GetInstance();
    for (const auto& item : recordsOf<msg::pItem>({data, msg::pRole::kEquipsFieldNumber})) {
        if (item->num() > 0) continue;
        const auto own = find(mEquipDict, item->uid());
        const auto equipped = bag.GetBeEquip(item->uid());
        // An item can move between heroes. If the new owner's update came first, the item already
        // carries that hero's id, and this hero may only drop its own reference, not destroy the
        // item.
        if (!equipped || !equipped->CheckEquiped() || equipped->mHeroId == mId) {
            if (equipped) equipped->UpdateData(item);
            bag.DestroyBeEquip(item->uid());
            // Whoever still holds the object can tell by the id 0 that the item is gone.
            if (own) own->mId = 0;
        }
        // Runs in both cases, since the item has left this hero even if another one now wears it.
        mEquipDict.erase(item->uid());
    }
}

void HeroData::equipItems(const std::vector<NonNullPtr<msg::pItem>>& equips) {
    GoodDataMgr& bag = GoodDataMgr::GetInstance();
    // Has to come first: it brings the records into the dictionary from which `GetBeEquip` reads
    // below.
    bag.UpdateBeEquips(equips);
    for (const auto& item : equips) {
        const auto equip = bag.GetBeEquip(item->uid());
        if (!equip) continue;
        equip->SetEquiped(mId, true);
        mEquipDict[item->uid()] = equip;
    }
}

// Slot 6 holds the weapon. A weapon with its own skill sets `mSkillId`, one without leaves it
// unchanged, and with no weapon the default skill of the hero's row applies, or 0 without a row.
// Call it after changes to `mEquipDict`.
void HeroData::updateSkillId() {
    if (const auto weapon = std::dynamic_pointer_cast<GoodWeapon>(GetEquipDataBySlot(6))) {
        if (weapon->mSkillId > 0) mSkillId = weapon->mSkillId;
    } else {
        mSkillId = mCfg ? mCfg->defaultSkill : 0;
    }
}

// Ids are not made unique: if two items both have property 12, it appears twice.
HeroData::Numbers HeroData::GetUnlockProperties() const {
    Numbers all;
    for (const auto& [uid, equip] : mEquipDict) all.insert(all.end(), equip->mProperties->begin(), equip->mProperties->end());
    return all;
}

HeroData::Numbers HeroData::GetEquipPropertys() const {
    Numbers all = GetUnlockProperties();
    // Drops ids without a row and those of type 1 or lower: of three ids with type 1, type 2 and
    // no row, only the second stays.
    std::erase_if(all, [](int32_t id) {
        const auto row = AttrColourConfig::GetInstance().GetConfigItem(id);
        return !row || row->type <= 1;
    });
    return all;
}

HeroData::Numbers HeroData::GetEquipAndSetPropertys() const {
    Numbers all = GetEquipPropertys();
    all.insert(all.end(), mSetProperties->begin(), mSetProperties->end());
    return all;
}

// Starts from the filtered list, so equipment properties that `GetEquipPropertys` drops are
// missing here too. Those of sets, acupoints and relics are added unfiltered.
HeroData::Numbers HeroData::GetPropertys() const {
    Numbers all = GetEquipAndSetPropertys();
    all.insert(all.end(), mAcupointProperties->begin(), mAcupointProperties->end());
    const auto relics = RelicMgr::GetInstance().mRelicProperties;
    all.insert(all.end(), relics->begin(), relics->end());
    return all;
}

bool HeroData::CheckSets(int32_t property) const {
    return std::find(mSetProperties->begin(), mSetProperties->end(), property) != mSetProperties->end();
}

float HeroData::GetBaseVale(int32_t index) const {
    // Adds in 64 bits, so that the sum itself cannot overflow as a 32-bit one could; it is
    // narrowed only at the end. Main attributes of 30 and 12 of the same kind give 42.
    int64_t sum = 0;
    for (const auto& [uid, equip] : mEquipDict)
        if (equip->mMainAttr && equip->mMainAttr->attr() == index) sum += equip->mMainAttr->value();
    return static_cast<float>(static_cast<int32_t>(sum));
}

/// Returns the first equipped item for which `predicate` is true, or null.
template <class Predicate>
static std::shared_ptr<GoodEquip> findEquipped(const HeroData& hero, Predicate predicate) {
    for (const auto& [uid, equip] : hero.mEquipDict)
        if (predicate(*equip)) return equip;
    return nullptr;
}
bool HeroData::CheckInEquip(int32_t id) const {
    // Compares the id inside the object, not the key of the dictionary.
    return findEquipped(*this, [&](const GoodEquip& equip) { return equip.mId == id; }) != nullptr;
}
bool HeroData::CheckResIdInEquip(int32_t resId) const {
    return findEquipped(*this, [&](const GoodEquip& equip) { return equip.mResId == resId; }) != nullptr;
}
std::shared_ptr<GoodEquip> HeroData::GetEquipDataBySlot(int32_t equipSlot) const {
    // Null for an empty slot, which `updateSkillId` and `CheckInEquipBySlot` rely on.
    return findEquipped(*this, [&](const GoodEquip& equip) { return equip.equipSlot() == equipSlot; });
}
std::vector<NonNullPtr<GoodEquip>> HeroData::GetEquips() const { return valuesOf(mEquipDict); }

static ClassBinding<AttrData> attrData("AttrData", {
    {"AttrType", &AttrData::AttrType},
    {"AttrValue", &AttrData::AttrValue},
    {"initData", &AttrData::initData},
});
static ClassBinding<SkillData> skillData("SkillData", {
    {"mSkillId", &SkillData::mSkillId},
    {"mBaseId", &SkillData::mBaseId},
    {"mLv", &SkillData::mLv},
    {"mCfg", &SkillData::mCfg},
});
static ClassBinding<RoleData> roleData("RoleData", {
    {"mUid", &RoleData::mUid},
    {"mId", &RoleData::mId},
    {"mLv", &RoleData::mLv},
    {"mExp", &RoleData::mExp},
    {"mOldExp", &RoleData::mOldExp},
    {"mJobLv", &RoleData::mJobLv},
    {"mJobExp", &RoleData::mJobExp},
    {"mAcupoint", &RoleData::mAcupoint},
    {"mAttr", &RoleData::mAttr},
    {"mAttrDict", &RoleData::mAttrDict},
    {"mEquipDict", &RoleData::mEquipDict},
    {"mWeaponId", &RoleData::mWeaponId},
});
// Names `RoleData` as the base, so the members bound above are not repeated here.
static ClassBinding<HeroData, RoleData> heroData("HeroData", {
    {"mCfg", &HeroData::mCfg},
    {"mSoulTired", &HeroData::mSoulTired},
    {"mLvUpPrs", &HeroData::mLvUpPrs},
    {"mExpDrugCount", &HeroData::mExpDrugCount},
    {"mOldAttr", &HeroData::mOldAttr},
    {"mSkillId", &HeroData::mSkillId},
    {"mPassiveSkillDict", &HeroData::mPassiveSkillDict},
    {"mDrugCount", &HeroData::mDrugCount},
    {"mSetProperties", &HeroData::mSetProperties},
    {"mAcupoints", &HeroData::mAcupoints},
    {"mAcupointProperties", &HeroData::mAcupointProperties},
    {"initData", &HeroData::initData},
    {"UpdateData", &HeroData::UpdateData},
    {"updateSkillId", &HeroData::updateSkillId},
    {"GetPropertys", &HeroData::GetPropertys},
    {"GetEquipAndSetPropertys", &HeroData::GetEquipAndSetPropertys},
    {"GetEquipPropertys", &HeroData::GetEquipPropertys},
    {"GetUnlockProperties", &HeroData::GetUnlockProperties},
    {"GetEquipSet", &HeroData::GetEquipSet},
    {"CheckSets", &HeroData::CheckSets},
    {"GetBaseVale", &HeroData::GetBaseVale},
    {"CheckInEquip", &HeroData::CheckInEquip},
    {"CheckResIdInEquip", &HeroData::CheckResIdInEquip},
    {"CheckInEquipBySlot", &HeroData::CheckInEquipBySlot},
    {"GetEquipDataBySlot", &HeroData::GetEquipDataBySlot},
    {"CheckHaveWeapon", &HeroData::CheckHaveWeapon},
    {"GetEquips", &HeroData::GetEquips},
    {"UpdateHp", &HeroData::UpdateHp},
});
