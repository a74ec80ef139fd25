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
    if (!waited(mDelay, dt)) return Run::On;
    if (due(mInterval, dt, mCfg->interval) && mTimes-- > 0) strike();
    return runs(mTimes > 0);
}
void RepeatedStrike::showScaled(int32_t effectId) {
    EffectItem* const effect = showOnMap(effectId, pos);
    if (!effect) return;
    effect->transform().setLocalScale(Vec3{1, 1, 1} * mScale);
    if (effect->loop) mStanding = effect;
}

void Bullet_QianJunJianJue::SetExtraData(int32_t times, float scale) {
    RepeatedStrike::SetExtraData(times, scale);
    playAudio(times > 1 ? 1 : 0, pos);
    showScaled(mCfg->effectId);
}
void Bullet_QianJunJianJue::strike() {
    if (std::exchange(mFallsAgain, true) && mStanding) mStanding->SetTrigger("state");
    showOnMap(mCfg->hiteffect, pos);
    strikeRound(mRadius, 100, {Damage, HitEffect, FollowUp});
    if (mTimes > 0 && !mStanding) showScaled(mCfg->effectId);  // the next one falls already
}

void Bullet_LeiTingYaoLing::begin(const BulletArgs& args) {
    RepeatedStrike::begin(args);
    playAudio(0, pos);
}
void Bullet_LeiTingYaoLing::SetExtraData(int32_t times, float scale) {
    RepeatedStrike::SetExtraData(times, scale);
    showScaled(mCfg->modelId);
}
void Bullet_LeiTingYaoLing::strike() {
    showScaled(mCfg->effectId);
    strikeRound(mRadius, 10, {Damage, HitEffect});
}

void Bullet_LeiYu_Boom::strike() {
    playAudio(0, pos);
    showScaled(mCfg->effectId);
    strikeRound(mRadius, 10, {Damage, HitEffect});
}

static Kind<Bullet_QianJunJianJue> qianJunJianJue(EBulletType::QianJunJianJue, "Bullet_QianJunJianJue", {{"SetExtraData", &Bullet_QianJunJianJue::SetExtraData}});
static Kind<Bullet_LeiTingYaoLing> leiTingYaoLing(EBulletType::LeiTingShanYao, "Bullet_LeiTingYaoLing", {{"SetExtraData", &Bullet_LeiTingYaoLing::SetExtraData}});
static Kind<Bullet_LeiYu_Boom> leiYuBoom(EBulletType::Bullet_LeiYu_Boom, "Bullet_LeiYu_Boom", {
    {"SetTimes", method([](Bullet_LeiYu_Boom& self, int32_t times) { self.SetExtraData(times, 1); })}});
