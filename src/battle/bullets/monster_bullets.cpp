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
    place();
    return runs((mTime -= dt) > 0 && !mApply);
}

void Bullet_WuQiLuanWu::begin(const BulletArgs& args) {
    RoamingBullet::begin(args);
    playAudio(0, pos, mTime);
}
void Bullet_WuQiLuanWu::SetTriggerBullet(float triggerInterval, int32_t count) {
    mMaxTriggerInterval = triggerInterval;
    mTriggerInterval = 0;
    mCount = count;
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

void Bullet_JingLingGuiHuo::SetExtraData(LogicUnit& unit, int32_t count) {
    BindTarget(&unit);
    open(mCfg->radius2, mCfg->radius);
    auto* const ring = show<BulletChildrenRender>();
    const int32_t shown = ring ? ring->ShowChild(count) : 0;
    if (ring) arrange(*ring, shown, stepOf(shown));
}
Run Bullet_JingLingGuiHuo::onUpdate(float dt) {
    if ((mTime -= dt) <= 0 || !mUnit || mUnit->Die()) return Run::Over;
    mAngleSpeed = mRadius > 0 ? mCfg->speed / mRadius / Radian : 0;  // equally quick, however far out they are
    breathe(dt, mCfg->speed2, mCfg->time2);
    pos = mUnit->Pos();
    place();
    return RingBullet::onUpdate(dt);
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
void Beam::moveTo(Vec3 at) {
    pos = at;
    if (mEffect) mEffect->transform().setLocalPosition(pos);
}

void Bullet_LightDanMu::CalacePos(Vec3 center, float radius, float angleChange) {
    turn(angleChange);
    moveTo(center + mDirect * radius);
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
    if (mAuto) moveTo(mWay.step(pos, mCfg->speed, mCfg->radius, dt));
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
struct Bullet_SealRing : BulletOfACast {
    void begin(const BulletArgs&) override {
        playAudio(0, pos);
        show();
    }
    void ApplyBullet(LogicUnit& target) override {
        if (!mApply) hit(target, {Damage, HitEffect});
    }
};

/// Runs straight on after a warning, and throws something to both sides all the while.
struct Bullet_HenChongZhiZhuang : IBulletBase {
    static constexpr Fired fires[]{Aim::Ahead};
    float mDelay = 0, mInterval = 0;
    void begin(const BulletArgs&) override {
        mDelay = std::max(mCfg->delay, 0.0f);
        mInterval = mCfg->interval;
        if (EffectItem* warning = showOnMap(mCfg->effectId, pos, mDirect)) warning->SetTime(mDelay);
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (mDelay >= 0) {
            if (ends(mDelay, dt)) {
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
struct Bullet_GenZhongDan : RisingBullet {
    void dive(float dt) override {
        if (const Vec3 way = MapMgr::GetInstance().mCenterPos - pos; way != Vec3()) turnTo(normalise(way));
        fly(dt, mCfg->speed);
        if (mRender) mRender->transform().setLocalPosition(pos + Up * 0.5f);  // he is aimed at where he stands
    }
    void ApplyBullet(LogicUnit& target) override {
        if (mApply) return;
        stop();
        hit(target, {Damage, HitEffect, HitBuff});
    }
};

/// A weapon that flies out, sticks in the ground for a while, and flies back.
struct Bullet_WuQiTouZhi_Rect : IBulletBase {
    float mPerTime = 0, mStayTime = 0;
    void begin(const BulletArgs&) override {
        mPerTime = mCfg->time / 2;
        mStayTime = mCfg->time2;
        mTime = mCfg->time + mCfg->time2;
        show();
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if (mPerTime <= 0 && mStayTime > 0) {
            if ((mStayTime -= dt) <= 0) turnTo(mDirect);
        } else {
            fly(dt, mCfg->speed);
            if (mPerTime > 0 && (mPerTime -= dt) <= 0) land();
        }
        return runs((mTime -= dt) > 0);
    }
    void land() {
        turnTo(mDirect * -1);
        if (mStayTime > 0 && mRender) mRender->transform().setLocalRotation(Quat::along(Up * -1));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};

Kind<Bullet_WuQiLuanWu> wuQiLuanWu(EBulletType::Monster_WuQiLuanWu, "Bullet_WuQiLuanWu", {
    FIELDS(Bullet_WuQiLuanWu, mMaxTriggerInterval, mTriggerInterval, mStartAngle, mCount, SetTriggerBullet)});
Kind<Bullet_BengDaiLingYu> bengDai(EBulletType::Monster_BengDaiLingYu, "Bullet_BengDaiLingYu", {
    FIELDS(Bullet_BengDaiLingYu, mMonster, SetUnit)});
Kind<Bullet_BodyAttack> bodyAttack(EBulletType::Monster_BodyAttack, "Bullet_BodyAttack");
Kind<Bullet_WuQiHuiXuan, SpinningBullet> wuQiHuiXuan(EBulletType::Monster_WuQiHuiXuan, "Bullet_WuQiHuiXuan");
Kind<Bullet_JingLingGuiHuo, RingBullet> jingLing(EBulletType::Monster_JingLingGuiHuo, "Bullet_JingLingGuiHuo", {
    FIELDS(Bullet_JingLingGuiHuo, mUnit, SetExtraData)});
Kind<Bullet_BaoZhaDan> baoZhaDan(EBulletType::Bullet_BaoZhaDan, "Bullet_BaoZhaDan", {FIELDS(Bullet_BaoZhaDan, mTargetPos)});
Kind<Bullet_SealRing> sealRing(EBulletType::Monster_SealRing, "Bullet_SealRing", {{"mPos", &Bullet_SealRing::pos}});
Kind<Bullet_HenChongZhiZhuang> henChong(EBulletType::Monster_HenChongZhiZhuang, "Bullet_HenChongZhiZhuang", {
    FIELDS(Bullet_HenChongZhiZhuang, mDelay, mInterval)});
Kind<Bullet_GenZhongDan, RisingBullet> genZhongDan(EBulletType::Bullet_GenZhongDan, "Bullet_GenZhongDan");
Kind<Bullet_WuQiTouZhi_Rect> wuQiRect(EBulletType::Monster_WuQiTouZhi_Rect, "Bullet_WuQiTouZhi_Rect", {
    FIELDS(Bullet_WuQiTouZhi_Rect, mPerTime, mStayTime)});

DefineOfBattle<Beam, IBulletBase> beam("Beam", {
    FIELDS(Beam, mAngle, mInterval, SetTrigger),
    {"mInternval", &Beam::mInterval},
    {"mRender", &Beam::mEffect},  // the only thing that is seen of it
});
Kind<Bullet_LightDanMu, Beam> light(EBulletType::Bullet_Light, "Bullet_LightDanMu", {FIELDS(Bullet_LightDanMu, CalacePos, SetApply)});
Kind<Bullet_CrossLight, Beam> crossLight(EBulletType::Bullet_CrossLight, "Bullet_CrossLight", {
    FIELDS(Bullet_CrossLight, mMonster, mAuto, SetUnit, SetPos, SetAutoMove)});
Kind<Bullet_GuangShuPaoTai, Beam> paoTai(EBulletType::Monster_GuangShuPaoTai, "Bullet_GuangShuPaoTai");
}  // namespace
