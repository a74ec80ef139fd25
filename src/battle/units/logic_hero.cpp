#include "battle/units/logic_hero.h"

#include "battle/camera_mgr.h"
#include "battle/game_mgr.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_node.h"
#include "foundation/notify_mgr.h"
#include "platform/class_table.h"

void LogicHero::awake() {
    LogicUnit::awake();
    mData = mHeroData.get();
    mHeroData->mActions = &mActions;
}

void LogicHero::initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) {
    mCfg = rowOf<HeroConfig>(resid);
    mHeroData->initData(pos);
    mActions.clear();
    clearSkills();
    mCanLogic = mCanRecoverQi = true;
    mInDash = mInOp = mInOpDirect = mSendDied = false;
    mDashHurtRadio = 1;
    mSkillCdTime = 1;
    LogicUnit::initData(uid, resid, pos, op);
    if (mRender) mRender->SetUnit(this);
    if (Transform* ring = transform().find("ring")) ring->object().setActive(true);
    Rotation(directionAt(-50 * Radian));
    mMoveDirect = mDirect;
    SetPos(pos);
    if (auto* camera = CameraMgr::GetInstance().Controller()) camera->BindMajor(*this);
    if (mCfg->dashSkill > 0) addPositive(mCfg->dashSkill);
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
    updateSkill(dt);
    turn(dt);
    if (mInOp && !mInDash && CanMove()) Move(data.Speed() * dt);
    return Run::On;
}

void LogicHero::clearSkills() {
    mSkillLst.clear();
    mSkillDataLst.clear();
    mPassiveSkillLst.clear();
    mDashSkill.reset();
}
void LogicHero::Release() {
    clearSkills();
    LogicUnit::Release();
}
void LogicHero::Dispose() {
    clearSkills();
    LogicUnit::Dispose();
}
void LogicHero::buffsChanged() { NotifyMgr::GetInstance().SendMsg(GameEvent::UpdateBuff); }

// ------------------------------------------------------------------ walking

void LogicHero::OpMove(float dx, float dy) {
    if (!mCanLogic || mInDash) return;
    SetFloat(EAnimParametor::Speed, 1);
    if (!CanMove()) return;
    mMoveDirect = normalise({dx, 0, dy});
    mInOp = true;
}
void LogicHero::Move(float length) { MoveOffset(mMoveDirect, length, true); }
/// Before a wall he slides along it, where there is room.
void LogicHero::MoveOffset(Vec3 offset, float len, bool) {
    constexpr float Room = 0.5f;
    const auto isFree = [&](Vec3 way) {
        Hit wall;
        return length(way) > 0.01f && rayCast(Pos() + Up * Room, normalise(way), len + Room, GameConsts::heroMoveMask, {&wall, 1}) == 0;
    };
    for (const Vec3 way : {offset, Vec3{offset.x, 0, 0}, Vec3{0, 0, offset.z}}) {
        if (!isFree(way)) continue;
        SetPos(Pos() + way * len);
        if (auto* camera = CameraMgr::GetInstance().Controller()) camera->BeginMove(Pos());
        return;
    }
}
void LogicHero::SetPos(Vec3 pos) {
    LogicUnit::SetPos(pos);
    MapMgr::GetInstance().UpdateMajorPos(pos);
}

// ------------------------------------------------------------------ hits and healing

void LogicHero::HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, int32_t uiType) {
    if (mInvincible) return;
    if (mInDash) hurt = static_cast<int32_t>(roundEven(mDashHurtRadio * static_cast<float>(hurt)));
    mActions.tell(PassiveActions::Hurt, &PassiveAction::onHurt, hurt);
    if (hurt < 1) return;
    LogicUnit::HandleHited(hurt, skillId, attackType, uiType);
    MapUIMgr::GetInstance().AddHurtUI(uiType < 4 ? 3 : uiType, hurt, GetUIPoint(0)->position());
    const int32_t audio = Die() ? mCfg->dieAudio : mCfg->hitaudio;
    if (audio > 0) PlayAudio(audio);
    if (Die())
        SetTrigger(EAnimParametor::Die);
    else
        showOn(*this, mCfg->hiteffect);
}

void LogicHero::HandleHpLow(int32_t hp) {
    mData->SetHP(mData->HP() - hp);
    if (mData->HP() <= 0) {
        mData->mDie = false;
        mData->mHp = 1;
    }
    MapUIMgr::GetInstance().AddHurtUI(1, hp, GetUIPoint(0)->position());
}

void LogicHero::AddHp(int32_t hp) {
    const int64_t before = mData->HP();
    mData->RecoverHp(hp);
    if (mData->HP() > before) showOn(*this, 10027);
    MapUIMgr::GetInstance().AddHurtUI(4, hp, GetUIPoint(0)->position());
}
void LogicHero::AddBloodHp(int32_t hp) {
    if (Die()) return;
    const int64_t before = mData->HP();
    mData->RecoverHp(hp);
    mBloodTotalHp += hp;
    if (mData->HP() > before) MapUIMgr::GetInstance().AddHurtUI(4, hp, GetUIPoint(0)->position());
    PlayRecoverHpEffect(1);
}

// ------------------------------------------------------------------ skills

void LogicHero::AddSkill(int32_t id) {
    const std::shared_ptr<SkillCfgItem> skill = rowOf<SkillConfig>(id);
    if (!skill) throw ArgumentError("there is no skill " + std::to_string(id));
    skill->passive ? addPassive(id) : addPositive(id);
    mActions.tell(PassiveActions::SkillGained, &PassiveAction::onSkillGained, *skill);
}

/// A kind without a class gives no skill.
void LogicHero::addPositive(int32_t id) {
    const std::shared_ptr<PositiveSkillCfgItem> cfg = rowOf<PositiveSkillConfig>(id);
    if (!cfg) throw ArgumentError("there is no positive skill " + std::to_string(id));
    New<PositiveSkillData> slot = Kinds<PositiveSkillData>::make(cfg->type);
    if (!slot) return;
    const bool isDash = cfg->type == static_cast<int32_t>(EHeroSkillType::Dash);
    slot->initData(cfg, *this, isDash ? -1 : static_cast<int32_t>(mSkillDataLst.size()));
    if (isDash)
        mDashSkill = std::move(slot);
    else
        mSkillDataLst.push_back(std::move(slot));
    if (!isDash) GameMgr::GetInstance().AddSkillBattleData(*mSkillDataLst.back());
}
/// A higher level takes the place of the one before it.
void LogicHero::addPassive(int32_t id) {
    const std::shared_ptr<PassiveSkillCfgItem> cfg = rowOf<PassiveSkillConfig>(id);
    if (!cfg) throw ArgumentError("there is no passive skill " + std::to_string(id));
    const auto held = std::ranges::find(mPassiveSkillLst, cfg->type, [](const auto& row) { return row->type; });
    if (cfg->replace && held != mPassiveSkillLst.end())
        *held = cfg;
    else
        mPassiveSkillLst.push_back(cfg);
    learnPassive(*this, cfg);
}

PositiveSkillData* LogicHero::GetSkill(int32_t id) const {
    if (mDashSkill && mDashSkill->mCfg->id == id) return mDashSkill.get();
    const auto found = std::ranges::find(mSkillDataLst, id, [](const auto& slot) { return slot->mCfg->id; });
    return found == mSkillDataLst.end() ? nullptr : found->get();
}

HeroSkillBase* LogicHero::addCast(New<HeroSkillBase> cast, int32_t id) {
    const auto row = rowOf<PositiveSkillConfig>(id);
    if (!row) return nullptr;
    cast->InitData(*this, row);
    return &mSkillLst.add(std::move(cast));
}

void LogicHero::UseDashSkill() {
    if (!mCanLogic || Die() || GameMgr::GetInstance().mPauseGame || !mDashSkill || !mDashSkill->CheckCanUse()) return;
    mDashSkill->beginUse();
    mSkillLst.add(mDashSkill->CreateSkill());
}

void LogicHero::updateSkill(float dt) {
    if (mSkillCdTime > 0) mSkillCdTime -= dt;
    if (mDashSkill) mDashSkill->onUpdate(dt);
    for (size_t i = 0; i < mSkillDataLst.size(); ++i) {  // a use may bring him another one
        PositiveSkillData& slot = *mSkillDataLst[i];
        slot.onUpdate(dt);
        if (!slot.mCanUse || !slot.CheckCanUse() || mSkillCdTime > 0) continue;
        SetInteger(EAnimParametor::SkillValue, slot.mIndex);
        SetTrigger(EAnimParametor::Skill);
        slot.beginUse();
        startRoutine(*this, fire(&slot));
    }
    mSkillLst.step(dt);
    mActions.tell(PassiveActions::SkillUpdate, &PassiveAction::onSkillUpdate, dt);
}

/// The motion comes first; then one cast, or with luck several, one after the other.
Routine LogicHero::fire(Ref<PositiveSkillData> slot) {
    co_yield Seconds(static_cast<float>(mCfg->skillDelay) / 1000);
    const int32_t count = slot ? slot->castsOfOneUse() : 0;
    for (int32_t i = 0; i < count && slot; ++i) {
        mSkillLst.add(slot->CreateSkill());
        if (i + 1 < count) co_yield Seconds(static_cast<float>(slot->mCfg->multinternval) / 1000);
    }
}

// ------------------------------------------------------------------ whom he aims at

/// A boss before all others, then one of those around him, and somebody rather than nobody.
template <class Choose>
LogicMonster* LogicHero::enemy(Choose choose) const {
    const UnitMgr& units = UnitMgr::GetInstance();
    if (units.mInBoss) return units.GetBoss();
    std::array<const Agent*, 20> near;
    const int32_t count = units.mCrowd.near({Pos().x, Pos().z}, 10, near);
    LogicMonster* const known = count > 0 ? units.GetMonster(near[size_t(choose(count))]->mUid) : nullptr;
    return known ? known : units.GetOneMonster();
}
LogicMonster* LogicHero::GetRandomEnemey() const {
    return enemy([](int32_t count) { return Utils::Random(0, count - 1); });
}
LogicMonster* LogicHero::GetNearestEnemy(int32_t index) const {
    return enemy([index](int32_t count) { return index < count ? index : 0; });
}
Vec3 LogicHero::posOf(const LogicMonster* monster) const { return monster ? monster->Pos() : Pos() + mDirect * 4; }

static Define<LogicHero, LogicUnit> logicHero("LogicHero", {
    {"mRender", &LogicHero::mRender},
    {"mCfg", &LogicHero::mCfg},
    {"mHeroData", getter(+[](LogicHero& self) { return self.mHeroData.get(); })},
    {"mPassiveSkillLst", &LogicHero::mPassiveSkillLst},
    {"mSkillCdTime", &LogicHero::mSkillCdTime},
    {"mInDash", &LogicHero::mInDash},
    {"mDashSkill", getter(+[](LogicHero& self) { return self.mDashSkill.get(); })},
    {"SkillDataLst", getter(+[](LogicHero& self) {
         std::vector<Ref<PositiveSkillData>> slots;
         for (const auto& slot : self.mSkillDataLst) slots.emplace_back(slot.get());
         return slots;
     })},
    {"AddSkill", &LogicHero::AddSkill},
    {"GetSkill", &LogicHero::GetSkill},
    {"UseDashSkill", &LogicHero::UseDashSkill},
    {"OpMove", &LogicHero::OpMove},
    {"OpStop", &LogicHero::OpStop},
    {"HandleHpLow", &LogicHero::HandleHpLow},
    {"GetRandomEnemey", &LogicHero::GetRandomEnemey},
    {"GetNearestEnemy", &LogicHero::GetNearestEnemy},
});
