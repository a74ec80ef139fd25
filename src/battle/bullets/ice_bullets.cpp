// Shards, needles, hail and whirlwinds of ice.
#include "battle/bullets/ice_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"
#include "config/tables/effects.h"

void Bullet_HanYingBingXian::applyHit(LogicUnit& target) {
    hit(target, {Damage, HitEffect});
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect}, addSaturated(mBaseAttack, mBoomAddAttack));
}

// ------------------------------------------------------------------ needles

void Bullet_NingHuaBingXian::onBegin(const BulletArgs& args) {
    mTarget = args.target;
    mDelay = mCfg->delay;
    if (!mTarget) return;
    pos = mTarget->Pos();
    if (const auto effect = findRow<EffectConfig>(mCfg->effectId)) mPoint = effect->mountType;
    mEffect = spawnEffect(mCfg->effectId, mTarget->GetEffectPoint(mPoint)->position());
    playAudio(0, pos);
}
UpdateResult Bullet_NingHuaBingXian::onUpdate(float dt) {
    if (mTarget) {
        pos = mTarget->Pos();
        if (mEffect) mEffect->transform().setPosition(mTarget->GetEffectPoint(mPoint)->position());
    }
    if (delayElapsed(mDelay, dt) && mCount > 0 && intervalElapsed(mInterval, dt, mCfg->interval)) tick();
    return finishIf(countDown(mTime, dt));
}
void Bullet_NingHuaBingXian::tick() {
    --mCount;
    if (mTarget && !mTarget->Die()) {
        hit(*mTarget, {Damage, HitEffect});
    } else {
        mTarget = {};
        if (mIceRatio >= 1 && rollPercent(mIceRatio)) fire(mCfg->triggerbullet, {.pos = pos});
    }
}

// ------------------------------------------------------------------ hail

namespace {
/// The second hit of a hailstone. Until then it keeps the effect of the first.
struct Bullet_YuChengBingXian_Delay : DelayedArea {
    OwningPooledRef<EffectItem> mStone{*this};
    void showTelegraph() override {}
    void hitArea() override {
        playAudio(0, pos);
        hitCircle(mCfg->radius, MaxHits, {Damage, HitEffect});
    }
};
}  // namespace

void Bullet_YuChengBingXian::hitArea() {
    hitCircle(mRadius, MaxHits, {Damage, HitEffect});
    fireRing(mCfg->triggerbullet, mIceCount, 0, randomDirection());
    if (auto* second = fire<Bullet_YuChengBingXian_Delay>(mDelayBullet, {.pos = pos, .dir = Up})) second->mStone = mEffect.get();
}

// ------------------------------------------------------------------ the whirlwind

void Bullet_BingXuanFeng::SetExtraData(bool zigzags, float maxScale) {
    mMaxScale = maxScale;
    mZheDieMove = zigzags && mCfg->speed > 0;
    if (!mZheDieMove) return;
    turn(static_cast<float>(mCfg->angle) / 2);
    mNextAngle = static_cast<float>(-mCfg->angle);
    mMoveTime = mCfg->radius / 2 / mCfg->speed;
}
void Bullet_BingXuanFeng::turn(float degrees) { turnTo(turned(mDirect, degrees)); }

UpdateResult Bullet_BingXuanFeng::onUpdate(float dt) {
    const UpdateResult result = BulletMoveLine::onUpdate(dt);
    if (mZheDieMove && intervalElapsed(mMoveTime, dt, mCfg->radius / mCfg->speed)) {
        turn(mNextAngle);
        mNextAngle = -mNextAngle;
    }
    if (mCurScale < mMaxScale) {
        mCurScale += mCfg->speed2 * dt;
        if (mRender) mRender->transform().setLocalScale({mCurScale, mCurScale, mCurScale});
    }
    return result;
}

static TypeBinding<Bullet_HanYingBingXian, BulletMoveLine> hanYingBingXian(
    EBulletType::Bullet_HanYingBingXian, "Bullet_HanYingBingXian", {
    FIELDS(Bullet_HanYingBingXian, mBoomAddAttack),
    {"SetExtraData", method([](Bullet_HanYingBingXian& self, int32_t boomAddAttack) { self.mBoomAddAttack = boomAddAttack; })}});
static TypeBinding<Bullet_NingHuaBingXian> ningHuaBingXian(EBulletType::BulletNingHuaBingXian, "Bullet_NingHuaBingXian", {
    FIELDS(Bullet_NingHuaBingXian, mTarget, mEffect, mIceRatio, mCount, mDelay, mInterval),
    {"SetExtraData", method([](Bullet_NingHuaBingXian& self, int32_t iceRatio) { self.mIceRatio = iceRatio; })}});
static TypeBinding<Bullet_YuChengBingXian, DelayedArea> yuChengBingXian(
    EBulletType::Bullet_YuChengBingXian, "Bullet_YuChengBingXian", {
    FIELDS(Bullet_YuChengBingXian, mIceCount, mDelayBullet),
    {"SetExtraData", method([](Bullet_YuChengBingXian& self, bool hitsAgain, int32_t bulletId, bool throwsIce, int32_t iceCount) {
         self.mDelayBullet = hitsAgain ? bulletId : 0;
         self.mIceCount = throwsIce ? iceCount : 0;
     })}});
static TypeBinding<Bullet_YuChengBingXian_Delay, DelayedArea> yuChengBingXianDelay(
    EBulletType::Bullet_YuChengBingXian_Delay, "Bullet_YuChengBingXian_Delay", {
    {"mEffect", &Bullet_YuChengBingXian_Delay::mStone},
    {"SetEffect", method([](Bullet_YuChengBingXian_Delay& self, EffectItem* stone) { self.mStone = stone; })}});
static TypeBinding<Bullet_BingXuanFeng, BulletMoveLine> bingXuanFeng(EBulletType::Bullet_BingXuanFeng, "Bullet_BingXuanFeng", {
    FIELDS(Bullet_BingXuanFeng, mZheDieMove, mMoveTime, mCurScale, mMaxScale),
    {"SetExtraData", method([](Bullet_BingXuanFeng& self, bool zigzags, bool grows, float maxScale) {
         self.SetExtraData(zigzags, grows ? maxScale : 1);
     })}});
