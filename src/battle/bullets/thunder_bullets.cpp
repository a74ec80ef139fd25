// The thunder school's balls.
#include "battle/bullets/thunder_bullets.h"

#include "battle/strike.h"

void ThunderBall::SetExtraData(bool boom, int32_t extraattack, float time, float scale) {
    mBoom = boom;
    mBoomAttack = mBaseAttack + extraattack;
    mTime += time;
    mScaleMult = scale;
    if (mRender) mRender->transform().setLocalScale({scale, scale, scale});
}
Run ThunderBall::onUpdate(float dt) {
    mTime -= dt;
    if (move(dt) == Run::On && mTime > 0) return Run::On;
    if (IBulletBase* blast = mBoom ? fire(mCfg->triggerbullet, {.pos = pos}, mBoomAttack) : nullptr) blast->SetScale(mScaleMult);
    return Run::Over;
}

void Bullet_FeiHuoLeiLan::begin(const BulletArgs&) {
    mStartPos = pos;
    show();
    playAudio(0, pos);
}
void Bullet_FeiHuoLeiLan::SetPoints(std::span<const Vec3> points) {
    mPoints = points;
    head();
}
void Bullet_FeiHuoLeiLan::head() {
    if (mIndex >= mPoints.size()) return;
    const Vec3 way = mStartPos + mPoints[mIndex] - pos;
    mDirect = normalise({way.x, 0, way.z});
    mPerTime = std::hypot(way.x, way.z) / mCfg->speed;
}
Run Bullet_FeiHuoLeiLan::move(float dt) {
    fly(dt, mCfg->speed);
    if ((mPerTime -= dt) <= 0) ++mIndex, head();
    return runs(mIndex < mPoints.size());
}

void Bullet_FeiHuoLeiLan_Rotate::begin(const BulletArgs&) {
    mCenterPos = pos;
    mRadius = mCfg->radius;
    mAngle = angleOf(mDirect);
    pos = pos + mDirect * mRadius;
    show();
    playAudio(0, pos);
}
Run Bullet_FeiHuoLeiLan_Rotate::move(float dt) {
    const Vec3 from = pos;
    mAngle += mCfg->speed * dt * 0.5f / mRadius;
    pos = mCenterPos + directionAt(mAngle) * mRadius;
    pos.y = 0;
    mRadius += mCfg->speed2 * dt;
    fly(0, 0);
    turnTo(pos - from);
    return Run::On;
}

static Known<IBulletBase, Bullet_FeiHuoLeiLan> feiHuoLeiLan(EBulletType::FeiHooLeiLan);
static Known<IBulletBase, Bullet_FeiHuoLeiLan_Rotate> feiHuoLeiLanRotate(EBulletType::FeiHuoLeiLan_Rotate);
