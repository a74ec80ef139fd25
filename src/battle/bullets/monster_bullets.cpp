// Bullets of monsters that move over the ground, are carried, or turn.
#include "battle/bullets/monster_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"

// ------------------------------------------------------------------ hits by touch

Vec3 RoamingPath::advance(Vec3 pos, float speed, float radius, float dt) {
    if (intervalElapsed(checkTime, dt, 0.1f) && rayCastGround(pos, direction, radius + speed, GameConsts::monsterMoveMask)) {
        const auto degrees = static_cast<float>(180 + Utils::Random(-20, 20));
        direction = turned(direction, degrees);
    }
    const Vec3 next = pos + direction * speed * dt;
    if (turnDelay > 0 && countDown(turnDelay, dt)) direction = randomDirection();
    return next;
}

void RoamingBullet::onBegin(const BulletArgs&) {
    mPath = {randomDirection(), mCfg->interval};
    show();
}
UpdateResult RoamingBullet::onUpdate(float dt) {
    pos = mPath.advance(pos, mCfg->speed, mCfg->radius, dt);
    updateModelPos();
    return finishIf(countDown(mTime, dt) || mApply);
}

void Bullet_WuQiLuanWu::onBegin(const BulletArgs& args) {
    RoamingBullet::onBegin(args);
    playAudio(0, pos, mTime);
}
void Bullet_WuQiLuanWu::SetTriggerBullet(float triggerInterval, int32_t count) {
    mMaxTriggerInterval = triggerInterval;
    mTriggerInterval = 0;
    mCount = count;
}
UpdateResult Bullet_WuQiLuanWu::onUpdate(float dt) {
    const UpdateResult result = RoamingBullet::onUpdate(dt);
    if (intervalElapsed(mTriggerInterval, dt, mMaxTriggerInterval)) {
        mStartAngle += mCfg->anglespeed;  // in radians, unlike that of other bullets
        fireRing(mCfg->triggerbullet, mCount, mCfg->radius, directionFromAngle(mStartAngle));
    }
    return result;
}

void Bullet_BengDaiLingYu::onBegin(const BulletArgs& args) {
    RoamingBullet::onBegin(args);
    playAudio(0, pos);
}
UpdateResult Bullet_BengDaiLingYu::onUpdate(float dt) {
    return mMonster && !mMonster->Die() ? RoamingBullet::onUpdate(dt) : UpdateResult::Finished;
}

void Bullet_BodyAttack::onBegin(const BulletArgs& args) {
    pos = {};
    mDirect = Forward;
    mUnit = args.target;
    if (BulletNode* render = mUnit ? show() : nullptr) Utils::AddChild(&mUnit->transform(), &render->transform(), false);
}

void Bullet_JingLingGuiHuo::SetExtraData(LogicUnit& unit, int32_t count) {
    BindTarget(&unit);
    setRadiusRange(mCfg->radius2, mCfg->radius);
    auto* const ring = show<BulletChildrenRender>();
    const int32_t visible = ring ? ring->ShowChild(count) : 0;
    if (ring) arrange(*ring, visible, fullCircleStep(visible));
}
UpdateResult Bullet_JingLingGuiHuo::onUpdate(float dt) {
    if (countDown(mTime, dt) || !mUnit || mUnit->Die()) return UpdateResult::Finished;
    mAngleSpeed = mRadius > 0 ? mCfg->speed / mRadius / RadiansPerDegree : 0;  // the same speed in m/s at any distance
    pulsateRadius(dt, mCfg->speed2, mCfg->time2);
    pos = mUnit->Pos();
    updateModelPos();
    return RingBullet::onUpdate(dt);
}

void Bullet_BaoZhaDan::onBegin(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    mDirect = normalise(mTargetPos - pos);
    mTime = mCfg->speed > 0 ? length(mTargetPos - pos) / mCfg->speed : 0;
    show();
    playAudio(0, pos);
}
UpdateResult Bullet_BaoZhaDan::onUpdate(float dt) {
    if (mApply) return UpdateResult::Finished;
    fly(dt, mCfg->speed);
    if (!countDown(mTime, dt)) return UpdateResult::Continue;
    fire(mCfg->triggerbullet, {.pos = mTargetPos});
    return UpdateResult::Finished;
}

// ------------------------------------------------------------------ beams

void Beam::onBegin(const BulletArgs&) {
    mAngle = angleOf(mDirect) / RadiansPerDegree;
    mEffect = spawnEffect(mCfg->effectId, pos, mDirect);
    if (mEffect) mEffect->transform().setLocalScale({1, 1, mCfg->h});
}
void Beam::SetTrigger(const std::string& name) {
    if (mEffect) mEffect->SetTrigger(name);
}
void Beam::turn(float degrees) {
    mAngle += degrees;
    mDirect = directionFromAngle(mAngle * RadiansPerDegree);
    if (mEffect) mEffect->transform().setLocalRotation(Quat::lookRotation(mDirect));
}
void Beam::moveTo(Vec3 at) {
    pos = at;
    if (mEffect) mEffect->transform().setLocalPosition(pos);
}

void Bullet_LightDanMu::CalacePos(Vec3 center, float radius, float angleChange) {
    turn(angleChange);
    moveTo(center + mDirect * radius);
}
UpdateResult Bullet_LightDanMu::onUpdate(float dt) {
    if (intervalElapsed(mInterval, dt, mCfg->interval)) hitRectangle(pos + mDirect * (mCfg->h / 2), 50);
    return finishIf(mApply);
}

void Bullet_CrossLight::onBegin(const BulletArgs& args) {
    Beam::onBegin(args);
    mInterval = mCfg->interval;
    playAudio(0, pos);
}
void Bullet_CrossLight::SetAutoMove() {
    mPath.direction = randomDirection();
    mAuto = true;
}
UpdateResult Bullet_CrossLight::onUpdate(float dt) {
    if (mApply || !mMonster || mMonster->Die()) return UpdateResult::Finished;
    turn(mCfg->anglespeed * dt);
    if (mAuto) moveTo(mPath.advance(pos, mCfg->speed, mCfg->radius, dt));
    if (intervalElapsed(mInterval, dt, mCfg->interval)) hitRectangle(pos, 10, {Damage, HitEffect});
    return finishIf(countDown(mTime, dt));
}

namespace {
/// Stands where it was fired and turns, beginning in a random direction.
struct Bullet_GuangShuPaoTai : Bullet_LightDanMu {
    void onBegin(const BulletArgs& args) override {
        mDirect = randomDirection();
        Bullet_LightDanMu::onBegin(args);
    }
    UpdateResult onUpdate(float dt) override {
        Bullet_LightDanMu::onUpdate(dt);
        turn(mCfg->anglespeed * dt);
        return finishIf(countDown(mTime, dt));
    }
};

/// A ring on the ground, as long as its cast lasts.
struct Bullet_SealRing : CastBoundBullet {
    void onBegin(const BulletArgs&) override {
        playAudio(0, pos);
        show();
    }
    void ApplyBullet(LogicUnit& target) override {
        if (!mApply) hit(target, {Damage, HitEffect});
    }
};

/// Moves straight on after a telegraph and fires bullets to both sides.
struct Bullet_HenChongZhiZhuang : IBulletBase {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mDelay = 0, mInterval = 0;
    void onBegin(const BulletArgs&) override {
        mDelay = std::max(mCfg->delay, 0.0f);
        mInterval = mCfg->interval;
        if (EffectItem* telegraph = spawnEffect(mCfg->effectId, pos, mDirect)) telegraph->SetTime(mDelay);
    }
    UpdateResult onUpdate(float dt) override {
        if (mDelay >= 0) {
            if (delayJustElapsed(mDelay, dt)) {
                show();
                playAudio(0, pos);
            }
        } else {
            fly(dt, mCfg->speed);
            const Vec3 side{mDirect.z, 0, -mDirect.x};
            if (intervalElapsed(mInterval, dt, mCfg->interval))
                for (const Vec3 direction : {side, side * -1}) fire(mCfg->triggerbullet, {.pos = pos, .dir = direction});
        }
        return finishIf(countDown(mTime, dt));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
};

/// Rises behind its caster and then follows the hero.
struct Bullet_GenZhongDan : RisingBullet {
    void dive(float dt) override {
        if (const Vec3 offset = MapMgr::GetInstance().mCenterPos - pos; offset != Vec3()) turnTo(normalise(offset));
        fly(dt, mCfg->speed);
        // `pos` aims at the hero's feet; the model is shown above.
        if (mRender) mRender->transform().setLocalPosition(pos + Up * 0.5f);
    }
    void ApplyBullet(LogicUnit& target) override {
        if (mApply) return;
        stop();
        hit(target, {Damage, HitEffect, HitBuff});
    }
};

/// A weapon that flies out, sticks in the ground for a while, and flies back.
struct Bullet_WuQiTouZhi_Rect : IBulletBase {
    float mPerTime = 0, mStayTime = 0;  ///< seconds of the way out, and in the ground
    void onBegin(const BulletArgs&) override {
        mPerTime = mCfg->time / 2;
        mStayTime = mCfg->time2;
        mTime = mCfg->time + mCfg->time2;
        show();
        playAudio(0, pos);
    }
    UpdateResult onUpdate(float dt) override {
        if (mPerTime <= 0 && mStayTime > 0) {
            if (countDown(mStayTime, dt)) turnTo(mDirect);
        } else {
            fly(dt, mCfg->speed);
            if (mPerTime > 0 && countDown(mPerTime, dt)) land();
        }
        return finishIf(countDown(mTime, dt));
    }
    void land() {
        turnTo(mDirect * -1);
        if (mStayTime > 0 && mRender) mRender->transform().setLocalRotation(Quat::lookRotation(Up * -1));
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};

TypeBinding<Bullet_WuQiLuanWu> wuQiLuanWu(EBulletType::Monster_WuQiLuanWu, "Bullet_WuQiLuanWu", {
    FIELDS(Bullet_WuQiLuanWu, mMaxTriggerInterval, mTriggerInterval, mStartAngle, mCount, SetTriggerBullet)});
TypeBinding<Bullet_BengDaiLingYu> bengDai(EBulletType::Monster_BengDaiLingYu, "Bullet_BengDaiLingYu", {
    FIELDS(Bullet_BengDaiLingYu, mMonster, SetUnit)});
TypeBinding<Bullet_BodyAttack> bodyAttack(EBulletType::Monster_BodyAttack, "Bullet_BodyAttack", {
    FIELDS(Bullet_BodyAttack, mUnit)});
TypeBinding<Bullet_WuQiHuiXuan, SpinningBullet> wuQiHuiXuan(EBulletType::Monster_WuQiHuiXuan, "Bullet_WuQiHuiXuan");
TypeBinding<Bullet_JingLingGuiHuo, RingBullet> jingLing(EBulletType::Monster_JingLingGuiHuo, "Bullet_JingLingGuiHuo", {
    FIELDS(Bullet_JingLingGuiHuo, mUnit, SetExtraData)});
TypeBinding<Bullet_BaoZhaDan> baoZhaDan(EBulletType::Bullet_BaoZhaDan, "Bullet_BaoZhaDan", {
    FIELDS(Bullet_BaoZhaDan, mTargetPos)});
TypeBinding<Bullet_SealRing> sealRing(EBulletType::Monster_SealRing, "Bullet_SealRing", {{"mPos", &Bullet_SealRing::pos}});
TypeBinding<Bullet_HenChongZhiZhuang> henChong(EBulletType::Monster_HenChongZhiZhuang, "Bullet_HenChongZhiZhuang", {
    FIELDS(Bullet_HenChongZhiZhuang, mDelay, mInterval)});
TypeBinding<Bullet_GenZhongDan, RisingBullet> genZhongDan(EBulletType::Bullet_GenZhongDan, "Bullet_GenZhongDan");
TypeBinding<Bullet_WuQiTouZhi_Rect> wuQiRect(EBulletType::Monster_WuQiTouZhi_Rect, "Bullet_WuQiTouZhi_Rect", {
    FIELDS(Bullet_WuQiTouZhi_Rect, mPerTime, mStayTime)});

BattleClassBinding<Beam, IBulletBase> beam("Beam", {
    FIELDS(Beam, mAngle, mInterval, SetTrigger),
    {"mInternval", &Beam::mInterval},
    {"mRender", &Beam::mEffect},  // the effect is all that is visible of a beam
});
TypeBinding<Bullet_LightDanMu, Beam> light(EBulletType::Bullet_Light, "Bullet_LightDanMu", {
    FIELDS(Bullet_LightDanMu, CalacePos, SetApply)});
TypeBinding<Bullet_CrossLight, Beam> crossLight(EBulletType::Bullet_CrossLight, "Bullet_CrossLight", {
    FIELDS(Bullet_CrossLight, mMonster, mAuto, SetUnit, SetPos, SetAutoMove)});
TypeBinding<Bullet_GuangShuPaoTai, Beam> paoTai(EBulletType::Monster_GuangShuPaoTai, "Bullet_GuangShuPaoTai");
}  // namespace
