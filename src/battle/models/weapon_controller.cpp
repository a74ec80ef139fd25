// Changes a model according to its weapon: attaches the weapon to the hand, and replaces animations.
#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"

namespace {
/// Replaces the animation of the state `mName` by that of the state `mClip`.
struct WeaponItem : Object {
    std::string mName, mClip;
};
struct Weapon : Object {
    std::string mName;
    std::vector<std::shared_ptr<WeaponItem>> mClips;
};

struct WeaponController : Component {
    std::vector<std::shared_ptr<Weapon>> mWeapons;
    Ref<Animator> mAnim;
    Ref<Transform> mWeaponHand, mLumberToolHand, mMiningToolHand;
    int32_t mIndex = -1;  ///< index of the current weapon

    /// Applies the animations of a weapon, then those of a second one if it exists, which take precedence. An `index` beyond
    /// the last weapon selects the last one.
    void ChangeAction(int32_t index, int32_t appendIndex) {
        index = std::min(index, static_cast<int32_t>(mWeapons.size()) - 1);
        if (index < 0 || index == mIndex) return;
        mIndex = index;
        for (const int32_t weapon : {index, appendIndex})
            if (static_cast<size_t>(weapon) < mWeapons.size())
                for (const auto& item : mWeapons[size_t(weapon)]->mClips) mAnim->overrideState(item->mName, item->mClip);
    }
    void AddWeapon(int32_t, SceneObject* weapon) {
        if (!weapon) return Log::e("weaponObj is null!!!!");
        weapon->transform().setParent(&*mWeaponHand, false);
        weapon->transform().setLocalPosition({});
        weapon->transform().setLocalRotation({});
    }
    /// Only logs: models have a single animation layer, whose weight is always 1.
    void SetLayerWeight(int32_t layerIndex, int32_t weight) {
        Log::d("设置武器层级...index=", layerIndex, " weight=", weight);
    }
};

ClassBinding<WeaponItem> weaponItem("Weapon.WeaponItem", {{"mName", &WeaponItem::mName}, {"mClip", &WeaponItem::mClip}});
ClassBinding<Weapon> weapon("Weapon", {{"mName", &Weapon::mName}, {"mClips", &Weapon::mClips}});
ClassBinding<WeaponController, Component> weaponController("WeaponController", {
    {"mWeapons", &WeaponController::mWeapons},
    {"mAnim", &WeaponController::mAnim},
    {"mWeaponHand", &WeaponController::mWeaponHand},
    {"mLumberToolHand", &WeaponController::mLumberToolHand},
    {"mMiningToolHand", &WeaponController::mMiningToolHand},
    {"mIndex", &WeaponController::mIndex},
    {"ChangeAction", &WeaponController::ChangeAction},
    {"AddWeapon", &WeaponController::AddWeapon},
    {"SetLayerWeight", &WeaponController::SetLayerWeight},
});
}  // namespace
