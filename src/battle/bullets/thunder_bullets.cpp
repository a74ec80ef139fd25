// What the thunder school sends about.
#include "battle/bullets/thunder_bullets.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"
#include "platform/scene/effect.h"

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
    mPoints.assign(points.begin(), points.end());
    mIndex = 0;
    head();
}
void Bullet_FeiHuoLeiLan::head() {
    if (isThere()) return;
    const Vec3 way = mStartPos + mPoints[size_t(mIndex)] - pos;
    mDirect = normalise({way.x, 0, way.z});
    mPerTime = std::hypot(way.x, way.z) / mCfg->speed;
}
Run Bullet_FeiHuoLeiLan::move(float dt) {
    fly(dt, mCfg->speed);
    if ((mPerTime -= dt) <= 0) ++mIndex, head();
    return over(isThere());
}

void Bullet_FeiHuoLeiLan_Rotate::begin(const BulletArgs&) {
    mCenterPos = pos;
    mStartRadius = mCfg->radius;
    mAngle = angleOf(mDirect);
    pos = pos + mDirect * mStartRadius;
    show();
    playAudio(0, pos);
}
Run Bullet_FeiHuoLeiLan_Rotate::move(float dt) {
    const Vec3 from = pos;
    if (mStartRadius > 0) mAngle += mCfg->speed * dt * 0.5f / mStartRadius;
    pos = mCenterPos + directionAt(mAngle) * mStartRadius;
    pos.y = 0;
    mStartRadius += mCfg->speed2 * dt;
    place();
    turnTo(pos - from);
    return Run::On;
}

// ------------------------------------------------------------------ a ring

void QuickBullet::SetAnimSpeed(float speed) {
    if (!mRender || mClock || speed <= 0) return;
    mRender->SetAnimSpeed(speed);
    mClock = mRender->object().getInChildren<Effect>();  // moves what has no animator
    if (mClock) mClock->time = (mClockTime = mClock->time) / speed;
}
void QuickBullet::end() {
    if (mClock) mClock->time = mClockTime;
}

void Bullet_DangMoLeiHuan::begin(const BulletArgs&) {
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
Run Bullet_DangMoLeiHuan::onUpdate(float dt) {
    auto* const ring = dynamic_cast<BulletRender*>(mRender.get());
    if (mInterval > 0 && (mInterval -= dt) <= 0 && ring) ring->ClearColliders();
    if (mBindMajor) pos = MapMgr::GetInstance().mCenterPos;
    place();
    return runs((mTime -= dt) > 0);
}

// ------------------------------------------------------------------ thrown at a place

void Bullet_ZhuXingLeiFa::begin(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    mLob.aim(pos, mTargetPos, mCfg->speed);
    mTime += mLob.mTime;
    mInterval = mCfg->interval;
    mEffect = showOnMap(mCfg->effectId, pos, toward(pos, mTargetPos));
}
void Bullet_ZhuXingLeiFa::SetExtraData(int32_t times, float scale) {
    mBoomTimes = times;
    mScale = scale;
    if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
}
Run Bullet_ZhuXingLeiFa::onUpdate(float dt) {
    if ((mTime -= dt) < 0) {
        if (due(mBoomInterval, dt, mCfg->delay)) explode();
        return runs(mBoomTimes > 0);
    }
    if (mLob.mTime > 0) {
        if (!mLob.fly(pos, mEffect.get(), dt)) return Run::On;
        if (mEffect) mEffect->SetTrigger("end");
        playAudio(0, pos);
        if (mTime > mInterval) playAudio(2, pos);
    } else if (due(mInterval, dt, mCfg->interval)) {
        inRound(mTargetPos, mCfg->radius * mScale, maskOf(mCampType), 100, [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect}); });
    }
    return Run::On;
}
void Bullet_ZhuXingLeiFa::explode() {
    --mBoomTimes;
    playAudio(1, pos);
    if (IBulletBase* blast = fire(mCfg->triggerbullet, {.pos = mTargetPos})) blast->SetScale(mScale);
    if (mBoomTimes < 1) fire(mLeiChiBulletId, {.pos = mTargetPos});
}

namespace {
/// A cloud drifts on and strikes whoever is below it.
struct Bullet_YunJiLeiLan : IBulletBase {
    Held<EffectItem> mEffect{*this};
    float mInterval = 0, mScale = 1;

    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void SetScale(float scale) override {
        mScale = scale;
        if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
    }
    void begin(const BulletArgs&) override {
        mInterval = mCfg->interval;
        mEffect = showOnMap(mCfg->modelId, pos, mDirect);
    }
    Run onUpdate(float dt) override {
        fly(dt, mCfg->speed);
        if (mEffect) mEffect->transform().setLocalPosition(pos);
        if (due(mInterval, dt, mCfg->interval)) strike();
        return runs((mTime -= dt) > 0);
    }
    void strike() {
        if (EffectItem* bolt = showOnMap(mCfg->effectId, pos + Up * 0.5f)) bolt->transform().setLocalScale({mScale, mScale, mScale});
        if (strikeRound(mCfg->radius * mScale, 100, {Damage, HitEffect}) > 0) playAudio(0, pos);
    }
};

/// A pillar stands there, or slides on, to a place if it was given one.
struct Bullet_TianShanLeiLan : QuickBullet {
    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void begin(const BulletArgs& args) override {
        if (args.targetPos) mDirect = toward(pos, *args.targetPos);
        show();
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        fly(dt, mCfg->speed);
        return runs((mTime -= dt) > 0);
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};

/// Runs to the hero and strikes around itself on its way. Without speed it stands there and goes on striking.
struct Bullet_ShenXiaoLeiFa_MoveMajor : IBulletBase {
    Held<EffectItem> mEffect{*this};
    float mInterval = 0;

    void begin(const BulletArgs&) override {
        mEffect = showOnMap(mCfg->effectId, pos);
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if (mCfg->speed > 0) run(dt);
        if (due(mInterval, dt, mCfg->interval)) strikeRound(mCfg->radius, 10, {Damage, HitEffect});
        return over(mApply);
    }
    void run(float dt) {
        const Vec3 hero = MapMgr::GetInstance().mCenterPos;
        mApply = length(hero - pos) <= std::max(mCfg->h, mCfg->speed * dt);
        mDirect = toward(pos, hero);
        fly(dt, mCfg->speed);
        if (mEffect) mEffect->transform().setLocalPosition(pos);
    }
};

DefineOfBattle<ThunderBall, IBulletBase> ball("ThunderBall", {FIELDS(ThunderBall, mBoom, mBoomAttack, mScaleMult, SetExtraData)});
Kind<Bullet_FeiHuoLeiLan, ThunderBall> feiHuoLeiLan(EBulletType::FeiHooLeiLan, "Bullet_FeiHuoLeiLan", {
    FIELDS(Bullet_FeiHuoLeiLan, mStartPos, mIndex, mPerTime),
    {"SetPoints", method([](Bullet_FeiHuoLeiLan& self, const std::vector<Vec3>& points) { self.SetPoints(points); })}});
Kind<Bullet_FeiHuoLeiLan_Rotate, ThunderBall> feiHuoLeiLanRotate(EBulletType::FeiHuoLeiLan_Rotate, "Bullet_FeiHuoLeiLan_Rotate", {
    FIELDS(Bullet_FeiHuoLeiLan_Rotate, mCenterPos, mStartRadius, mAngle)});
Kind<Bullet_DangMoLeiHuan> dangMoLeiHuan(EBulletType::DangMoLeiHuan, "Bullet_DangMoLeiHuan", {
    FIELDS(Bullet_DangMoLeiHuan, mInterval, mBindMajor, SetAnimSpeedAndScale)});
Kind<Bullet_ZhuXingLeiFa> zhuXingLeiFa(EBulletType::ZhuXingLeiFa, "Bullet_ZhuXingLeiFa", {
    FIELDS(Bullet_ZhuXingLeiFa, mTargetPos, mEffect, mInterval, mScale, mBoomInterval, mBoomTimes, mLeiChiBulletId, SetExtraData),
    {"SetLeiChi", method([](Bullet_ZhuXingLeiFa& self, bool has, int32_t bulletId) { self.mLeiChiBulletId = has ? bulletId : 0; })}});
Kind<Bullet_YunJiLeiLan> yunJiLeiLan(EBulletType::YunJiLeiLan, "Bullet_YunJiLeiLan", {
    FIELDS(Bullet_YunJiLeiLan, mInterval, mScale),
    {"mRender", &Bullet_YunJiLeiLan::mEffect},
    {"SetRadiusMult", &Bullet_YunJiLeiLan::SetScale}});
Kind<Bullet_TianShanLeiLan> tianShanLeiLan(EBulletType::TianShanLeiLan, "Bullet_TianShanLeiLan");
Kind<Bullet_ShenXiaoLeiFa_MoveMajor> shenXiaoLeiFa(EBulletType::ShenXiaoLeiFa_MoveMajor, "Bullet_ShenXiaoLeiFa_MoveMajor", {
    FIELDS(Bullet_ShenXiaoLeiFa_MoveMajor, mEffect, mInterval)});
}  // namespace
