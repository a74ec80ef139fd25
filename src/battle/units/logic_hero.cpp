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
#include "foundation/notify_mgr.h"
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
    if (LogicUnit::onUpdate(dt) == UpdateResult::Finished) return UpdateResult::Finished;
    if (!mCanLogic) return UpdateResult::Continue;
    UnitHeroData& data = *mHeroData;
    if (data.mQiCd > 0)
        data.mQiCd -= dt;
    else if (mCanRecoverQi && intervalElapsed(data.mQiInterval, dt, 1))
        data.RecoverQiValue(data.mQiSpeed);
    mAddHpTime -= dt;
    updateSkill(dt);
    updateTurn(dt);
    if (mInOp && !mInDash && CanMove()) Move(data.Speed() * dt);
    return UpdateResult::Continue;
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

void LogicHero::HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) {
    if (mInvincible || Die()) return;
    if (mInDash) damage = toInt(roundEven(mDashHurtRadio * static_cast<float>(damage)));
    applyDamage(damage, skillId, attackType, number);
}
void LogicHero::HandleRadioHurt(float ratio, EAttackType attackType, DamageNumber number) {
    int32_t damage = scaled(ratio, mData->mMaxHp);
    if (!mInvincible && !Die()) applyDamage(damage, 0, attackType, number);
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
    constexpr int32_t HealedEffect = 10027;
    const int64_t before = hero.mData->HP();
    hero.mData->RecoverHp(hp);
    if (hero.mData->HP() > before) spawnEffectOn(hero, HealedEffect);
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
    const auto entry = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (entry == mBuffEffects.end())
        mBuffEffects.push_back({id, 1, spawnEffectOn(*this, id)});
    else
        ++entry->mReferCount;
}
void LogicHero::RemoveBuffEffect(int32_t id) {
    const auto entry = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (entry == mBuffEffects.end() || --entry->mReferCount > 0) return;
    if (EffectItem* const effect = entry->mEffect.get()) effect->Release();
    mBuffEffects.erase(entry);
}

// ------------------------------------------------------------------ targets

/// Returns a boss during a boss fight, otherwise one of the 20 nearest monsters within 10 m, otherwise any living monster.
template <class Choose>
LogicMonster* LogicHero::chooseEnemy(Choose choose) const {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (units.mSpawner.mInBoss) return units.GetBoss();
    std::array<const Agent*, 20> near;
    const int32_t count = units.mCrowd.findNearest({Pos().x, Pos().z}, 10, near);
    LogicMonster* const monster = count > 0 ? units.GetMonster(near[size_t(choose(count))]->mUid) : nullptr;
    return monster ? monster : units.GetOneMonster();
}
LogicMonster* LogicHero::GetRandomEnemey() const {
    return chooseEnemy([](int32_t count) { return Utils::Random(0, count - 1); });
}
LogicMonster* LogicHero::GetNearestEnemy(int32_t index) const {
    return chooseEnemy([index](int32_t count) { return index > 0 && index < count ? index : 0; });
}
Vec3 LogicHero::aimPos(const LogicMonster* monster) const { return monster ? monster->Pos() : Pos() + mDirect * 4; }

/// References to the elements of a list, for scripts. They become null when the hero loses the element.
template <auto List>
static auto refsTo(LogicHero& hero) {
    std::vector<Ref<std::decay_t<decltype(*(hero.*List)[0])>>> refs;
    for (const auto& element : hero.*List) refs.emplace_back(element.get());
    return refs;
}

using Event = PassiveActions::PassiveEvent;
template <Event... Events>
static constexpr auto addsAction = method([](LogicHero& self, const ScriptValue& table) { addScriptAction(self.mActions, table, {Events...}); });
template <Event Of>
static constexpr auto findsAction = method([](LogicHero& self, EPassiveSkillType type) { return findAction(self.mActions, Of, type); });
template <Event Of>
static constexpr auto actionList = property(+[](LogicHero& self) { return listActions(self.mActions, {Of}); });

/// For scripts: hits the hero with the attack of the monster `uid`, if that is alive.
static void handleCheckEnemy(LogicHero& self, int32_t uid) {
    const LogicMonster* const monster = UnitMgr::GetInstance().GetMonster(uid);
    if (!monster || monster->Die()) return;
    int32_t damage = monster->mData->Attack();
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, damage, self.GetUIPoint(0)->position());
    self.HandleHited(damage, 0, EAttackType::Common, DamageNumber::Hit);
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

    // Passive skills, and tables of functions that scripts add as such.
    {"mHurtActionLst", actionList<Event::Hurt>}, {"mSkillActionLst", actionList<Event::SkillUpdate>},
    {"mAddSkillActionLst", actionList<Event::SkillGained>},
    {"AddHurtAction", addsAction<Event::Hurt>}, {"GetHurtAction", findsAction<Event::Hurt>},
    {"AddSkillAction", addsAction<Event::SkillUsed, Event::SkillUpdate>}, {"RePlaceSkillAction", findsAction<Event::SkillUpdate>},
    {"AddAddSkillAction", addsAction<Event::SkillGained>}, {"RePlaceAddSkillAction", findsAction<Event::SkillGained>},
    {"AddOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type, const ScriptValue& table) {
         storeScriptAction(self.mActions, type, table);
     })},
    {"GetOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type) { return findStoredAction(self.mActions, type); })},
    {"CheckHaveOnceAction", method([](LogicHero& self, EPassiveSkillType type) { return findStoredAction(self.mActions, type).action != nullptr; })},
    {"handleHurtAction", method([](LogicHero& self, int32_t& damage) { self.mActions.notify(Event::Hurt, &PassiveAction::onHurt, damage); })},
    {"HandleUseSkillAction", method([](LogicHero& self, EAttackType attackType, EHeroSkillType type) {
         self.mActions.notify(Event::SkillUsed, &PassiveAction::onSkillUsed, attackType, type);
     })},
});
