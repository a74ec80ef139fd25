#include "battle/crowd/collide_and_slide.h"

#include "battle/core/game_consts.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

/// Returns the distance to the nearest wall, or 0 if there is none within `range`.
static float wallDistance(Vec3 from, Vec3 direction, float range) {
    Hit wall;
    return rayCast(from, direction, range, GameConsts::heroMoveMask, {&wall, 1}) > 0 ? wall.distance : 0;
}
/// Returns the direction along the wall that is `distance` metres ahead, or zero. A second ray beside the first one
/// shows how the wall is inclined.
static Vec3 slideDirection(Vec3 from, Vec3 direction, float distance) {
    constexpr float SideOffset = 0.02f, Range = 3;
    for (const float side : {SideOffset, -SideOffset}) {
        const Vec3 beside = Vec3{-direction.z, 0, direction.x} * side;
        const float besideDistance = wallDistance(from + beside, direction, Range);
        if (besideDistance <= 0) continue;
        const Vec3 along = normalise(beside + direction * (besideDistance - distance));
        // Along a wall that is hit head-on both directions are equal: the tolerance makes it always the same one.
        return dot(along, direction) < -0.01f ? along * -1 : along;
    }
    return {};
}
Vec3 collideAndSlide(Vec3 from, Vec3 direction, float length) {
    constexpr float Clearance = 0.5f, ChestHeight = 0.5f;
    const Vec3 chest = from + Vec3{0, ChestHeight, 0};
    if (const float distance = wallDistance(chest, direction, length + Clearance); distance > 0) {
        direction = slideDirection(chest, direction, distance);
        if (wallDistance(chest, direction, length + Clearance) > 0) return from;
    }
    return from + direction * length;
}

namespace {
/// Moves a character for scripts.
struct CharacterMove : Component {
    Ref<Collider> mController;  ///< walls stop the character while this collider is enabled
    Vec3 mDirectPos;            ///< the last movement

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
