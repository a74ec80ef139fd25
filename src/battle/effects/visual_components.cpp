// Components that only change how an object looks. Templates add them to their objects; the code does not use them.
#include "battle/core/countdown.h"
#include "battle/effects/effect_item.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/effect.h"

namespace {
/// Faces the camera, in addition to the rotation that the template sets.
struct Billboard : Component {
    Quat direction, mCameraQuaternion{0, 0, 0, 0};
    void onStart() override { direction = transform().localRotation(); }
    void update() override {
        const Camera* const camera = Camera::main();
        if (!camera) return;
        const Quat current = camera->transform().rotation(), &previous = mCameraQuaternion;
        if (current.x * previous.x + current.y * previous.y + current.z * previous.z + current.w * previous.w > 0.999999f) return;
        mCameraQuaternion = current;
        transform().setRotation(current * direction);
    }
};

/// Hides a trail in the first frame after its object was enabled. Otherwise the trail would start at the object's last position.
struct TrailController : Component {
    Ref<Ribbon> mRender;
    bool mCalac = false;
    int32_t mFrame = 0;
    float mOldTime = 0;  ///< the trail's duration in seconds, for scripts that shorten it temporarily
    void onStart() override {
        if (mRender) mOldTime = mRender->trail;
    }
    void onDisable() override {
        mFrame = 0;
        mCalac = true;
        if (mRender) mRender->setEnabled(false);
    }
    void update() override {
        if (!mCalac || ++mFrame <= 1) return;
        mCalac = false;
        if (mRender) mRender->setEnabled(true);
    }
};

/// Hides its object `mHideTime` seconds after it was enabled.
struct ObjectHideScript : Component {
    float mHideTime = 0, mTime = 0;
    void onEnable() override { mTime = mHideTime; }
    void update() override {
        if (countDown(mTime, loop().time().dt)) object().setActive(false);
    }
};

/// A line between two positions, or two lines, one inside the other.
struct EffectLineRenderItem : EffectItem {
    Ref<Ribbon> mLineRenderer, mLineRenderer2;
    void SetTwoPoint(Vec3 from, Vec3 to) override {
        for (const Ref<Ribbon>& line : {mLineRenderer, mLineRenderer2})
            if (line) line->points = {line->transform().toLocal(from), line->transform().toLocal(to)};
    }
};

// ------------------------------------------------------------------ markers for building

using TransformRef = Ref<Transform>;

/// A rectangle with a marker at each corner. `SetScale` takes half of its size.
struct BuildEffect : Component {
    TransformRef mEffect, bottomLeft, topLeft, bottomRight, topRight;
    void SetScale(float x, float y, float z) {
        mEffect->setLocalScale({2 * x, 1, 2 * z});
        bottomLeft->setLocalPosition({-x, y, -z});
        bottomRight->setLocalPosition({x, y, -z});
        topLeft->setLocalPosition({-x, y, z});
        topRight->setLocalPosition({x, y, z});
    }
};
/// Shows one rectangle where building is allowed, and another one where it is not.
struct BuildEffectItem : EffectItem {
    Ref<BuildEffect> mAllow, mNotAllow;
    bool allow = true;
    void SetAllow(bool isAllowed) {
        allow = isAllowed;
        mAllow->object().setActive(isAllowed);
        mNotAllow->object().setActive(!isAllowed);
    }
    void SetScale(float x, float y, float z) { (allow ? mAllow : mNotAllow)->SetScale(x, y, z); }
};
/// Markers at the corners of a rectangle of grid cells. The object stands at the center of the first cell.
struct CornerEffectItem : PrefabNode {
    bool loop = false;
    float totalTime = 0, time = 0;
    TransformRef bottomLeft, topLeft, bottomRight, topRight;
    void SetPosition(int32_t width, int32_t height) {
        const auto x = static_cast<float>(width), z = static_cast<float>(height);
        const auto move = [](Transform& part, Vec3 offset) { part.setPosition(part.position() + offset); };
        move(transform(), {-0.5f, 0, -0.5f});
        move(*topLeft, {0, 0, z});
        move(*topRight, {x, 0, z});
        move(*bottomRight, {x, 0, 0});
    }
};

ClassBinding<Billboard, Component> billboard("Billboard", {FIELDS(Billboard, direction, mCameraQuaternion)});
ClassBinding<TrailController, Component> trailController("TrailController", {
    FIELDS(TrailController, mRender, mCalac, mFrame, mOldTime)});
ClassBinding<ObjectHideScript, Component> objectHideScript("ObjectHideScript", {FIELDS(ObjectHideScript, mHideTime, mTime)});
ClassBinding<EffectLineRenderItem, EffectItem> lines("EffectLineRenderItem", {
    FIELDS(EffectLineRenderItem, mLineRenderer, mLineRenderer2)});
ClassBinding<BuildEffect, Component> buildEffect("BuildEffect", {
    FIELDS(BuildEffect, mEffect, bottomLeft, topLeft, bottomRight, topRight, SetScale)
});
ClassBinding<BuildEffectItem, EffectItem> buildEffectItem("BuildEffectItem", {
    FIELDS(BuildEffectItem, mAllow, mNotAllow, allow, SetAllow, SetScale)
});
ClassBinding<CornerEffectItem, PrefabNode> cornerEffectItem("CornerEffectItem", {
    FIELDS(CornerEffectItem, loop, totalTime, time, bottomLeft, topLeft, bottomRight, topRight, SetPosition)
});
}  // namespace
