#include "battle/units/logic_hero.h"

#include "battle/camera_mgr.h"
#include "battle/crowd/collide_and_slide.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/passives/script_actions.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "battle/models/unit_render.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/tell.h"
#include "platform/class_binding.h"

void LogicHero::onAwake() {
    LogicUnit::onAwake();
    mData = mHeroData.get();
    mHeroData->mActions = &mActions;
}

void LogicHero::initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) {
    mCfg = findRow<HeroConfig>(resid);
    mHeroData->initData(pos);
    mActions.clear();
    ClearSkills();
    mCanLogic = mCanLogicMove = mCanRecoverQi = true;
    mWenQuZhenYan = mWuQuZhenYan = false;
    mWenQuExtraBuffId = mWuQuExtraBuffId = 0;
    mResistDeathTimes = 0;
    mResistRecoverHp = mChumoAttackMult = 0;
    mInDash = mInOp = mInOpDirect = mSendDied = false;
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
    if (LogicUnit::onUpdate(dt) == UpdateResult::Over) return UpdateResult::Over;
    if (!mCanLogic) return UpdateResult::On;
    UnitHeroData& data = *mHeroData;
    if (data.mQiCd > 0)
        data.mQiCd -= dt;
    else if (mCanRecoverQi && intervalElapsed(data.mQiInterval, dt, 1))
        data.RecoverQiValue(data.mQiSpeed);
    mAddHpTime -= dt;
    updateSkill(dt);
    updateTurn(dt);
    if (mInOp && !mInDash && CanMove()) Move(data.Speed() * dt);
    return UpdateResult::On;
}

void LogicHero::Release() {
    ClearSkills();
    LogicUnit::Release();
}
void LogicHero::Dispose() {
    ClearSkills();
    LogicUnit::Dispose();
}
void LogicHero::onBuffsChanged() { raiseEvent(GameEvent::UpdateBuff); }

// ------------------------------------------------------------------ walking

void LogicHero::OpMove(float dx, float dy) {
    if (!mCanLogic || mInDash) return;
    SetFloat(EAnimParametor::Speed, 1);
    if (!CanMove()) return;
    mMoveDirect = normalise({dx, 0, dy});
    calacDir();
    mInOp = true;
}
void LogicHero::Move(float length) { MoveOffset(mMoveDirect, length, true); }
void LogicHero::MoveOffset(Vec3 offset, float len, bool) {
    SetPos(collideAndSlide(Pos(), offset, len));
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

// ------------------------------------------------------------------ hits and healing

void LogicHero::HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, DamageNumber number) {
    if (mInvincible || Die()) return;
    if (mInDash) hurt = toInt(roundEven(mDashHurtRadio * static_cast<float>(hurt)));
    applyDamage(hurt, skillId, attackType, number);
}
void LogicHero::HandleRadioHurt(float ratio, EAttackType attackType, DamageNumber number) {
    int32_t hurt = scaled(ratio, mData->mMaxHp);
    if (!mInvincible && !Die()) applyDamage(hurt, 0, attackType, number);
}

void LogicHero::applyDamage(int32_t& hurt, int32_t skillId, EAttackType attackType, DamageNumber number) {
    mActions.notify(PassiveActions::Hurt, &PassiveAction::onHurt, hurt);
    if (hurt < 1) return;
    mLastHurtSkill = skillId;
    LogicUnit::HandleHited(hurt, skillId, attackType, number);
    MapUIMgr::GetInstance().AddHurtUI(std::max(number, DamageNumber::OnHero), hurt, GetUIPoint(0)->position());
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
    PlayRecoverHpEffect(HealEffect::Much);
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

/// `hp` becomes what he made of it.
static void heal(LogicHero& hero, int32_t& hp) {
    constexpr int32_t Healed = 10027;
    const int64_t before = hero.mData->HP();
    hero.mData->RecoverHp(hp);
    if (hero.mData->HP() > before) spawnEffectOn(hero, Healed);
}
void LogicHero::AddHp(int32_t hp) {
    heal(*this, hp);
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(0)->position());
}
/// Shows what he was given, not what it became.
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
    PlayRecoverHpEffect(HealEffect::Little);
}
/// What heals little by little shows it ten times a second at most.
void LogicHero::PlayRecoverHpEffect(HealEffect kind) {
    if (kind == HealEffect::Much) spawnEffectOn(*this, HeroConst::BigRecoverHpEffectId);
    if (kind != HealEffect::Little || mAddHpTime > 0) return;
    spawnEffectOn(*this, HeroConst::SmallRecoverHpEffectId);
    mAddHpTime = 0.1f;
}

void LogicHero::AddBuffEffect(int32_t id) {
    if (id < 1) return;
    const auto shown = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (shown == mBuffEffects.end())
        mBuffEffects.push_back({id, 1, spawnEffectOn(*this, id)});
    else
        ++shown->mReferCount;
}
void LogicHero::RemoveBuffEffect(int32_t id) {
    const auto shown = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (shown == mBuffEffects.end() || --shown->mReferCount > 0) return;
    if (EffectItem* const effect = shown->mEffect.get()) effect->Release();
    mBuffEffects.erase(shown);
}

// ------------------------------------------------------------------ whom he aims at

/// A boss before all others, then one of those around him, and somebody rather than nobody.
template <class Choose>
LogicMonster* LogicHero::chooseEnemy(Choose choose) const {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (units.mSpawner.mInBoss) return units.GetBoss();
    std::array<const Agent*, 20> near;
    const int32_t count = units.mCrowd.findNearest({Pos().x, Pos().z}, 10, near);
    LogicMonster* const known = count > 0 ? units.GetMonster(near[size_t(choose(count))]->mUid) : nullptr;
    return known ? known : units.GetOneMonster();
}
LogicMonster* LogicHero::GetRandomEnemey() const {
    return chooseEnemy([](int32_t count) { return Utils::Random(0, count - 1); });
}
LogicMonster* LogicHero::GetNearestEnemy(int32_t index) const {
    return chooseEnemy([index](int32_t count) { return index > 0 && index < count ? index : 0; });
}
Vec3 LogicHero::aimPos(const LogicMonster* monster) const { return monster ? monster->Pos() : Pos() + mDirect * 4; }

/// Scripts see what he holds; it goes when he gives it up.
template <auto List>
static auto refsTo(LogicHero& hero) {
    std::vector<Ref<std::decay_t<decltype(*(hero.*List)[0])>>> held;
    for (const auto& one : hero.*List) held.emplace_back(one.get());
    return held;
}

using Moment = PassiveActions::PassiveEvent;
template <Moment... Moments>
static constexpr auto addsAction = method([](LogicHero& self, const ScriptValue& table) { addScriptAction(self.mActions, table, {Moments...}); });
template <Moment Of>
static constexpr auto findsAction = method([](LogicHero& self, EPassiveSkillType type) { return findAction(self.mActions, Of, type); });

/// Who is near enough to see him strikes him.
static void handleCheckEnemy(LogicHero& self, int32_t uid) {
    const LogicMonster* const monster = UnitMgr::GetInstance().GetMonster(uid);
    if (!monster || monster->Die()) return;
    int32_t hurt = monster->mData->Attack();
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hurt, self.GetUIPoint(0)->position());
    self.HandleHited(hurt, 0, EAttackType::Common, DamageNumber::Hit);
}

static ClassBinding<LogicHero, LogicUnit> logicHero("LogicHero", {
    {"mRender", &LogicHero::mRender},
    {"mCfg", &LogicHero::mCfg},
    {"mHeroData", property(+[](LogicHero& self) { return self.mHeroData.get(); })},
    {"mPassiveSkillLst", property(&refsTo<&LogicHero::mPassiveSkillLst>)},
    {"mSkillCdTime", &LogicHero::mSkillCdTime},
    {"mInDash", &LogicHero::mInDash},
    {"mDashSkill", property(+[](LogicHero& self) { return self.mDashSkill.get(); })},
    {"mSkillDataLst", property(&refsTo<&LogicHero::mSkillDataLst>)}, {"SkillDataLst", property(&refsTo<&LogicHero::mSkillDataLst>)},
    {"mSkillLst", property(+[](LogicHero& self) { return self.mSkillLst.all(); })},
    {"mSectSkillLst", &LogicHero::mSectSkillLst},
    {"mSectPassiveSkillLst", &LogicHero::mSectPassiveSkillLst}, {"SectPassiveDataLst", &LogicHero::mSectPassiveSkillLst},
    {"mDefaultSkillId", &LogicHero::mDefaultSkillId},
    {"mBloodTotalHp", &LogicHero::mBloodTotalHp},
    {"mCanRecoverQi", &LogicHero::mCanRecoverQi},
    {"mDashHurtRadio", &LogicHero::mDashHurtRadio},
    {"mLastHurtSkill", &LogicHero::mLastHurtSkill},
    {"mResistDeathTimes", &LogicHero::mResistDeathTimes},
    {"mResistRecoverHp", &LogicHero::mResistRecoverHp},
    {"mResistEffect", &LogicHero::mResistEffect},
    {"mRedWarning", property(&LogicHero::IsHpLow)},
    {"SkillCdTime", &LogicHero::mSkillCdTime}, {"SetSkillCdTime", method([](LogicHero& self, float time) { self.mSkillCdTime = time; })},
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
    {"createPositiveSkillData", method([](LogicHero& self, const RecordPtr<PositiveSkillCfgItem>& row) { return self.createPositiveSkillData(row); })},
    {"createPassiveSkillData", method([](LogicHero& self, const RecordPtr<PassiveSkillCfgItem>& row) { return self.createPassiveSkillData(row); })},
    {"CreateSkill", method([](LogicHero& self, int32_t index) { self.UseSkill(index); })},
    {"CreateSkill", method([](LogicHero& self, const RecordPtr<PositiveSkillCfgItem>& row) { return self.CreateSkill(row->id); })},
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
    {"SetHalfHp", method([](LogicHero& self) { self.mData->SetHP(self.mData->mMaxHp / 4); })},
    {"RecoverQi", method([](LogicHero& self, float ratio) { self.mHeroData->RecoverQiValue(ratio); })},
    {"GetRandomEnemey", &LogicHero::GetRandomEnemey},
    {"GetNearestEnemy", &LogicHero::GetNearestEnemy},
    {"RandomEnemyPos", property(&LogicHero::RandomEnemyPos)},
    {"GetNearestEnemyPos", &LogicHero::GetNearestEnemyPos},

    // Tables of functions that wait as passive skills do.
    {"AddHurtAction", addsAction<Moment::Hurt>}, {"GetHurtAction", findsAction<Moment::Hurt>},
    {"AddSkillAction", addsAction<Moment::SkillUsed, Moment::SkillUpdate>}, {"RePlaceSkillAction", findsAction<Moment::SkillUsed>},
    {"AddAddSkillAction", addsAction<Moment::SkillGained>}, {"RePlaceAddSkillAction", findsAction<Moment::SkillGained>},
    {"AddOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type, const ScriptValue& table) {
         storeScriptAction(self.mActions, type, table);
     })},
    {"GetOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type) { return findStoredAction(self.mActions, type); })},
    {"CheckHaveOnceAction", method([](LogicHero& self, EPassiveSkillType type) { return findStoredAction(self.mActions, type).action != nullptr; })},
    {"handleHurtAction", method([](LogicHero& self, int32_t& hurt) { self.mActions.notify(Moment::Hurt, &PassiveAction::onHurt, hurt); })},
    {"HandleUseSkillAction", method([](LogicHero& self, EAttackType school, EHeroSkillType type) {
         self.mActions.notify(Moment::SkillUsed, &PassiveAction::onSkillUsed, school, type);
     })},
});
