// `LogicHero`: attributes from the lobby, experience, rotation, death and revival.
#include "assets/audio_manager.h"
#include "battle/camera_mgr.h"
#include "battle/effects/effect_mgr.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_hero.h"
#include "battle/models/unit_render.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "lobby/hero_data.h"
#include "lobby/player_data_mgr.h"

// ------------------------------------------------------------------ attributes

void UnitHeroData::initHeroData(const HeroData& hero) {
    mQiDamageNum = mHpDamageNum = mQiRecoverNum = mHpRecoverNum = mReviveTimes = 0;
    mWoundMult = 0;
    mExpCollectMult = mRecoverMult = 1;
    GameMgr& game = GameMgr::GetInstance();
    for (const auto& [kind, attribute] : hero.mAttrDict) {
        const int32_t value = attribute->AttrValue;
        const auto real = static_cast<float>(value);
        switch (kind) {
            case eAttr::HpMax: mCurMaxHp = mMaxHp = mHp = value; break;
            case eAttr::Defense: mWoundMult = real / 1000; break;
            case eAttr::Recovery: mRecoverMult = 1 + real / 1000; break;
            case eAttr::Rebirth: mReviveTimes = value; break;
            case eAttr::Cd: mSkillCdMult = real / 1000; break;
            case eAttr::Collect: MapMgr::GetInstance().SetSearchRange(real / 100); break;
            case eAttr::ExpUp: mExpCollectMult = 1 + real / 1000; break;
            case eAttr::Dash: mDashTimes = value; break;
            case eAttr::Invince: mReviveInvincibleTime = real; break;
            case eAttr::Qi: mBaseQiHp = mMaxQiHp = mQiHp = value; break;
            case eAttr::QiSpeed:
                mQiSpeedMult = 1;
                mBaseQiSpeed = mQiSpeed = real / 1000;
                break;
            case eAttr::QiTime: mMaxQiCd = real; break;
            case eAttr::Reroll: game.mReRollTimes = value; break;
            case eAttr::SkillCount: game.mSkillSlotsCount = clampCount(value); break;
            case eAttr::FitSkillWeight: game.mChoices.mAddSchSkillRatio = real / 10; break;
            case eAttr::Shield: mMaxExtraHpMult = real / 1000; break;
            default: initAttr(kind, value); break;
        }
    }
    SetMaxExtraHPMult(mMaxExtraHpMult);  // depends on the max HP, which may have been set after it
    game.SetReviveTimes(mReviveTimes);
}

static int32_t expForNextLevel(int32_t level) {
    const auto row = ExpConfig::GetInstance().GetConfigItem(level);
    return row ? row->exp : std::numeric_limits<int32_t>::max();  // the highest level is reached
}

void UnitHeroData::CollectExp(int32_t exp) {
    addTo(mExp, scaled(mExpCollectMult, exp));
    if (mExp < mNextExp) return;
    mExp = toInt(int64_t{mExp} - mNextExp);
    mNextExp = expForNextLevel(addTo(mLv));
    GameMgr::GetInstance().mChoices.HandleLvUp(mLv);
}

void LogicHero::initHeroData(const HeroData& hero) {
    mHeroData->initHeroData(hero);
    mDefaultSkillId = hero.mSkillId;
    mHeroData->mLv = PlayerDataMgr::GetInstance().mLv;
    mHeroData->mExp = 0;
    mHeroData->mNextExp = expForNextLevel(mHeroData->mLv);
}

void LogicHero::HandleCollectExp(int32_t exp) {
    PlayAudio(HeroConst::CollectExpAudioId);
    mHeroData->CollectExp(exp);
    raiseEvent(GameEvent::UpdateExp);
}

// ------------------------------------------------------------------ input

void LogicHero::OpStop() {
    if (!std::exchange(mInOp, false)) return;
    SetFloat(EAnimParametor::Speed, 0);
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->StopMove();
}

/// Turns toward the direction over 0.2 s, starting at once.
void LogicHero::OpRotation(float dx, float dy) {
    mOpDirect = normalise({dx, 0, dy});
    mOpRotateTime = 0.2f;
    mInOpDirect = true;
    Rotation(slerp(mDirect, mOpDirect, 0.3f));
}
void LogicHero::updateTurn(float dt) {
    if (!mInOpDirect) return;
    mInOpDirect = (mOpRotateTime -= dt) > 0;
    Rotation(slerp(mDirect, mOpDirect, 0.3f));
}
void LogicHero::OpStopRotation() {
    if (std::exchange(mInOpDirect, false)) Rotation(mOpDirect);
}
void LogicHero::Rotation(Vec3 direct) {
    LogicUnit::Rotation(direct);
    transform().setRotation(Quat::lookRotation(direct));
    calacDir();
}
/// Passes the walking direction, relative to where the hero faces, to the leg animations.
void LogicHero::calacDir() {
    const float side = mDirect.z * mMoveDirect.x - mDirect.x * mMoveDirect.z;
    const float angle = angleBetween(mDirect, mMoveDirect) * RadiansPerDegree * (side < 0 ? -1.0f : 1.0f);
    SetFloat(EAnimParametor::DirX, std::cos(angle));
    SetFloat(EAnimParametor::DirY, std::sin(angle));
}

// ------------------------------------------------------------------ death and revival

void LogicHero::HandleDie() {
    if (std::exchange(mSendDied, true)) return;
    mInvincible = true;
    if (mCfg->dieAudio > 0) PlayAudio(mCfg->dieAudio);
    SetTrigger(EAnimParametor::Die);
    startCoroutine(*this, reportDeathLater());
}
Coroutine LogicHero::reportDeathLater() {
    co_yield Seconds(2);
    GameMgr::GetInstance().HandleMajorDie();
}

void LogicHero::HanleMajorRevive() {
    mInvincible = false;
    mHeroData->mDie = false;
    mHeroData->SetHP(mHeroData->mMaxHp);
    mHeroData->SetQiHp(mHeroData->mMaxQiHp);
    mSendDied = false;
    if (UnitRender* render = Render(); render && render->mAnimator) render->mAnimator->set(parameterId("revive"), 1);
    if (mHeroData->mReviveInvincibleTime > 0)
        if (BuffBase* buff = AddBuff(HeroConst::InvincibleBuffId)) buff->mTime = mHeroData->mReviveInvincibleTime;
    PlayRecoverHpEffect(HealEffect::Big);
}
