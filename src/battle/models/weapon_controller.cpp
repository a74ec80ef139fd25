// What a weapon changes about the figure that holds it: it lies in its hand, and the figure moves in another way.
#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"

namespace {
/// In the state `mName` the figure moves as in the state `mClip`.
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
    int32_t mIndex = -1;  ///< the weapon that it holds

    /// A number beyond the last weapon is the last one. What the other weapon brings wins; -1 for none.
    void ChangeAction(int32_t index, int32_t appendIndex) {
        index = std::min(index, static_cast<int32_t>(mWeapons.size()) - 1);
        if (index < 0 || index == mIndex) return;
        mIndex = index;
        for (const int32_t one : {index, appendIndex})
            if (static_cast<size_t>(one) < mWeapons.size())
                for (const auto& item : mWeapons[size_t(one)]->mClips) mAnim->overrideState(item->mName, item->mClip);
    }
    void AddWeapon(int32_t, SceneObject* weapon) {
        if (!weapon) return Log::e("weaponObj is null!!!!");
        weapon->transform().setParent(&*mWeaponHand, false);
        weapon->transform().setLocalPosition({});
        weapon->transform().setLocalRotation({});
    }
    /// All that a figure's motions do is one layer, which always counts whole.
    void SetLayerWeight(int32_t layerIndex, int32_t weight) {
        Log::d("设置武器层级...index=", layerIndex, " weight=", weight);
    }
};

ClassBinding<WeaponItem> weaponItem("WeaponItem", {{"mName", &WeaponItem::mName}, {"mClip", &WeaponItem::mClip}});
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
