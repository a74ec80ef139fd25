#include "battle/crowd/collide_and_slide.h"

#include "battle/core/game_consts.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

/// How far it is to a wall, 0 where none is near.
static float wallDistance(Vec3 from, Vec3 way, float reach) {
    Hit wall;
    return rayCast(from, way, reach, GameConsts::heroMoveMask, {&wall, 1}) > 0 ? wall.distance : 0;
}
/// The way along a wall that stands so far ahead. A second look from beside the first tells how it runs.
static Vec3 slideDirection(Vec3 from, Vec3 way, float ahead) {
    constexpr float Aside = 0.02f, Reach = 3;
    for (const float side : {Aside, -Aside}) {
        const Vec3 beside = Vec3{-way.z, 0, way.x} * side;
        const float there = wallDistance(from + beside, way, Reach);
        if (there <= 0) continue;
        const Vec3 along = normalise(beside + way * (there - ahead));
        return dot(along, way) < -0.01f ? along * -1 : along;  // straight on, either side is as good: he keeps to one
    }
    return {};
}
Vec3 collideAndSlide(Vec3 from, Vec3 way, float length) {
    constexpr float Room = 0.5f;
    const Vec3 chest = from + Vec3{0, Room, 0};
    if (const float ahead = wallDistance(chest, way, length + Room); ahead > 0) {
        way = slideDirection(chest, way, ahead);
        if (wallDistance(chest, way, length + Room) > 0) return from;
    }
    return from + way * length;
}

namespace {
/// A figure that a script leads.
struct CharacterMove : Component {
    Ref<Collider> mController;  ///< as long as it is on, walls count
    Vec3 mDirectPos;            ///< the last step

    Vec3 Move(float x, float z) {
        mDirectPos = {x, 0, z};
        Transform& at = transform();
        if (mController && mController->enabled())
            at.setPosition(collideAndSlide(at.position(), normalise(mDirectPos), length(mDirectPos)));
        else
            at.setLocalPosition(at.localPosition() + mDirectPos);
        return at.localPosition();
    }
    void SetPos(Vec3 pos) { transform().setLocalPosition(pos); }
    void SetControllerEnable(bool on) {
        if (mController) mController->setEnabled(on);
    }
    void StopMove() {}
    void onDisable() override { SetControllerEnable(false); }
};
ClassBinding<CharacterMove, Component> characterMove("CharacterMove", {
    {"mController", &CharacterMove::mController},
    {"mDirectPos", &CharacterMove::mDirectPos},
    {"Move", &CharacterMove::Move},
    {"SetPos", &CharacterMove::SetPos},
    {"SetControllerEnable", &CharacterMove::SetControllerEnable},
    {"StopMove", &CharacterMove::StopMove},
});
}  // namespace
