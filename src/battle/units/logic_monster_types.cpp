// How the kinds of monsters move, and what else some of them do.
#include "battle/bullets/bullet.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "battle/models/unit_render.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "platform/class_binding.h"

static Vec2 toGround(Vec3 v) { return {v.x, v.z}; }

// ------------------------------------------------------------------ in the crowd

void LogicRvoMonster::onBegin() {
    mAgent = UnitMgr::GetInstance().mCrowd.addAgent(mUid, toGround(Pos()), mCfg->radius, static_cast<float>(mCfg->speed) * 0.003f);
    mPrePos = mNextPos = mAgent->position;
    mRvoTime = 0;
    setPreferredVelocity(preferredVelocity(), 0.5f);
}
void LogicRvoMonster::setPreferredVelocity(Vec3 velocity, float timeHorizon) {
    if (!mAgent) return;
    mAgent->preferredVelocity = toGround(velocity);
    mAgent->timeHorizon = timeHorizon;
}

bool LogicRvoMonster::MoveDest(Vec3 dest) {
    if (!LogicMonster::MoveDest(dest)) return false;
    setPreferredVelocity(preferredVelocity(), 0.5f);
    return true;
}
void LogicRvoMonster::StopMove() {
    LogicMonster::StopMove();
    setPreferredVelocity({}, 20);
}
void LogicRvoMonster::MoveOffset(Vec3 offset, float, bool) {
    if (mAgent) mAgent->preferredVelocity = toGround(offset);
}

void LogicRvoMonster::SetPos(Vec3 pos) {
    LogicMonster::SetPos(pos);
    if (!mAgent) return;
    mPrePos = mNextPos = toGround(Pos());
    mAgent->teleport(mNextPos);
}
void LogicRvoMonster::DashMove(float speed, float dt) {
    const Vec3 way = mDirect * (speed * dt);
    const bool isFree = !rayCastGround(Pos(), way, length(way) + 1, GameConsts::agentDashMask);
    SetPos(isFree ? Pos() + way : Pos());  // either way it wants nowhere else
}
void LogicRvoMonster::SetMaBi(bool mabi) {
    LogicMonster::SetMaBi(mabi);
    if (!IsBoss()) setPreferredVelocity(mabi ? Vec3() : preferredVelocity(), 0.5f);
}

/// The crowd steps ten times a second; between its steps the monster glides from one place to the next.
void LogicRvoMonster::handleMove(float dt) {
    if (!mAgent) return;  // it left the crowd in this very step
    if (mAgent->position == mNextPos) {
        if (mRvoTime >= Crowd::TimeStep) return;  // it stands
        mRvoTime += dt;
    } else {
        mPrePos = toGround(Pos());
        mNextPos = mAgent->position;
        mRvoTime = dt;
    }
    const Vec2 at = mPrePos + (mNextPos - mPrePos) * std::min(mRvoTime / Crowd::TimeStep, 1.0f);
    LogicMonster::SetPos({at.x, 0, at.y});
}

// ------------------------------------------------------------------ straight on

void LogicNoRvoMonster::onBegin() {
    mMoveMask = mCfg->flightunit ? GameConsts::flyMonsterMoveMask : IsBoss() ? GameConsts::bossMoveMask : GameConsts::monsterMoveMask;
    mMoveDashMask = IsBoss() && !mCfg->flightunit ? GameConsts::bossDashMoveMask : mMoveMask;
}
void LogicNoRvoMonster::handleMove(float dt) {
    if (mInMove && CanMove()) step(mData->Speed() * mSpeedMult * dt, mMoveMask);
}
void LogicNoRvoMonster::step(float length, int32_t mask) {
    if (!rayCastGround(Pos(), mDirect, length + 1, mask)) SetPos(Pos() + mDirect * length);
}

// ------------------------------------------------------------------ kinds with a habit

/// What kills others at once beats it.
void LogicTuTengMonster::HandleHitDie(float) {
    auto hurt = static_cast<int32_t>(mData->HP());
    HandleHited(hurt, -1, EAttackType::Common, DamageNumber::Hit);
}
void LogicTuTengMonster::HandleHited(int32_t& hurt, int32_t, EAttackType attackType, DamageNumber) {
    if (mInvincible) return;
    mInHurt = true;
    mData->HandleHurt(hurt, attackType);
    if (!Die()) return SetTrigger(EAnimParametor::Hit);
    ClearBuffs();
    SetInvincilbe(true);
    mData->mDie = false;
    mData->SetHP(1);
    mEffectMonster = false;
}

namespace {
/// Once it charges it goes straight on, whoever is in the way.
struct LogicEGuanMonster : LogicRvoMonster {
    bool mInForwardMove = false;
    void SetForwardMove() override { mInForwardMove = true; }
    void onBegin() override {
        LogicRvoMonster::onBegin();
        mInForwardMove = false;
    }
    void handleMove(float dt) override {
        mInForwardMove ? SetPos(Pos() + mMoveDirect * (mData->Speed() * mSpeedMult * dt)) : LogicRvoMonster::handleMove(dt);
    }
};

/// Explodes when it dies.
struct LogicBoomMonster : LogicRvoMonster {
    void handleDieState(int32_t die) override {
        const auto skill = findRow<MonsterSkillConfig>(idAt(mCfg->skills, 1));
        const AttackStats shot{EUnitType::All, EAttackType::Common, mData->Attack(), toInt(mData->Crit()), mData->CritHarm()};
        if (Die() && skill) fire(shot, idAt(skill->bullet, 0), {.pos = Pos(), .dir = Up});
        LogicRvoMonster::handleDieState(die);
    }
};

/// Loses all that it carries with every hit.
struct LogicDiaoLuoMonster : LogicRvoMonster {
    void HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, DamageNumber number) override {
        if (mInvincible || Die()) return;
        LogicRvoMonster::HandleHited(hurt, skillId, attackType, number);
        mHaveHited = true;
        for (int32_t i = 0; i < sizeOf(mCfg->propid); ++i) MapMgr::GetInstance().addProps(Pos(), idAt(mCfg->propid, i), false);
    }
};

/// Has only its buffs to step.
struct LogicPotMonster : LogicSummonMonster {
    UpdateResult onUpdate(float dt) override { return LogicUnit::onUpdate(dt); }
};

/// Any kind that dies with who called it.
template <class Kind>
struct Summoned : Kind {
    PooledRef<LogicMonster> mDependMonster;
    bool mHasSummoner = false;
    void SetDependMonster(LogicMonster* monster) override {
        mDependMonster = monster;
        mHasSummoner = monster != nullptr;
    }
    void onBegin() override {
        Kind::onBegin();
        SetDependMonster(nullptr);
    }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult answer = Kind::onUpdate(dt);
        const bool isAlone = mHasSummoner && (!mDependMonster || mDependMonster->Die());  // a boss is gone when its fall was watched
        if (this->Die() || !isAlone) return answer;
        this->SetDie(true);
        return UpdateResult::Over;
    }
};

template <class Kind>
std::vector<Member> summonedMembers() {
    return {{"mDependMonster", property(+[](Summoned<Kind>& self) { return self.mDependMonster.get(); })}};
}

ClassBinding<LogicRvoMonster, LogicMonster> rvoMonster("LogicRvoMonster", {});
ClassBinding<LogicNoRvoMonster, LogicMonster> noRvoMonster("LogicNoRvoMonster", {});
ClassBinding<LogicEGuanMonster, LogicRvoMonster> eGuan("LogicEGuanMonster", {
    {"mInForwardMove", &LogicEGuanMonster::mInForwardMove},
});
ClassBinding<LogicBoomMonster, LogicRvoMonster> boom("LogicBoomMonster", {});
ClassBinding<LogicDiaoLuoMonster, LogicRvoMonster> diaoLuo("LogicDiaoLuoMonster", {});
ClassBinding<LogicSummonMonster, LogicMonster> summon("LogicSummonMonster", {});
ClassBinding<LogicTuTengMonster, LogicSummonMonster> tuTeng("LogicTuTengMonster", {{"mEffectMonster", &LogicTuTengMonster::mEffectMonster}});
ClassBinding<LogicPotMonster, LogicSummonMonster> pot("LogicPotMonster", {});
ClassBinding<Summoned<LogicRvoMonster>, LogicRvoMonster> summonRvo("LogicSummonRvoMonster", summonedMembers<LogicRvoMonster>());
ClassBinding<Summoned<LogicEGuanMonster>, LogicEGuanMonster> summonEGuan("LogicSummonEGuanMonster", summonedMembers<LogicEGuanMonster>());
ClassBinding<Summoned<LogicNoRvoMonster>, LogicNoRvoMonster> summonNoRvo("LogicSummonNoRvoMonster", summonedMembers<LogicNoRvoMonster>());
}  // namespace
