// Things of a scene that scripts move: doors, plants, fences, levers. Most of them only pass on to their animator what they
// are told, and each takes no notice of what is not for it.
#include "battle/game_consts.h"
#include "battle/map/map_item.h"
#include "foundation/utils.h"
#include "platform/class_table.h"
#include "platform/routine.h"
#include "platform/scene/animator.h"
#include "platform/scene/collider.h"

namespace {
/// What an animator may be told.
enum Says : uint8_t { Bools = 1, Ints = 2, Floats = 4, Triggers = 8 };

template <uint8_t Heard>
class AnimatedItem : public MapItem {
   public:
    Ref<Animator> mAnimator;
    void SetAnimBool(int32_t name, bool value) override { tell(Bools, name, value); }
    void SetAnimInt(int32_t name, int32_t value) override { tell(Ints, name, static_cast<float>(value)); }
    void SetAnimFloat(int32_t name, float value) override { tell(Floats, name, value); }
    void SetAnimTrigger(int32_t name) override { tell(Triggers, name, 1); }

   protected:
    /// Shows the whole tree again at once.
    void reset() {
        if (!mAnimator) return;
        mAnimator->play("ain_tree_down");
        mAnimator->advance(0);
    }

   private:
    void tell(Says what, int32_t name, float value) {
        if ((Heard & what) && mAnimator) mAnimator->set(name, value);
    }
};

struct ControlledItem : AnimatedItem<Bools> {};
struct ControllerItem : AnimatedItem<Bools | Ints | Triggers> {};
struct DoorItem : AnimatedItem<Bools | Ints | Floats | Triggers> {
    Ref<BoxCollider> mCollider;
};
struct MapAnimatorItem : AnimatedItem<Bools | Ints | Floats | Triggers> {
    /// Switched off, it still plays for a moment.
    void SetOn(bool on) {
        if (!mAnimator) return;
        stopRoutines(*this);
        mAnimator->setEnabled(true);
        mAnimator->set(parameterId("on"), 1);
        if (!on) startRoutine(*this, turnOff());
    }
    Routine turnOff() {
        co_yield Seconds(0.3f);
        if (mAnimator) mAnimator->setEnabled(false);
    }
};
struct PlantItem : AnimatedItem<Bools | Triggers> {
    void EnableAnimator() override {
        if (mAnimator) mAnimator->setEnabled(true);
    }
    void ResetAnimator() { reset(); }
    void Release() override {
        if (mAnimator) mAnimator->setEnabled(false);
        MapItem::Release();
    }
};
struct GridItem : AnimatedItem<Bools | Triggers> {
    void ResetAnimator() {
        reset();
        if (mAnimator) mAnimator->setEnabled(false);
    }
};

/// Its sides are the bits of a number.
struct FenceItem : MapItem {
    Ref<SceneObject> mDown, mUp, mRight, mLeft;
    void UpdateRenderType(int32_t value) override {
        int32_t bit = 1;
        for (const Ref<SceneObject>& side : {mLeft, mDown, mRight, mUp}) {
            Utils::SetActiveSafe(side.get(), (value & bit) != 0);
            bit *= 2;
        }
    }
};
struct HangPointItem : MapItem {
    Ref<Transform> mHangPoint;
    Transform* GetHangPoint() const override { return mHangPoint.get(); }
};
struct MapTripwireItem : MapItem {
    void Release() override {
        stopRoutines(*this);
        MapItem::Release();
    }
};
struct FarmItem : PrefabNode {
    Ref<SceneObject> mMature, mYoung;
    void ShowRender(bool isMature) {
        Utils::SetActiveSafe(mMature.get(), isMature);
        Utils::SetActiveSafe(mYoung.get(), !isMature);
    }
};
struct WeaponItem : PrefabNode {
    Ref<SceneObject> mLight;
};

// What scenes say to scripts.
struct LinkItem : Component {
    int32_t mLinkMapId = 0, mLinIndex = 0;
};
struct MapTrigger : Component {
    int32_t plotId = 0, w = 0, h = 0;
};
struct RewardItem : Component {
    int32_t mRewardId = 0;
};

/// Scripts name a parameter by its place in the list of all, or by the number of its name.
int32_t hashOf(int32_t name) {
    const auto known = LogicConsts::AnimParametor.find(static_cast<EAnimParametor>(name));
    return known == LogicConsts::AnimParametor.end() ? name : known->second;
}

Define<MapItem, PrefabNode> mapItem("MapItem", {
    {"EnableAnimator", &MapItem::EnableAnimator},
    {"SetAnimBool", method([](MapItem& self, int32_t name, bool value) { self.SetAnimBool(hashOf(name), value); })},
    {"SetAnimInt", method([](MapItem& self, int32_t name, int32_t value) { self.SetAnimInt(hashOf(name), value); })},
    {"SetAnimFloat", method([](MapItem& self, int32_t name, float value) { self.SetAnimFloat(hashOf(name), value); })},
    {"SetAnimTrigger", method([](MapItem& self, int32_t name) { self.SetAnimTrigger(hashOf(name)); })},
    {"UpdateRenderType", &MapItem::UpdateRenderType},
    {"GetHangPoint", &MapItem::GetHangPoint},
});
Define<ControlledItem, MapItem> controlledItem("ControlledItem", {{"mAnimator", &ControlledItem::mAnimator}});
Define<ControllerItem, MapItem> controllerItem("ControllerItem", {{"mAnimator", &ControllerItem::mAnimator}});
Define<DoorItem, MapItem> doorItem("DoorItem", {{"mAnimator", &DoorItem::mAnimator}, {"mCollider", &DoorItem::mCollider}});
Define<MapAnimatorItem, MapItem> mapAnimatorItem("MapAnimatorItem", {
    {"mAnimator", &MapAnimatorItem::mAnimator},
    {"SetOn", &MapAnimatorItem::SetOn},
});
Define<PlantItem, MapItem> plantItem("PlantItem", {
    {"mAnimator", &PlantItem::mAnimator},
    {"ResetAnimator", &PlantItem::ResetAnimator},
});
Define<GridItem, MapItem> gridItem("GridItem", {
    {"mAnimator", &GridItem::mAnimator},
    {"ResetAnimator", &GridItem::ResetAnimator},
});
Define<FenceItem, MapItem> fenceItem("FenceItem", {
    {"mDown", &FenceItem::mDown},
    {"mUp", &FenceItem::mUp},
    {"mRight", &FenceItem::mRight},
    {"mLeft", &FenceItem::mLeft},
});
Define<HangPointItem, MapItem> hangPointItem("HangPointItem", {{"mHangPoint", &HangPointItem::mHangPoint}});
Define<MapTripwireItem, MapItem> tripwireItem("MapTripwireItem", {});
Define<FarmItem, PrefabNode> farmItem("FarmItem", {
    {"mMature", &FarmItem::mMature},
    {"mYoung", &FarmItem::mYoung},
    {"ShowRender", &FarmItem::ShowRender},
});
Define<WeaponItem, PrefabNode> weaponItem("WeaponItem", {{"mLight", &WeaponItem::mLight}});
Define<LinkItem, Component> linkItem("LinkItem", {{"mLinkMapId", &LinkItem::mLinkMapId}, {"mLinIndex", &LinkItem::mLinIndex}});
Define<MapTrigger, Component> mapTrigger("MapTrigger", {{"plotId", &MapTrigger::plotId}, {"w", &MapTrigger::w}, {"h", &MapTrigger::h}});
Define<RewardItem, Component> rewardItem("RewardItem", {{"mRewardId", &RewardItem::mRewardId}});
}  // namespace
