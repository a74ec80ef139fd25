// Bullets of the thunder school.
#include "battle/bullets/thunder_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"
#include "platform/scene/effect.h"

void ThunderBall::SetExtraData(bool boom, int32_t extraattack, float time, float scale) {
    mBoom = boom;
    mBoomAttack = addSaturated(mBaseAttack, extraattack);
    mTime += time;
    mScaleMult = scale;
    if (mRender) mRender->transform().setLocalScale({scale, scale, scale});
}
UpdateResult ThunderBall::onUpdate(float dt) {
    const bool isOver = countDown(mTime, dt);
    if (move(dt) == UpdateResult::Continue && !isOver) return UpdateResult::Continue;
    if (IBulletBase* blast = mBoom ? fire(mCfg->triggerbullet, {.pos = pos}, mBoomAttack) : nullptr) blast->SetScale(mScaleMult);
    return UpdateResult::Finished;
}

void Bullet_FeiHuoLeiLan::onBegin(const BulletArgs&) {
    mStartPos = pos;
    show();
    playAudio(0, pos);
}
void Bullet_FeiHuoLeiLan::SetPoints(std::span<const Vec3> points) {
    mPoints.assign(points.begin(), points.end());
    mIndex = 0;
    headForNextPoint();
}
void Bullet_FeiHuoLeiLan::headForNextPoint() {
    if (hasArrived()) return;
    const Vec3 offset = mStartPos + mPoints[size_t(mIndex)] - pos;
    mDirect = normalise({offset.x, 0, offset.z});
    mPerTime = std::hypot(offset.x, offset.z) / mCfg->speed;
}
UpdateResult Bullet_FeiHuoLeiLan::move(float dt) {
    fly(dt, mCfg->speed);
    if (countDown(mPerTime, dt)) ++mIndex, headForNextPoint();
    return finishIf(hasArrived());
}

void Bullet_FeiHuoLeiLan_Rotate::onBegin(const BulletArgs&) {
    mCenterPos = pos;
    mStartRadius = mCfg->radius;
    mAngle = angleOf(mDirect);
    pos = pos + mDirect * mStartRadius;
    show();
    playAudio(0, pos);
}
UpdateResult Bullet_FeiHuoLeiLan_Rotate::move(float dt) {
    const Vec3 from = pos;
    if (mStartRadius > 0) mAngle += mCfg->speed * dt * 0.5f / mStartRadius;
    pos = mCenterPos + directionFromAngle(mAngle) * mStartRadius;
    pos.y = 0;
    mStartRadius += mCfg->speed2 * dt;
    updateModelPos();
    turnTo(pos - from);
    return UpdateResult::Continue;
}

// ------------------------------------------------------------------ the ring

void AnimSpeedBullet::SetAnimSpeed(float speed) {
    if (!mRender || mClock || speed <= 0) return;
    mRender->SetAnimSpeed(speed);
    mClock = mRender->object().getInChildren<Effect>();
    if (mClock) mClock->duration = (mClockTime = mClock->duration) / speed;
}
void AnimSpeedBullet::onEnd() {
    if (mClock) mClock->duration = mClockTime;
}

void Bullet_DangMoLeiHuan::onBegin(const BulletArgs&) {
    mInterval = mCfg->interval;
    show();
    playAudio(0, pos);
}
void Bullet_DangMoLeiHuan::SetAnimSpeedAndScale(float animSpeed, float scale, bool bindMajor) {
    mBindMajor = bindMajor;
    if (animSpeed > 0) mTime = mCfg->time / animSpeed;
    SetAnimSpeed(animSpeed);
    if (mRender) mRender->transform().setLocalScale({scale, scale, scale});
}
UpdateResult Bullet_DangMoLeiHuan::onUpdate(float dt) {
    auto* const ring = dynamic_cast<BulletRender*>(mRender.get());
    if (mInterval > 0 && countDown(mInterval, dt) && ring) ring->ClearColliders();
    if (mBindMajor) pos = MapMgr::GetInstance().mCenterPos;
    updateModelPos();
    return finishIf(countDown(mTime, dt));
}

// ------------------------------------------------------------------ thrown at a position

void Bullet_ZhuXingLeiFa::onBegin(const BulletArgs& args) {
    launch(args);
    mTime += mArc.mTime;
    mInterval = mCfg->interval;
    mRadius = mCfg->radius;
}
void Bullet_ZhuXingLeiFa::SetExtraData(int32_t times, float scale) {
    mBoomTimes = times;
    mScale = scale;
    mRadius = mCfg->radius * scale;
    if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
}
UpdateResult Bullet_ZhuXingLeiFa::onUpdate(float dt) {
    if (countDown(mTime, dt)) {
        if (intervalElapsed(mBoomInterval, dt, mCfg->delay)) explode();
        return continueIf(mBoomTimes > 0);
    }
    if (mArc.mTime > 0) {
        if (!mArc.fly(pos, mEffect.get(), dt)) return UpdateResult::Continue;
        if (mEffect) mEffect->SetTrigger("end");
        playAudio(0, pos);
        if (mTime > mInterval) playAudio(2, pos);
    } else if (intervalElapsed(mInterval, dt, mCfg->interval)) {
        forEachInCircle(mTargetPos, mRadius, targetMask(mCampType), 100,
                        [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect}); });
    }
    return UpdateResult::Continue;
}
void Bullet_ZhuXingLeiFa::explode() {
    --mBoomTimes;
    playAudio(1, pos);
    if (IBulletBase* blast = fire(mCfg->triggerbullet, {.pos = mTargetPos})) blast->SetScale(mScale);
    if (mBoomTimes < 1) fire(mLeiChiBulletId, {.pos = mTargetPos});
}

namespace {
/// A cloud that drifts on and hits the units below it.
struct Bullet_YunJiLeiLan : IBulletBase {
    OwningPooledRef<EffectItem> mEffect{*this};
    float mInterval = 0, mRadius = 0, mScale = 1;

    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void SetScale(float scale) override {
        mScale = scale;
        mRadius = mCfg->radius * scale;
        if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
    }
    void onBegin(const BulletArgs&) override {
        mInterval = mCfg->interval;
        mRadius = mCfg->radius;
        mEffect = spawnEffect(mCfg->modelId, pos, mDirect);  // in this row, `modelId` is the id of an effect
    }
    UpdateResult onUpdate(float dt) override {
        fly(dt, mCfg->speed);
        if (mEffect) mEffect->transform().setLocalPosition(pos);
        if (intervalElapsed(mInterval, dt, mCfg->interval)) hitArea();
        return finishIf(countDown(mTime, dt));
    }
    void hitArea() {
        EffectItem* const bolt = spawnEffect(mCfg->effectId, pos + Up * 0.5f);
        if (bolt) bolt->transform().setLocalScale({mScale, mScale, mScale});
        if (hitCircle(mRadius, 100, {Damage, HitEffect}) > 0) playAudio(0, pos);
    }
};

/// A pillar that stands, or moves in its direction or toward the target position.
struct Bullet_TianShanLeiLan : AnimSpeedBullet {
    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void onBegin(const BulletArgs& args) override {
        if (args.targetPos) mDirect = directionTo(pos, *args.targetPos);
        show();
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override {
        fly(dt, mCfg->speed);
        return finishIf(countDown(mTime, dt));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};

/// Moves to the hero and hits all units around it on the way. Without speed it stands still and keeps hitting.
struct Bullet_ShenXiaoLeiFa_MoveMajor : IBulletBase {
    OwningPooledRef<EffectItem> mEffect{*this};
    float mInterval = 0;

    void onBegin(const BulletArgs&) override {
        mEffect = spawnEffect(mCfg->effectId, pos);
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override {
        if (mCfg->speed > 0) run(dt);
        if (intervalElapsed(mInterval, dt, mCfg->interval)) hitCircle(mCfg->radius, 10, {Damage, HitEffect});
        return finishIf(mApply);
    }
    void run(float dt) {
        const Vec3 hero = MapMgr::GetInstance().mCenterPos;
        mApply = length(hero - pos) <= std::max(mCfg->h, mCfg->speed * dt);
        mDirect = directionTo(pos, hero);
        fly(dt, mCfg->speed);
        if (mEffect) mEffect->transform().setLocalPosition(pos);
    }
};

BattleClassBinding<ThunderBall, IBulletBase> ball("ThunderBall", {
    FIELDS(ThunderBall, mBoom, mBoomAttack, mScaleMult, SetExtraData)});
TypeBinding<Bullet_FeiHuoLeiLan, ThunderBall> feiHuoLeiLan(EBulletType::FeiHooLeiLan, "Bullet_FeiHuoLeiLan", {
    FIELDS(Bullet_FeiHuoLeiLan, mStartPos, mIndex, mPerTime), readOnlyList<&Bullet_FeiHuoLeiLan::mPoints>("mPoints"),
    {"SetPoints", method([](Bullet_FeiHuoLeiLan& self, const std::vector<Vec3>& points) { self.SetPoints(points); })}});
TypeBinding<Bullet_FeiHuoLeiLan_Rotate, ThunderBall> feiHuoLeiLanRotate(
    EBulletType::FeiHuoLeiLan_Rotate, "Bullet_FeiHuoLeiLan_Rotate", {
    FIELDS(Bullet_FeiHuoLeiLan_Rotate, mCenterPos, mStartRadius, mAngle)});
TypeBinding<Bullet_DangMoLeiHuan> dangMoLeiHuan(EBulletType::DangMoLeiHuan, "Bullet_DangMoLeiHuan", {
    FIELDS(Bullet_DangMoLeiHuan, mInterval, mBindMajor, SetAnimSpeedAndScale)});
TypeBinding<Bullet_ZhuXingLeiFa, ThrownBullet> zhuXingLeiFa(EBulletType::ZhuXingLeiFa, "Bullet_ZhuXingLeiFa", {
    FIELDS(Bullet_ZhuXingLeiFa, mInterval, mRadius, mScale, mBoomInterval, mBoomTimes, mLeiChiBulletId, SetExtraData),
    {"SetLeiChi", method([](Bullet_ZhuXingLeiFa& self, bool has, int32_t bulletId) {
         self.mLeiChiBulletId = has ? bulletId : 0;
     })}});
TypeBinding<Bullet_YunJiLeiLan> yunJiLeiLan(EBulletType::YunJiLeiLan, "Bullet_YunJiLeiLan", {
    FIELDS(Bullet_YunJiLeiLan, mInterval, mRadius, mScale),
    {"mRender", &Bullet_YunJiLeiLan::mEffect},
    {"SetRadiusMult", &Bullet_YunJiLeiLan::SetScale}});
TypeBinding<Bullet_TianShanLeiLan> tianShanLeiLan(EBulletType::TianShanLeiLan, "Bullet_TianShanLeiLan");
TypeBinding<Bullet_ShenXiaoLeiFa_MoveMajor> shenXiaoLeiFa(
    EBulletType::ShenXiaoLeiFa_MoveMajor, "Bullet_ShenXiaoLeiFa_MoveMajor", {
    FIELDS(Bullet_ShenXiaoLeiFa_MoveMajor, mEffect, mInterval)});
}  // namespace
