// What monsters' casts send over the ground, carry about, or turn.
#include "battle/bullets/monster_bullets.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ that their model touches

Vec3 Roaming::step(Vec3 pos, float speed, float room, float dt) {
    if (due(checkTime, dt, 0.1f) && inWay(pos, direct, room + speed, GameConsts::monsterMoveMask))
        direct = directionAt(angleOf(direct) + std::numbers::pi_v<float> + static_cast<float>(Utils::Random(-20, 20)) * Radian);
    const Vec3 next = pos + direct * speed * dt;
    if (turnsAfter > 0 && (turnsAfter -= dt) <= 0) direct = somewhere();
    return next;
}

void RoamingBullet::begin(const BulletArgs&) {
    mWay = {somewhere(), mCfg->interval};
    show();
}
Run RoamingBullet::onUpdate(float dt) {
    pos = mWay.step(pos, mCfg->speed, mCfg->radius, dt);
    fly(0, 0);
    return runs((mTime -= dt) > 0 && !mApply);
}

void Bullet_WuQiLuanWu::begin(const BulletArgs& args) {
    RoamingBullet::begin(args);
    playAudio(0, pos, mTime);
}
Run Bullet_WuQiLuanWu::onUpdate(float dt) {
    const Run answer = RoamingBullet::onUpdate(dt);
    if (due(mTriggerInterval, dt, mMaxTriggerInterval)) {
        mStartAngle += mCfg->anglespeed;
        fireRing(mCfg->triggerbullet, mCount, mCfg->radius, mStartAngle);
    }
    return answer;
}

void Bullet_BengDaiLingYu::begin(const BulletArgs& args) {
    RoamingBullet::begin(args);
    playAudio(0, pos);
}
Run Bullet_BengDaiLingYu::onUpdate(float dt) {
    return mMonster && !mMonster->Die() ? RoamingBullet::onUpdate(dt) : Run::Over;
}

void Bullet_BodyAttack::begin(const BulletArgs& args) {
    pos = {};
    mDirect = Forward;
    if (BulletNode* render = args.target ? show() : nullptr) Utils::AddChild(&args.target->transform(), &render->transform(), false);
}

void Bullet_WuQiHuiXuan::begin(const BulletArgs&) {
    mHitBuffId = 0;
    playAudio(0, pos);
    show();
}
void Bullet_WuQiHuiXuan::UpdatePos(Vec3 at) {
    if (mRender) mRender->transform().setLocalPosition(at);
}
void Bullet_WuQiHuiXuan::SetAnimSpeed(float speed) {
    if (mRender) mRender->SetAnimSpeed(speed);
}
void Bullet_WuQiHuiXuan::ApplyBullet(LogicUnit& target) {
    if (!mApply) hit(target, {Damage, HitBuff, HitEffect});
}
Run Bullet_WuQiHuiXuan::onUpdate(float dt) {
    mAngle = std::fmod(mAngle + mCfg->anglespeed * dt, 360.0f);
    if (mRender) mRender->transform().setLocalRotation(Quat::euler({0, mAngle, 0}));
    return over(mApply);
}

void Bullet_JingLingGuiHuo::begin(const BulletArgs&) {
    mDirect = Forward;
    playAudio(0, pos);
    show();
}
void Bullet_JingLingGuiHuo::SetExtraData(LogicUnit& unit, int32_t count) {
    mUnit = &unit;
    mRadius = {mCfg->radius2, mCfg->radius2, mCfg->radius};
    auto* const ring = show<BulletChildrenRender>();
    const int32_t shown = ring ? ring->ShowChild(count) : 0;
    for (int32_t i = 0; i < shown; ++i) ring->SetChildData(i, mRadius.radius, 90 - static_cast<float>(i) * stepOf(shown));
}
/// The flames are equally quick, however far out they are.
Run Bullet_JingLingGuiHuo::onUpdate(float dt) {
    if ((mTime -= dt) <= 0 || !mUnit || mUnit->Die()) return Run::Over;
    if (mRadius.radius > 0) mAngle = std::fmod(mAngle + mCfg->speed / mRadius.radius / Radian * dt, 360.0f);
    mRadius.step(dt, mCfg->speed2, mCfg->time2);
    if (auto* ring = show<BulletChildrenRender>()) {
        ring->SetRadius(mRadius.radius);
        ring->transform().setLocalRotation(Quat::euler({0, mAngle, 0}));
        ring->transform().setLocalPosition(pos = mUnit->Pos());
    }
    return Run::On;
}

void Bullet_BaoZhaDan::begin(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    mDirect = normalise(mTargetPos - pos);
    mTime = mCfg->speed > 0 ? length(mTargetPos - pos) / mCfg->speed : 0;
    show();
    playAudio(0, pos);
}
Run Bullet_BaoZhaDan::onUpdate(float dt) {
    if (mApply) return Run::Over;
    fly(dt, mCfg->speed);
    if ((mTime -= dt) > 0) return Run::On;
    fire(mCfg->triggerbullet, {.pos = mTargetPos});
    return Run::Over;
}

// ------------------------------------------------------------------ beams

void Beam::begin(const BulletArgs&) {
    mAngle = angleOf(mDirect) / Radian;
    mEffect = showOnMap(mCfg->effectId, pos, mDirect);
    if (mEffect) mEffect->transform().setLocalScale({1, 1, mCfg->h});
}
void Beam::SetTrigger(const std::string& name) {
    if (mEffect) mEffect->SetTrigger(name);
}
void Beam::turn(float degrees) {
    mAngle += degrees;
    mDirect = directionAt(mAngle * Radian);
    if (mEffect) mEffect->transform().setLocalRotation(Quat::along(mDirect));
}
void Beam::place(Vec3 at) {
    pos = at;
    if (mEffect) mEffect->transform().setLocalPosition(pos);
}

void Bullet_LightDanMu::CalacePos(Vec3 center, float radius, float angleChange) {
    turn(angleChange);
    place(center + mDirect * radius);
}
Run Bullet_LightDanMu::onUpdate(float dt) {
    if (due(mInterval, dt, mCfg->interval)) strikeRect(pos + mDirect * (mCfg->h / 2), 50);
    return over(mApply);
}

void Bullet_CrossLight::begin(const BulletArgs& args) {
    Beam::begin(args);
    mInterval = mCfg->interval;
    playAudio(0, pos);
}
void Bullet_CrossLight::SetAutoMove() {
    mWay.direct = somewhere();
    mAuto = true;
}
Run Bullet_CrossLight::onUpdate(float dt) {
    if (mApply || !mMonster || mMonster->Die()) return Run::Over;
    turn(mCfg->anglespeed * dt);
    if (mAuto) place(mWay.step(pos, mCfg->speed, mCfg->radius, dt));
    if (due(mInterval, dt, mCfg->interval)) strikeRect(pos, 10, {Damage, HitEffect});
    return runs((mTime -= dt) > 0);
}

namespace {
/// Stands where it was put, and turns from any direction on.
struct Bullet_GuangShuPaoTai : Bullet_LightDanMu {
    void begin(const BulletArgs& args) override {
        mDirect = somewhere();
        Bullet_LightDanMu::begin(args);
    }
    Run onUpdate(float dt) override {
        Bullet_LightDanMu::onUpdate(dt);
        turn(mCfg->anglespeed * dt);
        return runs((mTime -= dt) > 0);
    }
};

/// A ring on the ground, as long as its cast lasts.
struct Bullet_SealRing : IBulletBase {
    void begin(const BulletArgs&) override {
        playAudio(0, pos);
        show();
    }
    Run onUpdate(float) override { return over(mApply); }
    void ApplyBullet(LogicUnit& target) override {
        if (!mApply) hit(target, {Damage, HitEffect});
    }
};

/// Runs straight on after a warning, and throws something to both sides all the while.
struct Bullet_HenChongZhiZhuang : IBulletBase {
    float mDelay = 0, mInterval = 0;
    void begin(const BulletArgs&) override {
        mDelay = mCfg->delay;
        mInterval = mCfg->interval;
        if (EffectItem* warning = showOnMap(mCfg->effectId, pos, mDirect)) warning->SetTime(mDelay);
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (mDelay > 0) {
            if ((mDelay -= dt) <= 0) {
                show();
                playAudio(0, pos);
            }
        } else {
            fly(dt, mCfg->speed);
            const Vec3 side{mDirect.z, 0, -mDirect.x};
            if (due(mInterval, dt, mCfg->interval))
                for (const Vec3 way : {side, side * -1}) fire(mCfg->triggerbullet, {.pos = pos, .dir = way});
        }
        return runs(mTime > 0);
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
};

/// Rises behind its thrower, and then flies at the hero wherever he goes.
struct Bullet_GenZhongDan : IBulletBase {
    Besier3C mBesier;
    float mBesierTime = 0;

    void begin(const BulletArgs&) override {
        const Vec3 away = Vec3{mDirect.x, 0, mDirect.z} * mCfg->radius;
        mBesier = {pos, pos + away + Up * (0.15f * mCfg->radius), pos + away + Up * mCfg->radius, pos + Up * mCfg->radius};
        show();
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if (mApply) return Run::Over;
        if (mBesierTime < mCfg->delay && (mBesierTime += dt) < mCfg->delay) {
            const Vec3 next = mBesier.calacBezierPoint(mBesierTime / mCfg->delay);
            turnTo(normalise(next - pos));
            pos = next;
            fly(0, 0);
        } else {
            if (const Vec3 way = MapMgr::GetInstance().mCenterPos - pos; way != Vec3()) turnTo(normalise(way));
            fly(dt, mCfg->speed);
            if (mRender) mRender->transform().setLocalPosition(pos + Up * 0.5f);  // he is aimed at where he stands
        }
        return runs((mTime -= dt) > 0);
    }
    void ApplyBullet(LogicUnit& target) override {
        if (mApply) return;
        stop();
        hit(target, {Damage, HitEffect, HitBuff});
    }
};

/// A weapon that flies out, sticks in the ground for a while, and flies back.
struct Bullet_WuQiTouZhi_Rect : IBulletBase {
    float mFlies = 0, mStays = 0;
    void begin(const BulletArgs&) override {
        mFlies = mCfg->time / 2;
        mStays = mCfg->time2;
        mTime = mCfg->time + mCfg->time2;
        show();
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if (mFlies <= 0 && mStays > 0) {
            if ((mStays -= dt) <= 0) turnTo(mDirect);
        } else {
            fly(dt, mCfg->speed);
            if (mFlies > 0 && (mFlies -= dt) <= 0) land();
        }
        return runs((mTime -= dt) > 0);
    }
    void land() {
        turnTo(mDirect * -1);
        if (mStays > 0 && mRender) mRender->transform().setLocalRotation(Quat::along(Up * -1));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};

Kind<Bullet_WuQiLuanWu> wuQiLuanWu(EBulletType::Monster_WuQiLuanWu, "Bullet_WuQiLuanWu", {{"SetTriggerBullet", &Bullet_WuQiLuanWu::SetTriggerBullet}});
Kind<Bullet_BengDaiLingYu> bengDai(EBulletType::Monster_BengDaiLingYu, "Bullet_BengDaiLingYu", {{"SetUnit", &Bullet_BengDaiLingYu::SetUnit}});
Kind<Bullet_BodyAttack> bodyAttack(EBulletType::Monster_BodyAttack, "Bullet_BodyAttack");
Kind<Bullet_WuQiHuiXuan> wuQiHuiXuan(EBulletType::Monster_WuQiHuiXuan, "Bullet_WuQiHuiXuan", {
    {"UpdatePos", &Bullet_WuQiHuiXuan::UpdatePos},
    {"SetApply", &Bullet_WuQiHuiXuan::SetBulletApplyed}});
Kind<Bullet_JingLingGuiHuo> jingLing(EBulletType::Monster_JingLingGuiHuo, "Bullet_JingLingGuiHuo", {{"SetExtraData", &Bullet_JingLingGuiHuo::SetExtraData}});
Kind<Bullet_BaoZhaDan> baoZhaDan(EBulletType::Bullet_BaoZhaDan, "Bullet_BaoZhaDan");
Kind<Bullet_LightDanMu> light(EBulletType::Bullet_Light, "Bullet_LightDanMu", {
    {"CalacePos", &Bullet_LightDanMu::CalacePos},
    {"SetTrigger", &Bullet_LightDanMu::SetTrigger},
    {"SetApply", &Bullet_LightDanMu::SetBulletApplyed}});
Kind<Bullet_CrossLight> crossLight(EBulletType::Bullet_CrossLight, "Bullet_CrossLight", {
    {"SetUnit", &Bullet_CrossLight::SetUnit},
    {"SetPos", &Bullet_CrossLight::SetPos},
    {"SetAutoMove", &Bullet_CrossLight::SetAutoMove}});
Kind<Bullet_GuangShuPaoTai> paoTai(EBulletType::Monster_GuangShuPaoTai, "Bullet_GuangShuPaoTai");
Kind<Bullet_SealRing> sealRing(EBulletType::Monster_SealRing, "Bullet_SealRing");
Kind<Bullet_HenChongZhiZhuang> henChong(EBulletType::Monster_HenChongZhiZhuang, "Bullet_HenChongZhiZhuang");
Kind<Bullet_GenZhongDan> genZhongDan(EBulletType::Bullet_GenZhongDan, "Bullet_GenZhongDan");
Kind<Bullet_WuQiTouZhi_Rect> wuQiRect(EBulletType::Monster_WuQiTouZhi_Rect, "Bullet_WuQiTouZhi_Rect");
}  // namespace
