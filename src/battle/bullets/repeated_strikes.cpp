#include "battle/bullets/repeated_strikes.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

void RepeatedStrike::begin(const BulletArgs&) {
    mDelay = mCfg->delay;
    mRadius = mCfg->radius;
}
void RepeatedStrike::SetExtraData(int32_t times, float scale) {
    mTimes = times;
    mScale = scale;
    mRadius = mCfg->radius * scale;
}
Run RepeatedStrike::onUpdate(float dt) {
    if (waited(mDelay, dt) && mTimes > 0 && due(mInterval, dt, mCfg->interval)) {
        --mTimes;
        strike();
    }
    return runs(mTimes > 0);
}
/// What has a time of its own is seen to its end.
void RepeatedStrike::end() {
    if (mEffect && !mEffect->loop) mEffect.letGo();
}
EffectItem* RepeatedStrike::showScaled(int32_t effectId) const {
    EffectItem* const effect = showOnMap(effectId, pos);
    if (effect) effect->transform().setLocalScale(Vec3{1, 1, 1} * mScale);
    return effect;
}

void Bullet_QianJunJianJue::begin(const BulletArgs& args) {
    RepeatedStrike::begin(args);
    mTimes = 0;
}
void Bullet_QianJunJianJue::SetExtraData(int32_t times, float scale) {
    RepeatedStrike::SetExtraData(times, scale);
    playAudio(times > 1 ? 1 : 0, pos);
    mEffect = showScaled(mCfg->effectId);
}
void Bullet_QianJunJianJue::strike() {
    const bool stays = mEffect && mEffect->loop;
    if (std::exchange(mFallsAgain, true) && stays) mEffect->SetTrigger("state");
    showOnMap(mCfg->hiteffect, pos);
    strikeRound(mRadius, 100, {Damage, HitEffect, FollowUp});
    if (mTimes > 0 && !stays) mEffect = showScaled(mCfg->effectId);  // the next one falls already
}

void Bullet_LeiTingYaoLing::begin(const BulletArgs& args) {
    RepeatedStrike::begin(args);
    playAudio(0, pos);
}
void Bullet_LeiTingYaoLing::SetExtraData(int32_t times, float scale) {
    RepeatedStrike::SetExtraData(times, scale);
    mEffect = showScaled(mCfg->modelId);
}
void Bullet_LeiTingYaoLing::strike() {
    showScaled(mCfg->effectId);
    strikeRound(mRadius, 10, {Damage, HitEffect});
}

void Bullet_LeiYu_Boom::begin(const BulletArgs& args) {
    RepeatedStrike::begin(args);
    mDelay = 0;
}
void Bullet_LeiYu_Boom::strike() {
    playAudio(0, pos);
    showScaled(mCfg->effectId);
    strikeRound(mRadius, 10, {Damage, HitEffect});
}

static DefineOfBattle<RepeatedStrike, IBulletBase> repeated("RepeatedStrike", {
    FIELDS(RepeatedStrike, mRadius, mDelay, mInterval, mScale, mTimes, mEffect, SetExtraData),
    {"mCount", &RepeatedStrike::mTimes}});
static Kind<Bullet_QianJunJianJue, RepeatedStrike> qianJunJianJue(EBulletType::QianJunJianJue, "Bullet_QianJunJianJue");
static Kind<Bullet_LeiTingYaoLing, RepeatedStrike> leiTingYaoLing(EBulletType::LeiTingShanYao, "Bullet_LeiTingYaoLing");
static Kind<Bullet_LeiYu_Boom, RepeatedStrike> leiYuBoom(EBulletType::Bullet_LeiYu_Boom, "Bullet_LeiYu_Boom", {
    {"SetTimes", method([](Bullet_LeiYu_Boom& self, int32_t times) { self.mTimes = times; })}});
