#include "battle/units/logic_hero.h"

#include "battle/camera_mgr.h"
#include "battle/crowd/walking.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/passives/script_actions.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_node.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/tell.h"
#include "platform/class_table.h"

void LogicHero::onAwake() {
    LogicUnit::onAwake();
    mData = mHeroData.get();
    mHeroData->mActions = &mActions;
}

void LogicHero::initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) {
    mCfg = rowOf<HeroConfig>(resid);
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
    Rotation(directionAt(-50 * Radian));
    mMoveDirect = mDirect;
    SetPos(pos);
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->BindMajor(*this);
    initSkills();
}

static void setTouchable(LogicHero& hero, bool on) {
    if (Collider* const body = hero.object().get<Collider>()) body->setEnabled(on);
}
void LogicHero::Show() {
    if (mRender) mRender->SetUnit(this);
    setTouchable(*this, true);
}

UnitNode* LogicHero::Render() const { return mRender.get(); }

Run LogicHero::onUpdate(float dt) {
    if (LogicUnit::onUpdate(dt) == Run::Over) return Run::Over;
    if (!mCanLogic) return Run::On;
    UnitHeroData& data = *mHeroData;
    if (data.mQiCd > 0)
        data.mQiCd -= dt;
    else if (mCanRecoverQi && due(data.mQiInterval, dt, 1))
        data.RecoverQiValue(data.mQiSpeed);
    mAddHpTime -= dt;
    updateSkill(dt);
    turn(dt);
    if (mInOp && !mInDash && CanMove()) Move(data.Speed() * dt);
    return Run::On;
}

void LogicHero::Release() {
    ClearSkills();
    LogicUnit::Release();
}
void LogicHero::Dispose() {
    ClearSkills();
    LogicUnit::Dispose();
}
void LogicHero::buffsChanged() { tell(GameEvent::UpdateBuff); }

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
    SetPos(walked(Pos(), offset, len));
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

void LogicHero::HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, HurtNumber number) {
    if (mInvincible || Die()) return;
    if (mInDash) hurt = toInt(roundEven(mDashHurtRadio * static_cast<float>(hurt)));
    takeHit(hurt, skillId, attackType, number);
}
void LogicHero::HandleRadioHurt(float ratio, EAttackType attackType, HurtNumber number) {
    int32_t hurt = part(ratio, mData->mMaxHp);
    if (!mInvincible && !Die()) takeHit(hurt, 0, attackType, number);
}

void LogicHero::takeHit(int32_t& hurt, int32_t skillId, EAttackType attackType, HurtNumber number) {
    mActions.tell(PassiveActions::Hurt, &PassiveAction::onHurt, hurt);
    if (hurt < 1) return;
    mLastHurtSkill = skillId;
    LogicUnit::HandleHited(hurt, skillId, attackType, number);
    MapUIMgr::GetInstance().AddHurtUI(std::max(number, HurtNumber::OnHero), hurt, GetUIPoint(0)->position());
    if (Die() && mResistDeathTimes > 0) resistDeath();
    const int32_t audio = Die() ? mCfg->dieAudio : mCfg->hitaudio;
    if (audio > 0) PlayAudio(audio);
    if (Die())
        SetTrigger(EAnimParametor::Die);
    else
        showOn(*this, mCfg->hiteffect);
}
void LogicHero::resistDeath() {
    --mResistDeathTimes;
    SetDie(false);
    RecoverRatioHp(mResistRecoverHp);
    PlayRecoverHpEffect(Recovery::Much);
    showOn(*this, mResistEffect);
}

void LogicHero::HandleHpLow(int32_t hp) {
    mData->SetHP(sum(mData->HP(), -int64_t{hp}));
    if (mData->HP() <= 0) {
        mData->mDie = false;
        mData->mHp = 1;
    }
    MapUIMgr::GetInstance().AddHurtUI(HurtNumber::Hit, hp, GetUIPoint(0)->position());
}

/// `hp` becomes what he made of it.
static void heal(LogicHero& hero, int32_t& hp) {
    constexpr int32_t Healed = 10027;
    const int64_t before = hero.mData->HP();
    hero.mData->RecoverHp(hp);
    if (hero.mData->HP() > before) showOn(hero, Healed);
}
void LogicHero::AddHp(int32_t hp) {
    heal(*this, hp);
    MapUIMgr::GetInstance().AddHurtUI(HurtNumber::Healing, hp, GetUIPoint(0)->position());
}
/// Shows what he was given, not what it became.
void LogicHero::RecoverHp(int32_t hp) {
    MapUIMgr::GetInstance().AddHurtUI(HurtNumber::Healing, hp, GetUIPoint(1)->position());
    heal(*this, hp);
}
void LogicHero::AddBloodHp(int32_t hp) {
    if (Die()) return;
    const int64_t before = mData->HP();
    mData->RecoverHp(hp);
    addTo(mBloodTotalHp, hp);
    if (mData->HP() > before) MapUIMgr::GetInstance().AddHurtUI(HurtNumber::Healing, hp, GetUIPoint(0)->position());
    PlayRecoverHpEffect(Recovery::Little);
}
/// What heals little by little shows it ten times a second at most.
void LogicHero::PlayRecoverHpEffect(Recovery kind) {
    if (kind == Recovery::Much) showOn(*this, HeroConst::BigRecoverHpEffectId);
    if (kind != Recovery::Little || mAddHpTime > 0) return;
    showOn(*this, HeroConst::SmallRecoverHpEffectId);
    mAddHpTime = 0.1f;
}

void LogicHero::AddBuffEffect(int32_t id) {
    if (id < 1) return;
    const auto shown = std::ranges::find(mBuffEffects, id, &BuffEffectData::mId);
    if (shown == mBuffEffects.end())
        mBuffEffects.push_back({id, 1, showOn(*this, id)});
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
LogicMonster* LogicHero::enemy(Choose choose) const {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (units.mWaves.mInBoss) return units.GetBoss();
    std::array<const Agent*, 20> near;
    const int32_t count = units.mCrowd.near({Pos().x, Pos().z}, 10, near);
    LogicMonster* const known = count > 0 ? units.GetMonster(near[size_t(choose(count))]->mUid) : nullptr;
    return known ? known : units.GetOneMonster();
}
LogicMonster* LogicHero::GetRandomEnemey() const {
    return enemy([](int32_t count) { return Utils::Random(0, count - 1); });
}
LogicMonster* LogicHero::GetNearestEnemy(int32_t index) const {
    return enemy([index](int32_t count) { return index > 0 && index < count ? index : 0; });
}
Vec3 LogicHero::posOf(const LogicMonster* monster) const { return monster ? monster->Pos() : Pos() + mDirect * 4; }

/// Scripts see what he holds; it goes when he gives it up.
template <auto List>
static auto heldIn(LogicHero& hero) {
    std::vector<Ref<std::decay_t<decltype(*(hero.*List)[0])>>> held;
    for (const auto& one : hero.*List) held.emplace_back(one.get());
    return held;
}

using Moment = PassiveActions::Moment;
template <Moment... Moments>
static constexpr auto addsAction = method([](LogicHero& self, const ScriptValue& table) { addScriptAction(self.mActions, table, {Moments...}); });
template <Moment Of>
static constexpr auto findsAction = method([](LogicHero& self, EPassiveSkillType type) { return findAction(self.mActions, Of, type); });

/// Who is near enough to see him strikes him.
static void handleCheckEnemy(LogicHero& self, int32_t uid) {
    const LogicMonster* const monster = UnitMgr::GetInstance().GetMonster(uid);
    if (!monster || monster->Die()) return;
    int32_t hurt = monster->mData->Attack();
    MapUIMgr::GetInstance().AddHurtUI(HurtNumber::Healing, hurt, self.GetUIPoint(0)->position());
    self.HandleHited(hurt, 0, EAttackType::Common, HurtNumber::Hit);
}

static Define<LogicHero, LogicUnit> logicHero("LogicHero", {
    {"mRender", &LogicHero::mRender},
    {"mCfg", &LogicHero::mCfg},
    {"mHeroData", getter(+[](LogicHero& self) { return self.mHeroData.get(); })},
    {"mPassiveSkillLst", getter(&heldIn<&LogicHero::mPassiveSkillLst>)},
    {"mSkillCdTime", &LogicHero::mSkillCdTime},
    {"mInDash", &LogicHero::mInDash},
    {"mDashSkill", getter(+[](LogicHero& self) { return self.mDashSkill.get(); })},
    {"mSkillDataLst", getter(&heldIn<&LogicHero::mSkillDataLst>)}, {"SkillDataLst", getter(&heldIn<&LogicHero::mSkillDataLst>)},
    {"mSkillLst", getter(+[](LogicHero& self) { return self.mSkillLst.all(); })},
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
    {"mRedWarning", getter(&LogicHero::IsLow)},
    {"SkillCdTime", &LogicHero::mSkillCdTime}, {"SetSkillCdTime", method([](LogicHero& self, float time) { self.mSkillCdTime = time; })},
    {"mChumoAttackMult", &LogicHero::mChumoAttackMult},
    {"ChuMoAttackMult", getter(+[](LogicHero& self) { return std::exchange(self.mChumoAttackMult, 0.0f); },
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
    {"createPositiveSkillData", method([](LogicHero& self, const Kept<PositiveSkillCfgItem>& row) { return self.createPositiveSkillData(row); })},
    {"createPassiveSkillData", method([](LogicHero& self, const Kept<PassiveSkillCfgItem>& row) { return self.createPassiveSkillData(row); })},
    {"CreateSkill", method([](LogicHero& self, int32_t index) { self.UseSkill(index); })},
    {"CreateSkill", method([](LogicHero& self, const Kept<PositiveSkillCfgItem>& row) { return self.CreateSkill(row->id); })},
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
    {"SpeedMult", getter(+[](LogicHero& self) { return self.mHeroData->mMultSpeed; },
                         +[](LogicHero& self, float mult) { self.mHeroData->SetMultSpeed(mult); })},
    {"handleCheckEnemy", method(&handleCheckEnemy)},
    {"mMoveDirect", getter(&LogicHero::MoveDirect, &LogicHero::SetMoveDirect)}, {"SetMoveDirect", &LogicHero::SetMoveDirect},
    {"CanOp", getter(&LogicHero::CanLogic, &LogicHero::SetCanLogic)},
    {"SetControllerEnable", method(&setTouchable)},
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
    {"RandomEnemyPos", getter(&LogicHero::RandomEnemyPos)},
    {"GetNearestEnemyPos", &LogicHero::GetNearestEnemyPos},

    // Tables of functions that wait as passive skills do.
    {"AddHurtAction", addsAction<Moment::Hurt>}, {"GetHurtAction", findsAction<Moment::Hurt>},
    {"AddSkillAction", addsAction<Moment::SkillUsed, Moment::SkillUpdate>}, {"RePlaceSkillAction", findsAction<Moment::SkillUsed>},
    {"AddAddSkillAction", addsAction<Moment::SkillGained>}, {"RePlaceAddSkillAction", findsAction<Moment::SkillGained>},
    {"AddOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type, const ScriptValue& table) {
         rememberScriptAction(self.mActions, type, table);
     })},
    {"GetOnceChangeAction", method([](LogicHero& self, EPassiveSkillType type) { return rememberedAction(self.mActions, type); })},
    {"CheckHaveOnceAction", method([](LogicHero& self, EPassiveSkillType type) { return rememberedAction(self.mActions, type).action != nullptr; })},
    {"handleHurtAction", method([](LogicHero& self, int32_t& hurt) { self.mActions.tell(Moment::Hurt, &PassiveAction::onHurt, hurt); })},
    {"HandleUseSkillAction", method([](LogicHero& self, EAttackType school, EHeroSkillType type) {
         self.mActions.tell(Moment::SkillUsed, &PassiveAction::onSkillUsed, school, type);
     })},
});
