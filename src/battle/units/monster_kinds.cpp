// How the kinds of monsters move, and what else some of them do.
#include "battle/bullets/bullet.h"
#include "battle/map/map_mgr.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "battle/units/unit_node.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "platform/class_table.h"

static Vec2 flat(Vec3 v) { return {v.x, v.z}; }

// ------------------------------------------------------------------ in the crowd

void LogicRvoMonster::begin() {
    mAgent = UnitMgr::GetInstance().mCrowd.addAgent(mUid, flat(Pos()), mCfg->radius, static_cast<float>(mCfg->speed) * 0.003f);
    mPrePos = mNextPos = mAgent->position;
    mRvoTime = 0;
    want(wantedVelocity(), 0.5f);
}
void LogicRvoMonster::want(Vec3 velocity, float timeHorizon) {
    if (!mAgent) return;
    mAgent->wanted = flat(velocity);
    mAgent->timeHorizon = timeHorizon;
}

bool LogicRvoMonster::MoveDest(Vec3 dest) {
    if (!LogicMonster::MoveDest(dest)) return false;
    want(wantedVelocity(), 0.5f);
    return true;
}
void LogicRvoMonster::StopMove() {
    LogicMonster::StopMove();
    want({}, 20);
}
void LogicRvoMonster::MoveOffset(Vec3 offset, float, bool) {
    if (mAgent) mAgent->wanted = flat(offset);
}

void LogicRvoMonster::SetPos(Vec3 pos) {
    LogicMonster::SetPos(pos);
    if (!mAgent) return;
    mPrePos = mNextPos = flat(Pos());
    mAgent->place(mNextPos);
}
void LogicRvoMonster::DashMove(float speed, float dt) {
    const Vec3 way = mDirect * (speed * dt);
    const bool isFree = !inWay(Pos(), way, length(way) + 1, GameConsts::agentDashMask);
    SetPos(isFree ? Pos() + way : Pos());  // either way it wants nowhere else
}
void LogicRvoMonster::SetMaBi(bool mabi) {
    LogicMonster::SetMaBi(mabi);
    if (!IsBoss()) want(mabi ? Vec3() : wantedVelocity(), 0.5f);
}

/// The crowd steps ten times a second; between its steps the monster glides from one place to the next.
void LogicRvoMonster::handleMove(float dt) {
    if (!mAgent) return;  // it left the crowd in this very step
    if (mAgent->position == mNextPos) {
        if (mRvoTime >= Crowd::Step) return;  // it stands
        mRvoTime += dt;
    } else {
        mPrePos = flat(Pos());
        mNextPos = mAgent->position;
        mRvoTime = dt;
    }
    const Vec2 at = mPrePos + (mNextPos - mPrePos) * std::min(mRvoTime / Crowd::Step, 1.0f);
    LogicMonster::SetPos({at.x, 0, at.y});
}

// ------------------------------------------------------------------ straight on

void LogicNoRvoMonster::begin() {
    mMoveMask = mCfg->flightunit ? GameConsts::flyMonsterMoveMask : IsBoss() ? GameConsts::bossMoveMask : GameConsts::monsterMoveMask;
    mMoveDashMask = IsBoss() && !mCfg->flightunit ? GameConsts::bossDashMoveMask : mMoveMask;
}
void LogicNoRvoMonster::handleMove(float dt) {
    if (mInMove && CanMove()) step(mData->Speed() * mSpeedMult * dt, mMoveMask);
}
void LogicNoRvoMonster::step(float length, int32_t mask) {
    if (!inWay(Pos(), mDirect, length + 1, mask)) SetPos(Pos() + mDirect * length);
}

// ------------------------------------------------------------------ kinds with a habit

/// What kills others at once beats it.
void LogicTuTengMonster::HandleHitDie(float) {
    auto hurt = static_cast<int32_t>(mData->HP());
    HandleHited(hurt, -1, EAttackType::Common, HurtNumber::Hit);
}
void LogicTuTengMonster::HandleHited(int32_t& hurt, int32_t, EAttackType attackType, HurtNumber) {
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
    void begin() override {
        LogicRvoMonster::begin();
        mInForwardMove = false;
    }
    void handleMove(float dt) override {
        mInForwardMove ? SetPos(Pos() + mMoveDirect * (mData->Speed() * mSpeedMult * dt)) : LogicRvoMonster::handleMove(dt);
    }
};

/// Explodes when it dies.
struct LogicBoomMonster : LogicRvoMonster {
    void handleDieState(int32_t die) override {
        const auto skill = rowOf<MonsterSkillConfig>(idAt(mCfg->skills, 1));
        const Shot shot{EUnitType::All, EAttackType::Common, mData->Attack(), toInt(mData->Crit()), mData->CritHarm()};
        if (Die() && skill) fire(shot, idAt(skill->bullet, 0), {.pos = Pos(), .dir = Up});
        LogicRvoMonster::handleDieState(die);
    }
};

/// Loses all that it carries with every hit.
struct LogicDiaoLuoMonster : LogicRvoMonster {
    void HandleHited(int32_t& hurt, int32_t skillId, EAttackType attackType, HurtNumber number) override {
        if (mInvincible || Die()) return;
        LogicRvoMonster::HandleHited(hurt, skillId, attackType, number);
        mHaveHited = true;
        for (int32_t i = 0; i < sizeOf(mCfg->propid); ++i) MapMgr::GetInstance().addProps(Pos(), idAt(mCfg->propid, i), false);
    }
};

/// Has only its buffs to step.
struct LogicPotMonster : LogicSummonMonster {
    Run onUpdate(float dt) override { return LogicUnit::onUpdate(dt); }
};

/// Any kind that dies with who called it.
template <class Kind>
struct Summoned : Kind {
    Lease<LogicMonster> mDependMonster;
    bool mIsCalled = false;
    void SetDependMonster(LogicMonster* monster) override {
        mDependMonster = monster;
        mIsCalled = monster != nullptr;
    }
    void begin() override {
        Kind::begin();
        SetDependMonster(nullptr);
    }
    Run onUpdate(float dt) override {
        const Run answer = Kind::onUpdate(dt);
        const bool isAlone = mIsCalled && (!mDependMonster || mDependMonster->Die());  // a boss is gone when its fall was watched
        if (this->Die() || !isAlone) return answer;
        this->SetDie(true);
        return Run::Over;
    }
};

template <class Kind>
std::vector<Member> called() {
    return {{"mDependMonster", getter(+[](Summoned<Kind>& self) { return self.mDependMonster.get(); })}};
}

Define<LogicRvoMonster, LogicMonster> rvoMonster("LogicRvoMonster", {});
Define<LogicNoRvoMonster, LogicMonster> noRvoMonster("LogicNoRvoMonster", {});
Define<LogicEGuanMonster, LogicRvoMonster> eGuan("LogicEGuanMonster", {
    {"mInForwardMove", &LogicEGuanMonster::mInForwardMove},
});
Define<LogicBoomMonster, LogicRvoMonster> boom("LogicBoomMonster", {});
Define<LogicDiaoLuoMonster, LogicRvoMonster> diaoLuo("LogicDiaoLuoMonster", {});
Define<LogicSummonMonster, LogicMonster> summon("LogicSummonMonster", {});
Define<LogicTuTengMonster, LogicSummonMonster> tuTeng("LogicTuTengMonster", {{"mEffectMonster", &LogicTuTengMonster::mEffectMonster}});
Define<LogicPotMonster, LogicSummonMonster> pot("LogicPotMonster", {});
Define<Summoned<LogicRvoMonster>, LogicRvoMonster> summonRvo("LogicSummonRvoMonster", called<LogicRvoMonster>());
Define<Summoned<LogicEGuanMonster>, LogicEGuanMonster> summonEGuan("LogicSummonEGuanMonster", called<LogicEGuanMonster>());
Define<Summoned<LogicNoRvoMonster>, LogicNoRvoMonster> summonNoRvo("LogicSummonNoRvoMonster", called<LogicNoRvoMonster>());
}  // namespace
