// Doors, plants, fences and levers of a scene, which scripts control. Most of them only pass the calls on to their animator, and
// ignore those that they do not support.
#include "battle/core/game_consts.h"
#include "battle/map/map_item.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/coroutine.h"
#include "platform/enum.h"
#include "platform/scene/animator.h"
#include "platform/scene/collision.h"

namespace {
/// The types of parameters that an animator accepts.
enum AnimatorParameters : uint8_t { Bools = 1, Ints = 2, Floats = 4, Triggers = 8 };

template <uint8_t Accepted>
class AnimatedItem : public MapItem {
   public:
    Ref<Animator> mAnimator;
    void SetAnimBool(int32_t name, bool value) override { setParameter(Bools, name, value); }
    void SetAnimInt(int32_t name, int32_t value) override { setParameter(Ints, name, static_cast<float>(value)); }
    void SetAnimFloat(int32_t name, float value) override { setParameter(Floats, name, value); }
    void SetAnimTrigger(int32_t name) override { setParameter(Triggers, name, 1); }

   protected:
    /// Shows a felled plant whole again, by returning to the start of its animation.
    void reset() {
        if (!mAnimator) return;
        mAnimator->play("ain_tree_down");
        mAnimator->advance(0);
    }

   private:
    void setParameter(AnimatorParameters type, int32_t name, float value) {
        if ((Accepted & type) && mAnimator) mAnimator->set(name, value);
    }
};

struct ControlledItem : AnimatedItem<Bools> {};
struct ControllerItem : AnimatedItem<Bools | Ints | Triggers> {};
struct DoorItem : AnimatedItem<Bools | Ints | Floats | Triggers> {
    Ref<BoxCollider> mCollider;
};
struct MapAnimatorItem : AnimatedItem<Bools | Ints | Floats | Triggers> {
    /// Turning the animator off lets it play for another 0.3 s.
    void SetOn(bool on) {
        if (!mAnimator) return;
        stopCoroutines(*this);
        mAnimator->setEnabled(true);
        mAnimator->set(parameterId("on"), 1);
        if (!on) startCoroutine(*this, turnOff());
    }
    Coroutine turnOff() {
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

/// Shapes of fences, for scripts: the values of `FenceItem::UpdateRenderType`. Despite their names, `LeftRight` shows only the
/// right side and `UpDown` only the upper one; scripts may rely on the numbers.
#define EWallType_MEMBERS(X) X(None, 0) X(LeftDown, 3) X(LeftRight, 4) X(RightDown, 6) X(DownCross, 7) X(UpDown, 8) X(LeftUp, 9) \
    X(LeftCross, 11) X(RightUp, 12) X(UpCross, 13) X(RightCross, 14) X(Cross, 15)
ENUM(EWallType);
BIND_ENUM(EWallType);

/// Shows the sides whose bits are set: left 1, down 2, right 4, up 8.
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
        stopCoroutines(*this);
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

// ------------------------------------------------------------------ data of a scene for scripts
struct LinkItem : Component {
    int32_t mLinkMapId = 0, mLinIndex = 0;
};
struct MapTrigger : Component {
    int32_t plotId = 0, w = 0, h = 0;
};
struct RewardItem : Component {
    int32_t mRewardId = 0;
};

// Levers (`MapController`) and the doors that they open (`MapControlled`).
struct MapController;
struct MapControllerData : Object {
    int32_t mState = 0;
    Ref<MapController> mController;
};
struct MapControlled : Component {
    std::vector<std::shared_ptr<MapControllerData>> mControllerLst;
};
struct MapController : Component {
    int32_t mDefaultState = 0, mMaxState = 0, mResetTime = 5;
    bool mLoop = false;
    std::vector<Ref<MapControlled>> mControlledLst;
};
struct MapObstruct : Component {
    int32_t mType = 0, mId = 0;
};
struct DoorController : Component {};

/// Scripts pass an `EAnimParametor` or the id of a parameter.
int32_t parameterIdOf(int32_t name) {
    const auto found = LogicConsts::AnimParametor.find(static_cast<EAnimParametor>(name));
    return found == LogicConsts::AnimParametor.end() ? name : found->second;
}

ClassBinding<MapItem, PrefabNode> mapItem("MapItem", {
    {"EnableAnimator", &MapItem::EnableAnimator},
    {"SetAnimBool", method([](MapItem& self, int32_t name, bool value) { self.SetAnimBool(parameterIdOf(name), value); })},
    {"SetAnimInt", method([](MapItem& self, int32_t name, int32_t value) { self.SetAnimInt(parameterIdOf(name), value); })},
    {"SetAnimFloat", method([](MapItem& self, int32_t name, float value) { self.SetAnimFloat(parameterIdOf(name), value); })},
    {"SetAnimTrigger", method([](MapItem& self, int32_t name) { self.SetAnimTrigger(parameterIdOf(name)); })},
    {"UpdateRenderType", &MapItem::UpdateRenderType},
    {"GetHangPoint", &MapItem::GetHangPoint},
});
ClassBinding<ControlledItem, MapItem> controlledItem("ControlledItem", {{"mAnimator", &ControlledItem::mAnimator}});
ClassBinding<ControllerItem, MapItem> controllerItem("ControllerItem", {{"mAnimator", &ControllerItem::mAnimator}});
ClassBinding<DoorItem, MapItem> doorItem("DoorItem", {{"mAnimator", &DoorItem::mAnimator}, {"mCollider", &DoorItem::mCollider}});
ClassBinding<MapAnimatorItem, MapItem> mapAnimatorItem("MapAnimatorItem", {
    {"mAnimator", &MapAnimatorItem::mAnimator},
    {"SetOn", &MapAnimatorItem::SetOn},
});
ClassBinding<PlantItem, MapItem> plantItem("PlantItem", {
    {"mAnimator", &PlantItem::mAnimator},
    {"ResetAnimator", &PlantItem::ResetAnimator},
});
ClassBinding<GridItem, MapItem> gridItem("GridItem", {
    {"mAnimator", &GridItem::mAnimator},
    {"ResetAnimator", &GridItem::ResetAnimator},
});
ClassBinding<FenceItem, MapItem> fenceItem("FenceItem", {
    {"mDown", &FenceItem::mDown},
    {"mUp", &FenceItem::mUp},
    {"mRight", &FenceItem::mRight},
    {"mLeft", &FenceItem::mLeft},
});
ClassBinding<HangPointItem, MapItem> hangPointItem("HangPointItem", {{"mHangPoint", &HangPointItem::mHangPoint}});
ClassBinding<MapTripwireItem, MapItem> tripwireItem("MapTripwireItem", {});
ClassBinding<FarmItem, PrefabNode> farmItem("FarmItem", {
    {"mMature", &FarmItem::mMature},
    {"mYoung", &FarmItem::mYoung},
    {"ShowRender", &FarmItem::ShowRender},
});
ClassBinding<WeaponItem, PrefabNode> weaponItem("WeaponItem", {{"mLight", &WeaponItem::mLight}});
ClassBinding<LinkItem, Component> linkItem("LinkItem", {FIELDS(LinkItem, mLinkMapId, mLinIndex)});
ClassBinding<MapTrigger, Component> mapTrigger("MapTrigger", {FIELDS(MapTrigger, plotId, w, h)});
ClassBinding<RewardItem, Component> rewardItem("RewardItem", {{"mRewardId", &RewardItem::mRewardId}});
ClassBinding<MapControllerData> controllerData("MapComponent.MapControllerData", {
    {"mState", &MapControllerData::mState},
    {"mController", &MapControllerData::mController},
});
ClassBinding<MapControlled, Component> controlled("MapComponent.MapControlled", {FIELDS(MapControlled, mControllerLst)});
ClassBinding<MapController, Component> controller("MapComponent.MapController", {
    {"mDefaultState", &MapController::mDefaultState},
    {"mMaxState", &MapController::mMaxState},
    {"mLoop", &MapController::mLoop},
    {"mResetTime", &MapController::mResetTime},
    {"mControlledLst", &MapController::mControlledLst},
});
ClassBinding<MapObstruct, Component> obstruct("MapComponent.MapObstruct", {FIELDS(MapObstruct, mType, mId)});
ClassBinding<DoorController, Component> door("MapComponent.DoorController", {});
}  // namespace
