// `LogicHero`: hits and healing, effects of buffs, death and revival.
#include "assets/audio_manager.h"
#include "battle/buffs/types.h"
#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/models/unit_render.h"
#include "battle/units/logic_hero.h"
#include "config/tables/units.h"

// ------------------------------------------------------------------ hits and healing

void LogicHero::HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) {
    if (Invincilbe() || Die()) return;
    if (mInDash) damage = toInt(roundEven(mDashHurtRadio * static_cast<float>(damage)));
    applyDamage(damage, skillId, attackType, number);
}
void LogicHero::HandleRadioHurt(float ratio, EAttackType attackType, DamageNumber number) {
    int32_t damage = scaled(ratio, mData->mMaxHp);
    if (!Invincilbe() && !Die()) applyDamage(damage, 0, attackType, number);
}

void LogicHero::applyDamage(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) {
    mActions.notify(PassiveActions::Hurt, &PassiveAction::onHurt, damage);
    if (damage < 1) return;
    mLastHurtSkill = skillId;
    LogicUnit::HandleHited(damage, skillId, attackType, number);
    MapUIMgr::GetInstance().AddHurtUI(std::max(number, DamageNumber::OnHero), damage, GetUIPoint(0)->position());
    if (Die() && mResistDeathTimes > 0) resistDeath();
    const int32_t audio = Die() ? mCfg->dieAudio : mCfg->hitaudio;
    if (audio > 0) PlayAudio(audio);
    if (Die())
        SetTrigger(EAnimParametor::Die);
    else
        spawnEffectOn(*this, mCfg->hiteffect);
}
void LogicHero::resistDeath() {
    --mResistDeathTimes;
    SetDie(false);
    RecoverRatioHp(mResistRecoverHp);
    PlayRecoverHpEffect(HealEffect::Big);
    spawnEffectOn(*this, mResistEffect);
}

void LogicHero::HandleHpLow(int32_t hp) {
    mData->SetHP(addSaturated(mData->HP(), -int64_t{hp}));
    if (mData->HP() <= 0) {
        mData->mDie = false;
        mData->mHp = 1;
    }
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Hit, hp, GetUIPoint(0)->position());
}

/// Heals the hero and sets `hp` to the amount after the hero's bonus on healing.
static void heal(LogicHero& hero, int32_t& hp) {
    const int64_t before = hero.mData->HP();
    hero.mData->RecoverHp(hp);
    if (hero.mData->HP() > before) spawnEffectOn(hero, HeroConst::HealEffectId);
}
void LogicHero::AddHp(int32_t hp) {
    heal(*this, hp);
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(0)->position());
}
/// Shows the amount without the hero's bonus on healing.
void LogicHero::RecoverHp(int32_t hp) {
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(1)->position());
    heal(*this, hp);
}
void LogicHero::AddBloodHp(int32_t hp) {
    if (Die()) return;
    const int64_t before = mData->HP();
    mData->RecoverHp(hp);
    addTo(mBloodTotalHp, hp);
    if (mData->HP() > before) MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(0)->position());
    PlayRecoverHpEffect(HealEffect::Small);
}
/// Shows the small effect at most ten times a second.
void LogicHero::PlayRecoverHpEffect(HealEffect effect) {
    if (effect == HealEffect::Big) spawnEffectOn(*this, HeroConst::BigRecoverHpEffectId);
    if (effect != HealEffect::Small || mAddHpTime > 0) return;
    spawnEffectOn(*this, HeroConst::SmallRecoverHpEffectId);
    mAddHpTime = 0.1f;
}

void LogicHero::AddBuffEffect(int32_t id) {
    if (id < 1) return;
    auto entry = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (entry == mBuffEffects.end()) {
        entry = mBuffEffects.emplace(entry);
        entry->mId = id;
        entry->mEffect = spawnEffectOn(*this, id);
    }
    ++entry->mReferCount;
}
void LogicHero::RemoveBuffEffect(int32_t id) {
    const auto entry = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (entry == mBuffEffects.end() || --entry->mReferCount > 0) return;
    if (EffectItem* const effect = entry->mEffect.get()) effect->Release();
    mBuffEffects.erase(entry);
}

// ------------------------------------------------------------------ death and revival

void LogicHero::HandleDie() {
    if (std::exchange(mSendDied, true)) return;
    mInvincible = true;
    if (mCfg->dieAudio > 0) PlayAudio(mCfg->dieAudio);
    SetTrigger(EAnimParametor::Die);
    mDeathReport = startCoroutine(*this, reportDeathLater());
}
Coroutine LogicHero::reportDeathLater() {
    co_yield Seconds(2);
    if (Die()) GameMgr::GetInstance().HandleMajorDie();
}
/// Ends the death after a revival, so that it is not reported to `GameMgr` any more.
void LogicHero::endDeath() {
    mSendDied = false;
    stopCoroutine(mDeathReport);
    SetInvincilbe(GetBuff(EBuffType::BuffInvincible));
    if (UnitRender* render = Render(); render && render->mAnimator) render->mAnimator->set(parameterId("revive"), 1);
}

void LogicHero::HanleMajorRevive() {
    mHeroData->mDie = false;
    mHeroData->SetHP(mHeroData->mMaxHp);
    mHeroData->SetQiHp(mHeroData->mMaxQiHp);
    endDeath();
    if (mHeroData->mReviveInvincibleTime > 0)
        if (BuffBase* buff = AddBuff(HeroConst::InvincibleBuffId)) buff->mTime = mHeroData->mReviveInvincibleTime;
    PlayRecoverHpEffect(HealEffect::Big);
}
