#pragma once
#include <string>
#include <vector>

#include "lobby/record_pointers.h"
#include "platform/value.h"

class ConfigItem;
struct ItemCfgItem;
struct EquipmentAttCfgItem;
namespace msg {
class pItem;
class pAttr;
class sBagList;
}  // namespace msg

/// The types of items in the column `type` of `ItemConfig`. 52 to 56 are pills.
#define ITEM_TYPES(X) \
    X(Head, 1) X(Cloth, 2) X(Shoes, 3) X(Necklace, 4) X(Pendant, 5) X(Weapon, 6) X(Flag, 7) X(Disk, 8) X(Food, 40) \
    X(Drug, 41) X(GiftBag, 42) X(Recipe, 43) X(ExpBook, 44) X(Arrow, 45) X(Money, 50) X(Material, 51) \
    X(MediSpecial, 52) X(MediExp, 54) X(MediProperty, 55) X(MediRealm, 56) X(Seed, 60)

enum class ItemType : int32_t {
#define X(name, value) name = value,
    ITEM_TYPES(X)
#undef X
};

/// An item or a stack of items as the server reports it, in the bag or equipped by a hero. Bag, heroes and scripts
/// share the object.
class GoodBase : public Object {
   public:
    int32_t mNum = 0;
    int32_t mId = 0;     ///< id of this item, given by the server
    int32_t mResId = 0;  ///< id of its row in `ItemConfig`
    NullableRecordPtr<ItemCfgItem> mItemCfg;
    ItemType mType{};
    NullableRecordPtr<ConfigItem> mCfg;  ///< row in `DrugConfig` or `SeedConfig`, null for other items
    int32_t mQuality = 0;                ///< as the server reports it; may differ from the row's quality

    virtual std::string ToString() const;
    virtual int32_t Level() const { return 0; }
    virtual int32_t Star() const { return 0; }
    virtual bool IsSet() const { return false; }
    virtual void initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg,
                          int32_t num, const NonNullPtr<msg::pItem>& goods);
    /// Applies a new count and quality. A count below 1 removes the item from the bag.
    virtual void UpdateData(const NonNullPtr<msg::pItem>& goods);
    virtual bool CheckSpecial() const { return false; }
    virtual bool CheckEquiped() const { return false; }
    virtual void SetEquiped(int32_t /*heroId*/, bool /*equiped*/) {}
    virtual std::shared_ptr<GoodBase> Clone() const;

    /// Returns the equipment slot of the item, 6 for weapons. Below 1 the item is not equipment.
    int32_t equipSlot() const;

   protected:
    void copyTo(GoodBase& copy) const;
};

/// A piece of equipment.
class GoodEquip : public GoodBase {
   public:
    int32_t mIndex = 0;    ///< used by scripts only
    int32_t mSkillId = 0;  ///< weapons only
    int32_t mLevel = 0;
    int32_t mStar = 0;
    int32_t mHeroId = 0;  ///< id of the hero who has it equipped, 0 for none
    std::shared_ptr<msg::pAttr> mMainAttr;
    NonNullPtr<std::vector<int32_t>> mProperties;
    NullableRecordPtr<EquipmentAttCfgItem> mEquipAttrCfg;

    std::string ToString() const override;
    int32_t Level() const override { return mLevel; }
    int32_t Star() const override { return mStar; }
    bool IsSet() const override;
    void initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg, int32_t num,
                  const NonNullPtr<msg::pItem>& goods) override;
    void UpdateData(const NonNullPtr<msg::pItem>& goods) override;
    bool CheckEquiped() const override { return mEquiped; }
    void SetEquiped(int32_t heroId, bool equiped) override;
    /// Returns a copy that shares `mProperties`.
    std::shared_ptr<GoodBase> Clone() const override;
    /// Returns whether the item is made for this hero or for all heroes.
    bool isUsableBy(int32_t heroId) const;

   private:
    void applyEquipment(const NonNullPtr<msg::pItem>& goods);
    bool mEquiped = false;
};

class GoodWeapon : public GoodEquip {
   public:
    uint32_t mAttack = 10;
    int32_t mProfessionId = 0;  ///< id of the hero who can use it, below 1 for all heroes

    void initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg, int32_t num,
                  const NonNullPtr<msg::pItem>& goods) override;
};

/// A pill.
class GoodMedicine : public GoodBase {
   public:
    void initData(int32_t id, const NonNullPtr<ItemCfgItem>& itemCfg, const std::shared_ptr<ConfigItem>& cfg, int32_t num,
                  const NonNullPtr<msg::pItem>& goods) override;
};

/// An item for display only, which is never in the bag.
class GoodSpecial : public GoodBase {
   public:
    static std::shared_ptr<GoodSpecial> CreatSpecialGood(const NonNullPtr<ItemCfgItem>& cfg, int32_t quality);
    bool CheckSpecial() const override { return true; }
    std::shared_ptr<GoodBase> Clone() const override;
};

/// A slot in the grid of the bag, used by scripts only.
struct PackageData : Object {
    int32_t mIndex = 0;
    bool mShortCut = false;
    std::shared_ptr<GoodBase> mData;

    void initData(int32_t index, bool shortcut) {
        mIndex = index;
        mShortCut = shortcut;
    }
    bool CheckHaveGood() const { return mData != nullptr; }
};
