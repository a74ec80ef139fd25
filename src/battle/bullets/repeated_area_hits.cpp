#include "battle/bullets/repeated_area_hits.h"

#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"
#include "platform/scene/animator.h"

void RepeatedAreaHit::onBegin(const BulletArgs&) {
    mDelay = mCfg->delay;
    mRadius = mCfg->radius;
}
void RepeatedAreaHit::SetExtraData(int32_t times, float scale) {
    mTimes = times;
    mScale = scale;
    mRadius = mCfg->radius * scale;
}
UpdateResult RepeatedAreaHit::onUpdate(float dt) {
    if (delayElapsed(mDelay, dt) && mTimes > 0 && intervalElapsed(mInterval, dt, mCfg->interval)) {
        --mTimes;
        hitArea();
    }
    return continueIf(mTimes > 0);
}
/// An effect with an end of its own is played to that end.
void RepeatedAreaHit::onEnd() {
    if (mEffect && !mEffect->loop) mEffect.detach();
}
EffectItem* RepeatedAreaHit::showScaled(int32_t effectId) const {
    EffectItem* const effect = spawnEffect(effectId, pos);
    if (effect) effect->transform().setLocalScale(Vec3{1, 1, 1} * mScale);
    return effect;
}

void Bullet_QianJunJianJue::onBegin(const BulletArgs& args) {
    RepeatedAreaHit::onBegin(args);
    mTimes = 0;  // hits only if the cast calls `SetExtraData`
}
void Bullet_QianJunJianJue::SetExtraData(int32_t times, float scale) {
    RepeatedAreaHit::SetExtraData(times, scale);
    playAudio(times > 1 ? 1 : 0, pos);
    mEffect = showScaled(mCfg->effectId);
}
bool Bullet_QianJunJianJue::effectStays() const {
    return mEffect && (mEffect->loop || mEffect->object().getInChildren<Animator>());
}
void Bullet_QianJunJianJue::onEnd() {
    if (!effectStays()) RepeatedAreaHit::onEnd();
}
void Bullet_QianJunJianJue::hitArea() {
    const bool stays = effectStays();
    if (std::exchange(mHasHitOnce, true) && stays) mEffect->SetTrigger("state");
    spawnEffect(mCfg->hiteffect, pos);
    hitCircle(mRadius, 100, {Damage, HitEffect, FollowUp});
    if (mTimes > 0 && !stays) mEffect = showScaled(mCfg->effectId);  // the next sword begins to fall
}

void Bullet_LeiTingYaoLing::onBegin(const BulletArgs& args) {
    RepeatedAreaHit::onBegin(args);
    playAudio(0, pos);
}
void Bullet_LeiTingYaoLing::SetExtraData(int32_t times, float scale) {
    RepeatedAreaHit::SetExtraData(times, scale);
    mEffect = showScaled(mCfg->modelId);  // in this row, `modelId` is the id of an effect
}
void Bullet_LeiTingYaoLing::hitArea() {
    showScaled(mCfg->effectId);
    hitCircle(mRadius, 10, {Damage, HitEffect});
}

void Bullet_LeiYu_Boom::onBegin(const BulletArgs& args) {
    RepeatedAreaHit::onBegin(args);
    mDelay = 0;
}
void Bullet_LeiYu_Boom::hitArea() {
    playAudio(0, pos);
    showScaled(mCfg->effectId);
    hitCircle(mRadius, 10, {Damage, HitEffect});
}

static BattleClassBinding<RepeatedAreaHit, IBulletBase> repeated("RepeatedAreaHit", {
    FIELDS(RepeatedAreaHit, mRadius, mDelay, mInterval, mScale, mTimes, mEffect, SetExtraData),
    {"mCount", &RepeatedAreaHit::mTimes}});
static TypeBinding<Bullet_QianJunJianJue, RepeatedAreaHit> qianJunJianJue(EBulletType::QianJunJianJue, "Bullet_QianJunJianJue");
static TypeBinding<Bullet_LeiTingYaoLing, RepeatedAreaHit> leiTingYaoLing(EBulletType::LeiTingShanYao, "Bullet_LeiTingYaoLing");
static TypeBinding<Bullet_LeiYu_Boom, RepeatedAreaHit> leiYuBoom(EBulletType::Bullet_LeiYu_Boom, "Bullet_LeiYu_Boom", {
    {"SetTimes", method([](Bullet_LeiYu_Boom& self, int32_t times) { self.mTimes = times; })}});
