#include "battle/bullets/spinning_bullets.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

void SpinningBullet::begin(const BulletArgs&) {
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
Run SpinningBullet::onUpdate(float dt) {
    mAngle = std::fmod(mAngle + mAngleSpeed * dt, 360.0f);
    if (mRender) mRender->transform().setLocalRotation(Quat::euler({0, mAngle, 0}));
    return over(mApply);
}

void RingBullet::open(float radius, float maxRadius) {
    mRadius = mMinRadius = radius;
    mMaxRadius = maxRadius;
}
void RingBullet::arrange(BulletChildrenRender& ring, int32_t count, float gap) const {
    for (int32_t i = 0; i < count; ++i) ring.SetChildData(i, mRadius, 90 - static_cast<float>(i) * gap);
}
void RingBullet::SetRadius(float radius) {
    mRadius = radius;
    if (auto* ring = show<BulletChildrenRender>()) ring->SetRadius(mRadius);
}
void RingBullet::breathe(float dt, float speed, float pause) {
    if (mStayTime > 0) return void(mStayTime -= dt);
    SetRadius(std::clamp(mRadius + mWay * speed * dt, mMinRadius, std::max(mMinRadius, mMaxRadius)));
    if (mWay > 0 ? mRadius < mMaxRadius : mRadius > mMinRadius) return;
    mWay = -mWay;
    mStayTime = pause;
}

namespace {
DefineOfBattle<SpinningBullet, IBulletBase> spinning("SpinningBullet", {FIELDS(SpinningBullet, mAngle, mAngleSpeed, UpdatePos, SetApply)});
DefineOfBattle<RingBullet, SpinningBullet> ring("RingBullet", {FIELDS(RingBullet, mRadius, mMinRadius, mMaxRadius, mStayTime, SetRadius)});
}  // namespace
