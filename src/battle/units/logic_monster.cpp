#include "battle/units/logic_monster.h"

#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/game_consts.h"
#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"
#include "battle/hud/map_ui_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/models/unit_render.h"
#include "battle/units/tree_variable_converter.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"

// ------------------------------------------------------------------ life cycle

/// Takes over the data: a monster that used it before loses it.
void LogicMonster::SetMonsterData(UnitMonsterData& data) {
    if (mMonsterData == &data) return;
    if (data.mUnit) data.mUnit->detachData();
    if (UnitMonsterData* const previous = mMonsterData) previous->Release();
    mScriptData.reset();
    mMonsterData = &data;
    mData = &data;
    data.mUnit = this;
    data.mInShow = true;
}
void LogicMonster::SetMonsterData(const RecordPtr<UnitMonsterData>& data) {
    SetMonsterData(*data);
    mScriptData = data;
}
void LogicMonster::detachData() {
    if (mMonsterData) mMonsterData->mUnit = nullptr;
    mMonsterData = nullptr;
    mData = nullptr;
}
void LogicMonster::initSkills() {
    mSkillDataLst.clear();
    for (int32_t i = 0; i < sizeOf(mCfg->skills); ++i)
        if (const auto row = findRow<MonsterSkillConfig>(idAt(mCfg->skills, i))) {
            const auto index = static_cast<int32_t>(mSkillDataLst.size());
            mSkillDataLst.emplace_back().initData(row, *this, index);
        }
}

void LogicMonster::initData(int32_t uid, int32_t resid, Vec3 pos, int32_t op) {
    LogicUnit::initData(uid, resid, pos, op);
    mCfg = mMonsterData->mCfg;
    mSetDie = mInBossDie = mInMove = mInDirect = false;
    mHaveReward = mCanLogic = mCanLogicMove = true;
    mHaveHited = false;
    mDieSkillId = 0;
    mDieAttackType = EAttackType::Common;
    mSpeedMult = 1;
    object().name = std::to_string(mCfg->name) + std::to_string(uid);
    initSkills();
    mLogicTime = 0.001f + Utils::Range(0.299f);  // monsters that spawn together tick in different frames
    mMult = 1 + Utils::Range(0.2f);
    SetPos(mData->mPos);
    UseRotation(directionTo(mData->mPos, MapMgr::GetInstance().mCenterPos));
    mMoveDirect = mDirect;
    onBegin();
    Show();
}

void LogicMonster::Show() {
    if (!mBTree) tryRun("tree " + std::to_string(mCfg->ai), [this] { startTree(); });
    if (!mRender) return;
    mRender->SetUnit(this);
    mRender->mLv = mData->mLv;
    mRender->mSpeed = mData->Speed() * mSpeedMult;
    mRender->SetAnimSpeed(1);
    onBuffsChanged();
}
void LogicMonster::onBuffsChanged() {
    if (mRender) mRender->ShowBuffs(mBuffLst);
}

UpdateResult LogicMonster::onUpdate(float dt) {
    if (LogicUnit::onUpdate(dt) == UpdateResult::Finished) return UpdateResult::Finished;
    if (!object().activeInHierarchy()) return UpdateResult::Continue;
    handleMove(dt);
    if (std::exchange(mInDirect, false)) transform().setRotation(Quat::lookRotation(mTargetDir));
    if (countDown(mLogicTime, dt)) {
        mLogicTime += BTTree::TickInterval;
        if (mBTree) mBTree->Tick(BTTree::TickInterval);
    }
    mSkillLst.update(dt);
    return UpdateResult::Continue;
}

void LogicMonster::startTree() {
    mBTree = BTPoolMgr::GetInstance().Spawn(mCfg->ai);
    if (!mBTree) return;
    mBTree->BindObject(*this);
    mBTree->set("attackDis", mSkillDataLst.empty() ? 0 : mSkillDataLst[0].mCfg->attackDis);
    mBTree->set("moveDis", mCfg->moveDis);
}
void LogicMonster::RemoveBoom() {
    if (BTTree* tree = std::exchange(mBTree, {}).get()) tree->Release();
    onLeave();
}
void LogicMonster::Release() {
    mSetDie = false;
    RemoveBoom();
    ClearSkills();
    LogicUnit::Release();
    if (UnitMonsterData* const data = mMonsterData) data->Release();
    mScriptData.reset();
}
void LogicMonster::Dispose() {
    ClearSkills();
    LogicUnit::Dispose();
    RemoveBoom();
}

// ------------------------------------------------------------------ rotation and movement

void LogicMonster::SetRotation(Vec3 direct) {
    LogicUnit::Rotation(direct);
    asyncRotation(direct);
}
void LogicMonster::asyncRotation(Vec3 direct) {
    mTargetDir = direct;
    mInDirect = true;
}
void LogicMonster::UseRotation(Vec3 direct) {
    LogicUnit::Rotation(direct);
    transform().setRotation(Quat::lookRotation(direct));
}
void LogicMonster::Rotation(Vec3 direct) {
    LogicUnit::Rotation(direct);
    transform().setRotation(Quat::lookRotation(slerp(transform().forward(), direct, 0.7f)));
}
/// The last frame stops short of `direct`; `Rotation` does the rest.
Coroutine LogicMonster::turnOverFrames(Vec3 direct, int32_t steps) {
    const Vec3 from = mDirect;
    for (int32_t i = 0; i < steps; ++i) {
        co_yield EndOfFrame();
        const Vec3 current = slerp(from, direct, static_cast<float>(i) / static_cast<float>(steps));
        Rotation({current.x, 0, current.z});
    }
}

bool LogicMonster::MoveDest(Vec3 dest) {
    if (!CanMove()) return false;
    mInMove = true;
    mMoveDirect = directionTo(Pos(), dest);
    SetRotation(mMoveDirect);
    return true;
}
void LogicMonster::StopMove() {
    mInMove = false;
    mMoveDirect = {};
}
void LogicMonster::SetMoveDirect(Vec3 direct) {
    mMoveDirect = normalise({direct.x, 0, direct.z});
    Rotation(mMoveDirect);
}
void LogicMonster::AsyncMoveDirect(Vec3 direct) {
    mMoveDirect = normalise({direct.x, 0, direct.z});
    SetRotation(direct);
}
void LogicMonster::SetMaBi(bool mabi) {
    if (IsBoss()) return;
    mCanMove = !mabi;
    // A monster that is dead or no longer listed leaves when its last animation ends, and nobody would end the paralysis.
    const bool leaves = Die() || UnitMgr::GetInstance().GetMonster(mUid) != this;
    if (mRender) mRender->SetAnimSpeed(mabi && !leaves ? 0 : 1);
}
void LogicMonster::SetSlowSpeed(float speed) {
    if (!IsBoss()) mData->SetMultSpeed(speed);
}

// ------------------------------------------------------------------ skills

void LogicMonster::CreateSkill(int32_t index) {
    if (Die() || static_cast<size_t>(index) >= mSkillDataLst.size() || !mSkillDataLst[size_t(index)].CheckCanUse()) return;
    mSkillDataLst[size_t(index)].beginUse();
    mSkillLst.add(mSkillDataLst[size_t(index)].CreateSkill());
}
bool LogicMonster::CheckCanUseSkillByIndex(int32_t index, bool checkCurSkill) const {
    if ((checkCurSkill && !mSkillLst.empty()) || static_cast<size_t>(index) >= mSkillDataLst.size()) return false;
    return mSkillDataLst[size_t(index)].CheckCanUse();
}
bool LogicMonster::CheckInUseSkillByIndex(int32_t index) const {
    const auto* const cast = mSkillLst.find([index](const MonsterSkillBase& active) { return active.mSkillIndex == index; });
    return cast && !cast->mCanLogic;
}
bool LogicMonster::CheckInSkillAttackDis(int32_t index, float dis) const {
    return static_cast<size_t>(index) < mSkillDataLst.size() && dis < mSkillDataLst[size_t(index)].mCfg->attackDis;
}
bool LogicMonster::ConsumeSkillUse(int32_t index) {
    return static_cast<size_t>(index) < mSkillDataLst.size() && std::exchange(mSkillDataLst[size_t(index)].mWasUsed, false);
}
void LogicMonster::SetSkillCd(float cd) {
    for (MonsterSkillData& skill : mSkillDataLst) skill.mCdTime = GameConsts::sTime + cd;
}
void LogicMonster::ClearSkills() {
    mSkillLst.clear();
    mSkillDataLst.clear();
}
void LogicMonster::SetCanLogic(bool can) {
    mCanLogic = can;
    if (can || mSkillLst.empty()) return;
    mSkillLst[0].Release();
    SetTrigger(EAnimParametor::SkillInterrupt);
}

// ------------------------------------------------------------------ hits and death

UnitRender* LogicMonster::Render() const { return mRender.get(); }
bool LogicMonster::IsBoss() const { return mCfg && mCfg->boss; }
int32_t LogicMonster::rowId() const { return mCfg ? mCfg->id : 0; }
bool LogicMonster::CanDizzy() const { return !Die() && mCfg->dizzy; }

/// Numbers that appear on a boss in the same frame are placed above each other.
void LogicMonster::ShowHitNum(int32_t damage, DamageNumber number) {
    const uint32_t frame = loop().time().frame;
    mHitCount = std::exchange(mHitFrame, frame) == frame && IsBoss() ? mHitCount + 1 : 0;
    MapUIMgr::GetInstance().AddHurtUI(number, damage, GetUIPoint(0)->position() + Up * (0.3f * static_cast<float>(mHitCount)));
}

void LogicMonster::HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) {
    if (mInvincible || Die()) return;
    UnitMgr& units = UnitMgr::GetInstance();
    mInHurt = true;
    if (mCfg->boss || mCfg->elite) units.HandleBossEliteHurt(attackType, skillId, *this, damage);
    LogicUnit::HandleHited(damage, skillId, attackType, number);
    if (number < DamageNumber::Healing) {
        ShowHitNum(damage, number);
        units.HandleMonsterHurt(attackType, skillId, *this, damage);
    } else {
        MapUIMgr::GetInstance().AddHurtUI(number, damage, GetUIPoint(1)->position());
    }
    if (mCfg->boss) raiseEvent(GameEvent::BossHp);
    if (mData) reactToHit(skillId, attackType);  // null if a listener has removed the monster
}

void LogicMonster::reactToHit(int32_t skillId, EAttackType attackType) {
    if (!Die()) {
        if (mRender) mRender->HandleHit();
        if (mCfg->hitaudio > 0) PlayAudio(mCfg->hitaudio);
        return;
    }
    ClearBuffs();
    ClearSkills();
    mDieAttackType = attackType;
    mDieSkillId = skillId;
    if (mCfg->dieAudio > 0) PlayAudio(mCfg->dieAudio);
    if (mCfg->boss) raiseEvent(GameEvent::BossState, {1});
}

void LogicMonster::HandleHitDie(float ratio) {
    if (IsBoss() || Die()) return;
    mData->SetHP(mCfg->elite ? mData->HP() - scaled(ratio, mData->mMaxHp) : 0);
    reactToHit(-1, EAttackType{});
}

void LogicMonster::AddHp(int32_t hp) {
    LogicUnit::AddHp(hp);
    MapUIMgr::GetInstance().AddHurtUI(DamageNumber::Healing, hp, GetUIPoint(1)->position());
}

void LogicMonster::HandleDie() {
    if (std::exchange(mSetDie, true)) return;
    if (IsBoss()) UnitMgr::GetInstance().mSpawner.HandleBossDieState();
    if (mRender) mRender->SetAnimSpeed(1);
    SetTrigger(EAnimParametor::Die);
    const bool animated = mCfg->elite || mCfg->boss;
    const UnitMgr& units = UnitMgr::GetInstance();
    for (int32_t i = 0; mHaveReward && i < sizeOf(mCfg->propid); ++i) {
        const int32_t prop = idAt(mCfg->propid, i), probability = idAt(mCfg->propratio, i);
        const int32_t bonus = units.mSpawner.mHaveMiYao && prop == units.mSpawner.mMiYaoId ? units.mSpawner.mMiYaoPropRatio : 0;
        if (probability >= 100 || probability + bonus >= Utils::Random(0, 100))
            MapMgr::GetInstance().addProps(Pos(), prop, animated);
    }
}
void LogicMonster::ReleaseMonsterByBoss() {
    mSetDie = mInBossDie = true;
    if (mRender) mRender->SetAnimSpeed(1);
    SetTrigger(EAnimParametor::Die);
}

void LogicMonster::HandleFsmAction(EFsmAction action, int32_t first, int32_t second) {
    LogicUnit::HandleFsmAction(action, first, second);
    if (action == EFsmAction::Boom) Release();
}
void LogicMonster::handleDieState(int32_t) {
    if (mInBossDie)
        Release();
    else
        UnitMgr::GetInstance().RemoveMonster(*this, mDieSkillId, mDieAttackType);
}

/// Returns the index of a skill in the monster's list, or -1.
static int32_t indexOf(const LogicMonster& monster, int32_t skillId) {
    const auto found = std::ranges::find(monster.mSkillDataLst, skillId, [](const auto& skill) { return skill.mCfg->id; });
    return found == monster.mSkillDataLst.end() ? -1 : static_cast<int32_t>(found - monster.mSkillDataLst.begin());
}

/// References for scripts: they become null when the monster returns to its pool.
static Ref<MonsterSkillData> skillAt(LogicMonster& monster, int32_t index) {
    return static_cast<size_t>(index) < monster.mSkillDataLst.size() ? &monster.mSkillDataLst[size_t(index)] : nullptr;
}
static std::vector<Ref<MonsterSkillData>> skillsOf(LogicMonster& monster) {
    std::vector<Ref<MonsterSkillData>> skills;
    for (MonsterSkillData& skill : monster.mSkillDataLst) skills.emplace_back(&skill);
    return skills;
}

static ClassBinding<LogicMonster, LogicUnit> logicMonster("LogicMonster", {
    {"mRender", &LogicMonster::mRender},
    {"mCfg", &LogicMonster::mCfg},
    {"mMonsterData", property(+[](LogicMonster& self) -> UnitMonsterData* { return self.mMonsterData; })},
    {"mInMove", &LogicMonster::mInMove},
    {"mHaveReward", &LogicMonster::mHaveReward}, {"HaveReward", &LogicMonster::mHaveReward},
    {"HaveHited", &LogicMonster::mHaveHited},
    {"mSpeedMult", &LogicMonster::mSpeedMult}, {"SpeedMult", &LogicMonster::mSpeedMult},
    {"SetRotation", &LogicMonster::SetRotation},
    {"asyncRotation", &LogicMonster::asyncRotation},
    {"CreateSkill", &LogicMonster::CreateSkill},
    {"CheckCanUseSkillByIndex", &LogicMonster::CheckCanUseSkillByIndex},
    {"CheckInUseSkillByIndex", &LogicMonster::CheckInUseSkillByIndex},
    {"CheckInSkillAttackDis", &LogicMonster::CheckInSkillAttackDis},
    {"SetSkillCd", &LogicMonster::SetSkillCd},
    {"ClearSkills", &LogicMonster::ClearSkills},
    {"ClearRunningSkills", method([](LogicMonster& self) { self.mSkillLst.clear(); })},
    {"mSkillLst", property(+[](LogicMonster& self) { return self.mSkillLst.all(); })},
    {"mSkillDataLst", property(&skillsOf)},
    {"GetSkill", method([](LogicMonster& self, int32_t id) { return skillAt(self, indexOf(self, id)); })},
    {"GetSkillByIndex", method(&skillAt)},
    {"CheckCanUseSkill", method([](LogicMonster& self, int32_t id) {
         return self.CheckCanUseSkillByIndex(indexOf(self, id), false);
     })},
    {"GetSkillIndex", method([](LogicMonster& self, int32_t id) { return std::max(indexOf(self, id), 0); })},
    {"CheckHaveSkillData", method([](LogicMonster& self, int32_t id) { return indexOf(self, id) >= 0; })},
    {"CheckHaveSkillDataByIndex", method([](LogicMonster& self, int32_t index) {
         return size_t(index) < self.mSkillDataLst.size();
     })},
    {"GetSkillAttackDis", method([](LogicMonster& self, int32_t index) {
         return size_t(index) < self.mSkillDataLst.size() ? self.mSkillDataLst[size_t(index)].mCfg->attackDis : 0;
     })},
    {"mBTree", property(+[](LogicMonster& self) { return self.mBTree.get(); })},
    {"SetBTVariableValue", method([](LogicMonster& self, const std::string& name, const SharedVariable::Data& value) {
         self.SetBTVariableValue(name, value);
     })},
    {"UseRotation", &LogicMonster::UseRotation},
    {"ShowHitNum", &LogicMonster::ShowHitNum},
    {"SetMonsterData", overload<const RecordPtr<UnitMonsterData>&>(&LogicMonster::SetMonsterData)},
    {"initSkills", &LogicMonster::initSkills},
    {"RemoveBoom", &LogicMonster::RemoveBoom},
    {"mMoveDirect", property(+[](LogicMonster& self) { return Vec2{self.mMoveDirect.x, self.mMoveDirect.z}; },
                           +[](LogicMonster& self, Vec2 direct) { self.mMoveDirect = {direct.x, 0, direct.y}; })},
    {"SetForwardMove", &LogicMonster::SetForwardMove},
    {"SetDependMonster", &LogicMonster::SetDependMonster},
    {"ReleaseMonsterByBoss", &LogicMonster::ReleaseMonsterByBoss},
    {"SetMoveDirect", &LogicMonster::SetMoveDirect},
    {"AsyncMoveDirect", &LogicMonster::AsyncMoveDirect},
});
