// What templates carry so that a thing looks right by itself. Nobody else names these classes.
#include "battle/effects/effect_item.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/effect.h"

namespace {
/// Faces the camera, with the lean that the template gave it.
struct Billboard : Component {
    Quat direction, mCameraQuaternion{0, 0, 0, 0};
    void onStart() override { direction = transform().localRotation(); }
    void update() override {
        const Camera* const camera = Camera::main();
        if (!camera) return;
        const Quat now = camera->transform().rotation(), &then = mCameraQuaternion;
        if (now.x * then.x + now.y * then.y + now.z * then.z + now.w * then.w > 0.999999f) return;
        mCameraQuaternion = now;
        transform().setRotation(now * direction);
    }
};

/// Keeps a trail off in the first frame of each use, or it would lead there from the place of the last one.
struct TrailController : Component {
    Ref<Ribbon> mRender;
    bool mCalac = false;
    int32_t mFrame = 0;
    float mOldTime = 0;  ///< of the trail, for scripts that make it shorter for a while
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

/// Hides its object after a while.
struct ObjectHideScript : Component {
    float mHideTime = 0, mTime = 0;
    void onEnable() override { mTime = mHideTime; }
    void update() override {
        if ((mTime -= loop().time().dt) <= 0) object().setActive(false);
    }
};

/// A line between two places, or one within another.
struct EffectLineRenderItem : EffectItem {
    Ref<Ribbon> mLineRenderer, mLineRenderer2;
    void SetTwoPoint(Vec3 from, Vec3 to) override {
        for (const Ref<Ribbon>& line : {mLineRenderer, mLineRenderer2})
            if (line) line->points = {line->transform().toLocal(from), line->transform().toLocal(to)};
    }
};

// ------------------------------------------------------------------ where something may be built

using TransformRef = Ref<Transform>;

/// A rectangle with a piece at each corner; it takes half sizes.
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
/// It looks one way where one may build, and another where not.
struct BuildEffectItem : EffectItem {
    Ref<BuildEffect> mAllow, mNotAllow;
    bool allow = true;
    void SetAllow(bool may) {
        allow = may;
        mAllow->object().setActive(may);
        mNotAllow->object().setActive(!may);
    }
    void SetScale(float x, float y, float z) { (allow ? mAllow : mNotAllow)->SetScale(x, y, z); }
};
/// Corners around so many cells, of which it stands in the middle of the first.
struct CornerEffectItem : PrefabNode {
    bool loop = false;
    float totalTime = 0, time = 0;
    TransformRef bottomLeft, topLeft, bottomRight, topRight;
    void SetPosition(int32_t width, int32_t height) {
        const auto x = static_cast<float>(width), z = static_cast<float>(height);
        const auto move = [](Transform& what, Vec3 way) { what.setPosition(what.position() + way); };
        move(transform(), {-0.5f, 0, -0.5f});
        move(*topLeft, {0, 0, z});
        move(*topRight, {x, 0, z});
        move(*bottomRight, {x, 0, 0});
    }
};

ClassBinding<Billboard, Component> billboard("Billboard", {FIELDS(Billboard, direction, mCameraQuaternion)});
ClassBinding<TrailController, Component> trailController("TrailController", {FIELDS(TrailController, mRender, mCalac, mFrame, mOldTime)});
ClassBinding<ObjectHideScript, Component> objectHideScript("ObjectHideScript", {FIELDS(ObjectHideScript, mHideTime, mTime)});
ClassBinding<EffectLineRenderItem, EffectItem> lines("EffectLineRenderItem", {FIELDS(EffectLineRenderItem, mLineRenderer, mLineRenderer2)});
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
