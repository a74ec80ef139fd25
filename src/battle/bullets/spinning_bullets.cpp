#include "battle/bullets/spinning_bullets.h"

#include "battle/core/countdown.h"
#include "battle/core/type_binding.h"
#include "config/tables/bullets.h"

void SpinningBullet::onBegin(const BulletArgs&) {
    mHitBuffId = 0;
    mAngleSpeed = mCfg->anglespeed;
    playAudio(0, pos);
    if (BulletNode* model = show()) model->transform().setLocalRotation({});
}
void SpinningBullet::UpdatePos(Vec3 at) {
    if (mRender) mRender->transform().setLocalPosition(at);
}
void SpinningBullet::SetAnimSpeed(float speed) {
    if (mRender) mRender->SetAnimSpeed(speed);
}
void SpinningBullet::ApplyBullet(LogicUnit& target) {
    if (!mApply) hit(target, {Damage, HitBuff, FollowUp, HitEffect});
}
UpdateResult SpinningBullet::onUpdate(float dt) {
    mAngle = std::fmod(mAngle + mAngleSpeed * dt, 360.0f);
    if (mRender) mRender->transform().setLocalRotation(Quat::fromEuler({0, mAngle, 0}));
    return finishIf(mApply);
}

void RingBullet::setRadiusRange(float radius, float maxRadius) {
    mRadius = mMinRadius = radius;
    mMaxRadius = maxRadius;
}
void RingBullet::arrange(BulletChildrenRender& ring, int32_t count, float angleStep) const {
    for (int32_t i = 0; i < count; ++i) ring.SetChildData(i, mRadius, 90 - static_cast<float>(i) * angleStep);
}
void RingBullet::SetRadius(float radius) {
    mRadius = radius;
    if (auto* ring = show<BulletChildrenRender>()) ring->SetRadius(mRadius);
}
void RingBullet::pulsateRadius(float dt, float speed, float pause) {
    if (mStayTime > 0) return void(countDown(mStayTime, dt));
    SetRadius(std::clamp(mRadius + mGrowthSign * speed * dt, mMinRadius, std::max(mMinRadius, mMaxRadius)));
    if (mGrowthSign > 0 ? mRadius < mMaxRadius : mRadius > mMinRadius) return;
    mGrowthSign = -mGrowthSign;
    mStayTime = pause;
}

namespace {
BattleClassBinding<SpinningBullet, IBulletBase> spinning("SpinningBullet", {
    FIELDS(SpinningBullet, mAngle, mAngleSpeed, UpdatePos, SetApply)});
BattleClassBinding<RingBullet, SpinningBullet> ring("RingBullet", {
    FIELDS(RingBullet, mRadius, mMinRadius, mMaxRadius, mStayTime, SetRadius)});
}  // namespace
