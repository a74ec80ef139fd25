/*
 * Fills, updates and copies the item objects that the bag, the heroes and the scripts share.
 * `initData` sets up an item from its table row and the server's record, and each subclass first
 * runs its parent's version and then adds its own data. `UpdateData` applies later records and
 * calls back into `GoodDataMgr`, which removes a used-up item or moves a changed piece of
 * equipment in its sorted list. The bindings at the end make the classes available to scripts.
 */
#include "lobby/good_base.h"

#include "config/tables/alchemy.h"
#include "config/tables/items.h"
#include "lobby/good_data_mgr.h"
#include "lobby/record_merger.h"

std::string GoodBase::ToString() const {
    return "Id=" + std::to_string(mId) + " " + (mItemCfg ? mItemCfg->ToString() : "");
}

int32_t GoodBase::equipSlot() const { return mItemCfg ? mItemCfg->equipSlot : 0; }

void GoodBase::initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg,
                        int32_t num, const NonNullPtr<msg::pItem>& goods) {
    // Row id and type come from the table row, while count and quality come from the server's
    // record.
    mId = id;
    mNum = num;
    mResId = itemCfg->id;
    mType = static_cast<ItemType>(itemCfg->type);
    mItemCfg = itemCfg;
    mCfg = cfg;
    mQuality = goods->quality();
}

void GoodBase::UpdateData(const NonNullPtr<msg::pItem>& goods) {
    if (goods->num() < 1) {
        // Leaves `mQuality` at its old value, because `destroy` uses it to find the sorted list
        // that holds a piece of equipment. The caller must hold a pointer to the item, since the
        // bag gives up its own.
        mNum = 0;
        GoodDataMgr::GetInstance().destroy(*this);
        return;
    }
    mNum = goods->num();
    mQuality = goods->quality();
}

// Copies the fields of the base class for the `Clone` methods. The table rows are shared with the
// original, not duplicated.
void GoodBase::copyTo(GoodBase& copy) const {
    copy.mId = mId;
    copy.mResId = mResId;
    copy.mCfg = mCfg;
    copy.mItemCfg = mItemCfg;
    copy.mQuality = mQuality;
    copy.mNum = mNum;
    copy.mType = mType;
}

std::shared_ptr<GoodBase> GoodBase::Clone() const {
    const auto copy = makeRecord<GoodBase>();
    copyTo(*copy);
    return copy;
}

std::string GoodEquip::ToString() const {
    return "GoodEquip Id=" + std::to_string(mId) + " resId=" + std::to_string(mResId) +
           " quality=" + std::to_string(mQuality);
}

bool GoodEquip::IsSet() const { return mEquipAttrCfg && mEquipAttrCfg->setsId > 0; }

bool GoodEquip::isUsableBy(int32_t heroId) const {
    // A `professionClass` of 0 fits every hero, a value of 3 fits hero 3 alone. Without an
    // attribute row the item fits nobody.
    return mEquipAttrCfg && (mEquipAttrCfg->professionClass < 1 || mEquipAttrCfg->professionClass == heroId);
}

void GoodEquip::applyEquipment(const NonNullPtr<msg::pItem>& goods) {
    mLevel = goods->lv();
    mStar = goods->star();
    // This pointer refers to the attribute inside the message but shares ownership of the whole
    // message, so the message lives as long as `mMainAttr` does.
    mMainAttr = goods->has_mainattr() ? std::shared_ptr<msg::pAttr>(goods.get(), goods->mutable_mainattr()) : nullptr;
    // Refills the existing vector, so a clone that shares it sees the new values too.
    mProperties->assign(goods->properties().begin(), goods->properties().end());
}

void GoodEquip::initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg,
                         int32_t num, const NonNullPtr<msg::pItem>& goods) {
    // Has to run first, because it sets `mResId`, which the lookup of the attribute row below
    // needs.
    GoodBase::initData(id, itemCfg, cfg, num, goods);
    applyEquipment(goods);
    mEquiped = false;
    mEquipAttrCfg = EquipmentAttConfig::GetInstance().GetConfigItem(mResId);
}

void GoodEquip::UpdateData(const NonNullPtr<msg::pItem>& goods) {
    // Level and stars must be new before `updateSorting` runs, because they decide the place
    // within a quality.
    applyEquipment(goods);
    // Read before the base class overwrites it. If quality goes from 3 to 4, the item still stands
    // in the list for 3 and has to be taken out there.
    const int32_t previousQuality = mQuality;
    GoodBase::UpdateData(goods);
    if (mNum > 0) GoodDataMgr::GetInstance().updateSorting(*this, previousQuality);
}

void GoodEquip::SetEquiped(int32_t heroId, bool equiped) {
    // When the item is taken off, `heroId` is ignored and 0 is stored.
    mEquiped = equiped;
    mHeroId = equiped ? heroId : 0;
}

std::shared_ptr<GoodBase> GoodEquip::Clone() const {
    const auto copy = makeRecord<GoodEquip>();
    copyTo(*copy);
    copy->mLevel = mLevel;
    copy->mStar = mStar;
    copy->mProperties = mProperties;
    return copy;
}

void GoodWeapon::initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg,
                          int32_t num, const NonNullPtr<msg::pItem>& goods) {
    GoodEquip::initData(id, itemCfg, cfg, num, goods);
    // Without an attribute row, skill and profession keep their values, which are 0 in a new
    // object.
    if (!mEquipAttrCfg) return;
    mSkillId = mEquipAttrCfg->skillid;
    mProfessionId = mEquipAttrCfg->professionClass;
}

void GoodMedicine::initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg,
                            int32_t num, const NonNullPtr<msg::pItem>& goods) {
    GoodBase::initData(id, itemCfg, cfg, num, goods);
    // Replaces the row passed in by the caller with the one looked up by `mResId`, so it must
    // follow the base call.
    mCfg = std::shared_ptr<DrugCfgItem>(DrugConfig::GetInstance().GetConfigItem(mResId));
}

std::shared_ptr<GoodSpecial> GoodSpecial::CreatSpecialGood(const NonNullPtr<ItemCfgItem>& cfg, int32_t quality) {
    const auto item = makeRecord<GoodSpecial>();
    // There is no server record behind this item, so id and count are fixed at 1. The object is
    // returned without being entered in the bag, and `mCfg` stays null.
    item->mId = 1;
    item->mNum = 1;
    item->mResId = cfg->id;
    item->mItemCfg = cfg;
    item->mType = static_cast<ItemType>(cfg->type);
    item->mQuality = quality;
    return item;
}

std::shared_ptr<GoodBase> GoodSpecial::Clone() const {
    const auto copy = makeRecord<GoodSpecial>();
    copyTo(*copy);
    return copy;
}

static EnumBinding<ItemType> itemTypes("ItemType", {
#define X(name, value) {#name, value},
    ITEM_TYPES(X)
#undef X
});
static ClassBinding<GoodBase> goodBase("GoodBase", {
    {"mNum", &GoodBase::mNum},
    {"mId", &GoodBase::mId},
    {"mResId", &GoodBase::mResId},
    {"mItemCfg", &GoodBase::mItemCfg},
    {"mType", &GoodBase::mType},
    {"mCfg", &GoodBase::mCfg},
    {"mQuality", &GoodBase::mQuality},
    {"Level", property(&GoodBase::Level)},
    {"Star", property(&GoodBase::Star)},
    {"IsSet", property(&GoodBase::IsSet)},
    {"initData", &GoodBase::initData},
    {"UpdateData", &GoodBase::UpdateData},
    {"CheckSpecial", &GoodBase::CheckSpecial},
    {"CheckEquiped", &GoodBase::CheckEquiped},
    {"SetEquiped", &GoodBase::SetEquiped},
    {"Clone", &GoodBase::Clone},
    {"ToString", &GoodBase::ToString},
});
// Scripts see `mHeroId` as `HeroId`.
static ClassBinding<GoodEquip, GoodBase> goodEquip("GoodEquip", {
    {"mIndex", &GoodEquip::mIndex},
    {"mSkillId", &GoodEquip::mSkillId},
    {"mLevel", &GoodEquip::mLevel},
    {"mStar", &GoodEquip::mStar},
    {"mMainAttr", &GoodEquip::mMainAttr},
    {"mProperties", &GoodEquip::mProperties},
    {"mEquipAttrCfg", &GoodEquip::mEquipAttrCfg},
    {"HeroId", &GoodEquip::mHeroId},
});
static ClassBinding<GoodWeapon, GoodEquip> goodWeapon("GoodWeapon", {
    {"mAttack", &GoodWeapon::mAttack},
    {"mProfessionId", &GoodWeapon::mProfessionId},
});
static ClassBinding<GoodMedicine, GoodBase> goodMedicine("GoodMedicine", {});
static ClassBinding<GoodSpecial, GoodBase> goodSpecial("GoodSpecial", {
    {"CreatSpecialGood", &GoodSpecial::CreatSpecialGood},
});
static ClassBinding<PackageData> packageData("PackageData", {
    {"mIndex", &PackageData::mIndex},
    {"mShortCut", &PackageData::mShortCut},
    {"mData", &PackageData::mData},
    {"initData", &PackageData::initData},
    {"CheckHaveGood", &PackageData::CheckHaveGood},
});
