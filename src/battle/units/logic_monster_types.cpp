// The classes derived from `LogicMonster`.
#include "battle/bullets/bullet.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/skills.h"
#include "config/tables/units.h"
#include "platform/class_binding.h"

static Vec2 toGround(Vec3 v) { return {v.x, v.z}; }

// ------------------------------------------------------------------ agents of the crowd simulation

void LogicRvoMonster::onBegin() {
    const float maxSpeed = static_cast<float>(mCfg->speed) * 0.003f;  // three times the walking speed
    mAgent = UnitMgr::GetInstance().mCrowd.addAgent(mUid, toGround(Pos()), mCfg->radius, maxSpeed);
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
    const Vec3 offset = mDirect * (speed * dt);
    const bool isFree = !rayCastGround(Pos(), offset, length(offset) + 1, GameConsts::agentDashMask);
    SetPos(isFree ? Pos() + offset : Pos());  // in both cases this resets the preferred velocity
}
void LogicRvoMonster::SetMaBi(bool mabi) {
    LogicMonster::SetMaBi(mabi);
    if (!IsBoss()) setPreferredVelocity(mabi ? Vec3() : preferredVelocity(), 0.5f);
}

/// The crowd is simulated ten times a second. In between, the monster moves smoothly to the agent's last position.
void LogicRvoMonster::handleMove(float dt) {
    if (!mAgent) return;  // the monster left the crowd earlier in this update
    if (mAgent->position == mNextPos) {
        if (mRvoTime >= Crowd::TimeStep) return;  // has arrived
        mRvoTime += dt;
    } else {
        mPrePos = toGround(Pos());
        mNextPos = mAgent->position;
        mRvoTime = dt;
    }
    const Vec2 at = mPrePos + (mNextPos - mPrePos) * std::min(mRvoTime / Crowd::TimeStep, 1.0f);
    LogicMonster::SetPos({at.x, 0, at.y});
}

// ------------------------------------------------------------------ without the crowd simulation

void LogicNoRvoMonster::onBegin() {
    mMoveMask = mCfg->flightunit ? GameConsts::flyMonsterMoveMask
                : IsBoss()       ? GameConsts::bossMoveMask
                                 : GameConsts::monsterMoveMask;
    mMoveDashMask = IsBoss() && !mCfg->flightunit ? GameConsts::bossDashMoveMask : mMoveMask;
}
void LogicNoRvoMonster::handleMove(float dt) {
    if (mInMove && CanMove()) step(mData->Speed() * mSpeedMult * dt, mMoveMask);
}
void LogicNoRvoMonster::step(float length, int32_t mask) {
    if (!rayCastGround(Pos(), mDirect, length + 1, mask)) SetPos(Pos() + mDirect * length);
}

// ------------------------------------------------------------------ special behaviour

/// Effects that kill other monsters instantly only use up its HP.
void LogicTuTengMonster::HandleHitDie(float) {
    auto damage = static_cast<int32_t>(mData->HP());
    HandleHited(damage, -1, EAttackType::Common, DamageNumber::Hit);
}
void LogicTuTengMonster::HandleHited(int32_t& damage, int32_t, EAttackType attackType, DamageNumber) {
    if (mInvincible) return;
    mInHurt = true;
    mData->HandleHurt(damage, attackType);
    if (!Die()) return SetTrigger(EAnimParametor::Hit);
    ClearBuffs();
    SetInvincilbe(true);
    mData->mDie = false;
    mData->SetHP(1);
    mEffectMonster = false;
}

namespace {
/// Once its charge has begun it moves straight on, without avoiding others.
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

/// Fires the bullet of its second skill when it dies.
struct LogicBoomMonster : LogicRvoMonster {
    void handleDieState(int32_t die) override {
        const auto skill = findRow<MonsterSkillConfig>(idAt(mCfg->skills, 1));
        const AttackStats stats{EUnitType::All, EAttackType::Common, mData->Attack(), toInt(mData->Crit()), mData->CritHarm()};
        if (Die() && skill) fire(stats, idAt(skill->bullet, 0), {.pos = Pos(), .dir = Up});
        LogicRvoMonster::handleDieState(die);
    }
};

/// Drops all its loot at every hit.
struct LogicDiaoLuoMonster : LogicRvoMonster {
    void HandleHited(int32_t& damage, int32_t skillId, EAttackType attackType, DamageNumber number) override {
        if (mInvincible || Die()) return;
        LogicRvoMonster::HandleHited(damage, skillId, attackType, number);
        mHaveHited = true;
        for (int32_t i = 0; i < sizeOf(mCfg->propid); ++i) MapMgr::GetInstance().addProps(Pos(), idAt(mCfg->propid, i), false);
    }
};

/// Does nothing but update its buffs.
struct LogicPotMonster : LogicSummonMonster {
    UpdateResult onUpdate(float dt) override { return LogicUnit::onUpdate(dt); }
};

/// Extends a monster class: the monster dies with its summoner.
template <class Base>
struct Summoned : Base {
    PooledRef<LogicMonster> mDependMonster;
    bool mHasSummoner = false;
    void SetDependMonster(LogicMonster* monster) override {
        mDependMonster = monster;
        mHasSummoner = monster != nullptr;
    }
    void onBegin() override {
        Base::onBegin();
        SetDependMonster(nullptr);
    }
    UpdateResult onUpdate(float dt) override {
        const UpdateResult result = Base::onUpdate(dt);
        // Null once the summoner has returned to its pool.
        const bool isAlone = mHasSummoner && (!mDependMonster || mDependMonster->Die());
        if (this->Die() || !isAlone) return result;
        this->SetDie(true);
        return UpdateResult::Finished;
    }
};

template <class Base>
std::vector<Member> summonedMembers() {
    return {{"mDependMonster", property(+[](Summoned<Base>& self) { return self.mDependMonster.get(); })}};
}

ClassBinding<LogicRvoMonster, LogicMonster> rvoMonster("LogicRvoMonster", {});
ClassBinding<LogicNoRvoMonster, LogicMonster> noRvoMonster("LogicNoRvoMonster", {});
ClassBinding<LogicEGuanMonster, LogicRvoMonster> eGuan("LogicEGuanMonster", {
    {"mInForwardMove", &LogicEGuanMonster::mInForwardMove},
});
ClassBinding<LogicBoomMonster, LogicRvoMonster> boom("LogicBoomMonster", {});
ClassBinding<LogicDiaoLuoMonster, LogicRvoMonster> diaoLuo("LogicDiaoLuoMonster", {});
ClassBinding<LogicSummonMonster, LogicMonster> summon("LogicSummonMonster", {});
ClassBinding<LogicTuTengMonster, LogicSummonMonster> tuTeng("LogicTuTengMonster", {
    {"mEffectMonster", &LogicTuTengMonster::mEffectMonster},
});
ClassBinding<LogicPotMonster, LogicSummonMonster> pot("LogicPotMonster", {});
ClassBinding<Summoned<LogicRvoMonster>, LogicRvoMonster> summonRvo("LogicSummonRvoMonster", summonedMembers<LogicRvoMonster>());
ClassBinding<Summoned<LogicEGuanMonster>, LogicEGuanMonster> summonEGuan("LogicSummonEGuanMonster",
                                                                         summonedMembers<LogicEGuanMonster>());
ClassBinding<Summoned<LogicNoRvoMonster>, LogicNoRvoMonster> summonNoRvo("LogicSummonNoRvoMonster",
                                                                         summonedMembers<LogicNoRvoMonster>());
}  // namespace
