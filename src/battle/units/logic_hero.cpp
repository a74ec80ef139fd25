#include "battle/units/logic_hero.h"

#include "battle/camera_mgr.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/game_consts.h"
#include "battle/core/table_rows.h"
#include "battle/crowd/collide_and_slide.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/models/unit_render.h"
#include "battle/passives/script_actions.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "lobby/hero_data.h"
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

void LogicHero::onAwake() {
    LogicUnit::onAwake();
    mData = mHeroData.get();
}

// ------------------------------------------------------------------ life in a battle

void LogicHero::initHeroData(const HeroData& hero) {
    *mHeroData = UnitHeroData(&mActions);
    mHeroData->initHeroData(hero);
    mDefaultSkillId = hero.mSkillId;
}
void LogicHero::initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) {
    mCfg = findRow<HeroConfig>(resid);
    mActions.clear();
    removeAllSkills();
    mBuffEffects.clear();
    mCanLogic = mCanLogicMove = mCanRecoverQi = true;
    mWenQuZhenYan = mWuQuZhenYan = false;
    mWenQuExtraBuffId = mWuQuExtraBuffId = 0;
    mResistDeathTimes = 0;
    mResistRecoverHp = mChumoAttackMult = 0;
    mInDash = mInOp = mInOpDirect = mSendDied = mIsFrozen = false;
    mDashHurtRadio = 1;
    mSkillCdTime = HeroConst::SInitHeroSkillCd;
    LogicUnit::initData(uid, resid, pos, op);
    Show();
    if (Transform* ring = transform().find("ring")) ring->object().setActive(true);
    Rotation(directionFromAngle(-50 * RadiansPerDegree));
    mMoveDirect = mDirect;
    SetPos(pos);
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->BindMajor(*this);
    initSkills();
}

static void setColliderEnabled(LogicHero& hero, bool on) {
    if (Collider* const body = hero.object().get<Collider>()) body->setEnabled(on);
}
void LogicHero::Show() {
    if (mRender) mRender->SetUnit(this);
    setColliderEnabled(*this, true);
}

UnitRender* LogicHero::Render() const { return mRender.get(); }

UpdateResult LogicHero::onUpdate(float dt) {
    if (LogicUnit::onUpdate(dt) == UpdateResult::Finished) return UpdateResult::Finished;
    if (mSendDied) endDeath();  // a script has restored the HP
    if (!CanLogic()) return UpdateResult::Continue;
    UnitHeroData& data = *mHeroData;
    if (data.mQiCd > 0)
        countDown(data.mQiCd, dt);
    else if (mCanRecoverQi && intervalElapsed(data.mQiInterval, dt, 1))
        data.RecoverQiValue(data.mQiSpeed);
    countDown(mAddHpTime, dt);
    updateSkill(dt);
    updateTurn(dt);
    if (mInOp && !mInDash && CanMove()) Move(data.Speed() * dt);
    return UpdateResult::Continue;
}

void LogicHero::Release() {
    removeAllSkills();
    LogicUnit::Release();
}
void LogicHero::Dispose() {
    removeAllSkills();
    LogicUnit::Dispose();
}
void LogicHero::onBuffsChanged() { raiseEvent(GameEvent::UpdateBuff); }

void LogicHero::HandleCollectExp(int32_t exp) {
    PlayAudio(HeroConst::CollectExpAudioId);
    mHeroData->CollectExp(exp);
    raiseEvent(GameEvent::UpdateExp);
}

// ------------------------------------------------------------------ walking and turning

void LogicHero::OpMove(float dx, float dy) {
    if (!CanLogic() || mInDash) return;
    SetFloat(EAnimParametor::Speed, 1);
    if (!CanMove()) return;
    mMoveDirect = normalise({dx, 0, dy});
    calacDir();
    mInOp = true;
}
void LogicHero::Move(float length) { MoveOffset(mMoveDirect, length, true); }
void LogicHero::MoveOffset(Vec3 direction, float len, bool) {
    SetPos(collideAndSlide(Pos(), direction, len));
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->BeginMove(Pos());
}
void LogicHero::SetPos(Vec3 pos) {
    LogicUnit::SetPos(pos);
    MapMgr::GetInstance().UpdateMajorPos(Pos());
}
void LogicHero::DragToPos(Vec3 pos) {
    SetPos(pos);
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->UpdatePos();
}
void LogicHero::StopDash() {
    mDashHurtRadio = 1;
    mInDash = false;
    auto* const camera = CameraMgr::GetInstance().Controller();
    if (camera && !mInOp) camera->StopMove();
}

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
    mInOpDirect = !countDown(mOpRotateTime, dt);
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

// ------------------------------------------------------------------ bindings

/// References to the elements of a list, for scripts. They become null when the hero loses the element.
template <auto List>
static auto refsTo(LogicHero& hero) {
    std::vector<Ref<std::decay_t<decltype(*(hero.*List)[0])>>> refs;
    for (const auto& element : hero.*List) refs.emplace_back(element.get());
    return refs;
}

/// Copies the effects of buffs for scripts, by their id.
static OrderedMap<int32_t, std::shared_ptr<BuffEffectData>> buffEffectsOf(LogicHero& hero) {
    OrderedMap<int32_t, std::shared_ptr<BuffEffectData>> effects;
    for (const BuffEffectData& effect : hero.mBuffEffects) effects[effect.mId] = makeRecord<BuffEffectData>(effect);
    return effects;
}

using Event = PassiveActions::PassiveEvent;
template <Event... Events>
static constexpr auto addsAction = method([](LogicHero& self, const ScriptValue& table) {
    addScriptAction(self.mActions, table, {Events...});
});
template <Event Of>
static constexpr auto findsAction = method([](LogicHero& self, EPassiveSkillType type) {
    return findAction(self.mActions, Of, type);
});
template <Event Of>
static constexpr auto actionList = property(+[](LogicHero& self) { return listActions(self.mActions, {Of}); });

/// For scripts: hits the hero with the attack of the monster `uid`, if that is alive. Shows its value as if it were healing.
static void handleCheckEnemy(LogicHero& self, int32_t uid) {
    const LogicMonster* const monster = UnitMgr::GetInstance().GetMonster(uid);
    if (!monster || monster->Die()) return;
    int32_t damage = monster->mData->Attack();
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, damage, self.GetUIPoint(0)->position());
    self.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
}

static ClassBinding<BuffEffectData> buffEffectData("BuffEffectData", {FIELDS(BuffEffectData, mId, mReferCount, mEffect)});
static ClassBinding<LogicHero, LogicUnit> logicHero("LogicHero", {
    {"mRender", &LogicHero::mRender},
    {"mCfg", &LogicHero::mCfg},
    {"mHeroData", property(+[](LogicHero& self) { return self.mHeroData.get(); })},
    {"mPassiveSkillLst", property(&refsTo<&LogicHero::mPassiveSkillLst>)},
    {"mSkillCdTime", &LogicHero::mSkillCdTime},
    {"mInDash", &LogicHero::mInDash},
    {"mDashSkill", property(+[](LogicHero& self) { return self.mDashSkill.get(); })},
    {"mSkillDataLst", property(&refsTo<&LogicHero::mSkillDataLst>)},
    {"SkillDataLst", property(&refsTo<&LogicHero::mSkillDataLst>)},
    {"mSkillLst", property(+[](LogicHero& self) { return self.mSkillLst.all(); })},
    {"mSectSkillLst", &LogicHero::mSectSkillLst},
    {"mSectPassiveSkillLst", &LogicHero::mSectPassiveSkillLst}, {"SectPassiveDataLst", &LogicHero::mSectPassiveSkillLst},
    {"mDefaultSkillId", &LogicHero::mDefaultSkillId},
    {"mBuffEffectDict", property(&buffEffectsOf)},
    {"mBloodTotalHp", &LogicHero::mBloodTotalHp},
    {"mCanRecoverQi", &LogicHero::mCanRecoverQi},
    {"mDashHurtRadio", &LogicHero::mDashHurtRadio},
    {"mLastHurtSkill", &LogicHero::mLastHurtSkill},
    {"mResistDeathTimes", &LogicHero::mResistDeathTimes},
    {"mResistRecoverHp", &LogicHero::mResistRecoverHp},
    {"mResistEffect", &LogicHero::mResistEffect},
    {"mRedWarning", property(&LogicHero::IsHpLow)},
    {"SkillCdTime", &LogicHero::mSkillCdTime},
    {"SetSkillCdTime", method([](LogicHero& self, float time) { self.mSkillCdTime = time; })},
    {"mChumoAttackMult", &LogicHero::mChumoAttackMult},
    {"ChuMoAttackMult", property(+[](LogicHero& self) { return std::exchange(self.mChumoAttackMult, 0.0f); },
                               +[](LogicHero& self, float mult) { self.mChumoAttackMult = mult; })},
    {"mNingJian", &LogicHero::mNingJian},
    {"mNingJianProb", &LogicHero::mNingJianProb}, {"mNingJianBulletId", &LogicHero::mNingJianBulletId},
    {"mWenQuZhenYan", &LogicHero::mWenQuZhenYan},
    {"mWenQuZhenYanBuffId", &LogicHero::mWenQuZhenYanBuffId}, {"mWenQuExtraBuffId", &LogicHero::mWenQuExtraBuffId},
    {"mWuQuZhenYan", &LogicHero::mWuQuZhenYan},
    {"mWuQuZhenYanBuffId", &LogicHero::mWuQuZhenYanBuffId}, {"mWuQuExtraBuffId", &LogicHero::mWuQuExtraBuffId},
    {"AddSkill", &LogicHero::AddSkill},
    {"SwitchSkill", &LogicHero::SwitchSkill},
    {"RemoveSkill", &LogicHero::RemoveSkill},
    {"ClearSkills", &LogicHero::ClearSkills},
    {"createPositiveSkillData", method([](LogicHero& self, const RecordPtr<PositiveSkillCfgItem>& row) {
         return self.createPositiveSkillData(row);
     })},
    {"createPassiveSkillData", method([](LogicHero& self, const RecordPtr<PassiveSkillCfgItem>& row) {
         return self.createPassiveSkillData(row);
     })},
    {"CreateSkill", method([](LogicHero& self, int32_t index) { self.UseSkill(index); })},
    {"CreateSkill", method([](LogicHero& self, const RecordPtr<PositiveSkillCfgItem>& row) {
         return self.CreateSkill(row->id);
     })},
    {"GetSkill", &LogicHero::GetSkill},
    {"GetSkillByIndex", &LogicHero::GetSkillByIndex},
    {"CheckHaveSkillData", method([](LogicHero& self, int32_t id) { return self.GetSkill(id) != nullptr; })},
    {"CheckHaveSkillDataByIndex", method([](LogicHero& self, int32_t index) { return self.GetSkillByIndex(index) != nullptr; })},
    {"CheckCanUseSkillByIndex", &LogicHero::CheckCanUseSkillByIndex},
    {"CheckInUseSkillByIndex", &LogicHero::CheckInUseSkillByIndex},
    {"GetPassiveData", &LogicHero::GetPassiveData},
    {"GetPassiveLv", &LogicHero::GetPassiveLv},
    {"ChangeCdMult", &LogicHero::ChangeCdMult},
    {"LessSkillCd", &LogicHero::LessSkillCd},
    {"UseDashSkill", &LogicHero::UseDashSkill},
    {"StopDash", &LogicHero::StopDash},
    {"OpMove", &LogicHero::OpMove},
    {"OpRotation", &LogicHero::OpRotation},
    {"OpStopRotation", &LogicHero::OpStopRotation},
    {"OpStop", &LogicHero::OpStop}, {"PauseLeftOp", &LogicHero::OpStop},
    {"SpeedMult", property(+[](LogicHero& self) { return self.mHeroData->mMultSpeed; },
                         +[](LogicHero& self, float mult) { self.mHeroData->SetMultSpeed(mult); })},
    {"handleCheckEnemy", method(&handleCheckEnemy)},
    {"mMoveDirect", property(&LogicHero::MoveDirect, &LogicHero::SetMoveDirect)}, {"SetMoveDirect", &LogicHero::SetMoveDirect},
    {"CanOp", property(&LogicHero::CanLogic, &LogicHero::SetCanLogic)},
    {"SetControllerEnable", method(&setColliderEnabled)},
    {"DragToPos", &LogicHero::DragToPos},
    {"HandleRadioHurt", &LogicHero::HandleRadioHurt},
    {"HandleHpLow", &LogicHero::HandleHpLow},
    {"HandleCollectExp", &LogicHero::HandleCollectExp},
    {"HanleMajorRevive", &LogicHero::HanleMajorRevive},
    {"AddRadioHp", &LogicHero::AddRadioHp},
    {"AddBloodHp", &LogicHero::AddBloodHp},
    {"SetHp", method([](LogicHero& self, int64_t hp) { self.mData->SetHP(hp); })},
    {"SetHalfHp", method([](LogicHero& self) { self.mData->SetHP(self.mData->mMaxHp / 4); })},  // a quarter, despite its name
    {"RecoverQi", method([](LogicHero& self, float ratio) { self.mHeroData->RecoverQiValue(ratio); })},
    {"GetRandomEnemey", &LogicHero::GetRandomEnemey},
    {"GetNearestEnemy", &LogicHero::GetNearestEnemy},
    {"RandomEnemyPos", property(&LogicHero::RandomEnemyPos)},
    {"GetNearestEnemyPos", &LogicHero::GetNearestEnemyPos},

    // Passive skills, and tables of functions that scripts add as such.
    {"mHurtActionLst", actionList<Event::Hurt>}, {"mSkillActionLst", actionList<Event::SkillUpdate>},
    {"mAddSkillActionLst", actionList<Event::SkillGained>},
    {"AddHurtAction", addsAction<Event::Hurt>}, {"GetHurtAction", findsAction<Event::Hurt>},
    {"AddSkillAction", addsAction<Event::SkillUsed, Event::SkillUpdate>}, {"RePlaceSkillAction", findsAction<Event::SkillUpdate>},
    {"AddAddSkillAction", addsAction<Event::SkillGained>}, {"RePlaceAddSkillAction", findsAction<Event::SkillGained>},
    {"AddOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type, const ScriptValue& table) {
         storeScriptAction(self.mActions, type, table);
     })},
    {"GetOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type) {
         return findStoredAction(self.mActions, type);
     })},
    {"CheckHaveOnceAction", method([](LogicHero& self, EPassiveSkillType type) {
         return findStoredAction(self.mActions, type).action != nullptr;
     })},
    {"handleHurtAction", method([](LogicHero& self, int32_t& damage) {
         self.mActions.notify(Event::Hurt, &PassiveAction::onHurt, damage);
     })},
    {"HandleUseSkillAction", method([](LogicHero& self, EAttackType attackType, EHeroSkillType type) {
         self.mActions.notify(Event::SkillUsed, &PassiveAction::onSkillUsed, attackType, type);
     })},
});
