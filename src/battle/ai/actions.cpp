// The actions of the behaviour trees.
#include "assets/audio_manager.h"
#include "battle/ai/tree.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/table_rows.h"
#include "battle/effects/effect_mgr.h"
#include "battle/map/map_data.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/effects.h"
#include "foundation/utils.h"

namespace {
// ------------------------------------------------------------------ actions that finish within one tick

ActionBinding findTarget(
    "MonsterFindOneTarget", "unit target dis", [](LogicMonster& unit, PooledRef<LogicUnit>& target, float range) {
        for (LogicUnit* member : UnitMgr::GetInstance().mTeamLst)
            if (!member->Die() && length(member->Pos() - unit.Pos()) < range) {
                target = member;
                break;
            }
        return target && !target->Die();
    });
// Despite its name, `MonsterTurnTargetAsync` turns the model at once, 70 % of the way. `MonsterTurnTarget` turns it in the next
// update.
ActionBinding turnTarget("MonsterTurnTarget", "unit target",
                         [](LogicMonster& unit, LogicUnit& target) { unit.SetRotation(directionTo(unit.Pos(), target.Pos())); });
ActionBinding turnTargetAsync("MonsterTurnTargetAsync", "unit target", [](LogicMonster& unit, LogicUnit& target) {
    unit.Rotation(directionTo(unit.Pos(), target.Pos()));
});
ActionBinding markTarget("MonsterMarkTargetPos", "target targetPos", [](LogicUnit& target, Vec3& pos) { pos = target.Pos(); });
ActionBinding turnAngle("MonsterTurnAngle", "unit dir", [](LogicMonster& unit, Vec3 dir) { unit.TurnSlowly(dir, 8); });
ActionBinding turnRotation("MonsterTurnRotation", "unit targetPos",
                           [](LogicMonster& unit, Vec3 pos) { unit.TurnSlowly(directionTo(unit.Pos(), pos), 8); });
/// Stores the position of the map item that the monster is bound to, and turns the monster away from
/// it. Fails if the item is gone.
ActionBinding checkMapTarget("MonsterCheckMapTarget", "unit targetPos", [](LogicMonster& unit, Vec3& pos) {
    if (!unit.mMapTarget || !unit.mMapTarget->mStay) {
        unit.SetMapTarget(nullptr);
        return false;
    }
    pos = unit.mMapTarget->center;
    unit.TurnSlowly(directionTo(pos, unit.Pos()), 10);
    return true;
});
ActionBinding recordPos("RecordUnitPos", "unit targetPos", [](LogicMonster& unit, Vec3& pos) { pos = unit.Pos(); });
ActionBinding recordEnemyPos("RecordEnemyPos", "unit targetPos", [](LogicUnit& unit, Vec3& pos) { pos = unit.Pos(); });
ActionBinding randomPos("RandomPos", "unit center targetPos area", [](LogicMonster& unit, Vec3 center, Vec3& pos, Vec2 area) {
    const float x = Utils::Range(2 * area.x) - area.x, z = Utils::Range(2 * area.y) - area.y;
    pos = {center.x + x, unit.Pos().y, center.z + z};
});
ActionBinding hide("MonsterHide", "unit", [](LogicMonster& unit) {
    unit.SetDie(true);
    unit.mHaveReward = false;
});
ActionBinding lowerHp("MonsterCheckLowerHp", "unit rate", [](LogicMonster& unit, float rate) {
    return static_cast<float>(unit.mData->HP()) <= rate * static_cast<float>(unit.mData->mMaxHp);
});
ActionBinding recoverHp("MonsterRecoverHp", "unit", [](LogicMonster& unit) { unit.mData->RecoverHp(); });
ActionBinding lockHero("MonsterLockHero", "Lock", [](bool) {});  // has no effect, but trees may contain it
ActionBinding lockPartners("MonsterSetPartnerLock", "unit areaLen", [](LogicMonster& unit, float length) {
    for (LogicMonster* other : UnitMgr::GetInstance().GetNearMonsters(unit.Pos(), length))
        if (other != &unit) other->SetBTVariableValue("targetlock", true);
});
ActionBinding invincible("SetUnitInvincible", "unit invincible", [](LogicMonster& unit, bool on) { unit.SetInvincilbe(on); });
ActionBinding uiActive("SetUIActive", "unit active", [](LogicMonster&, bool) {});  // monsters have no UI that could be hidden
ActionBinding animBool("UnitAnimBoolParameter", "unit parameterName value",
                       [](LogicMonster& unit, EAnimParametor name, bool value) { unit.SetBool(name, value); });
ActionBinding animFloat("UnitAnimFloatParameter", "unit parameterName value",
                        [](LogicMonster& unit, EAnimParametor name, float value) { unit.SetFloat(name, value); });
ActionBinding animTrigger("UnitAnimTriggerParameter", "unit parameterName",
                          [](LogicMonster& unit, EAnimParametor name) { unit.SetTrigger(name); });
ActionBinding animInt("UnitAnimIntParameter", "unit parameterName value",
                      [](LogicMonster& unit, EAnimParametor name, int32_t value) { unit.SetInteger(name, value); });
ActionBinding battleMusic("PlayBattleBGM", "audio", [](int32_t audio) { AudioManager::GetInstance().PlayBGM(audio); });
struct SceneMusic : BTTask {
    void OnStart() override { AudioManager::GetInstance().ReplaySceneBGM(); }
};
NodeBinding<SceneMusic> sceneMusic("PlaySceneBGM");
ActionBinding playAudio("PlayAudio", "unit audio", [](LogicMonster& unit, int32_t audio) { unit.PlayAudio(audio); });
/// Shows an effect on the monster or, if the effect's row names no mount point, at its position.
ActionBinding playEffect("UnitPlayEffect", "unit effectId", [](LogicMonster& unit, int32_t id) {
    const auto row = findRow<EffectConfig>(id);
    row && row->mountType ? spawnEffectOn(unit, id) : spawnEffect(id, unit.Pos(), unit.mEulerY);
});
ActionBinding setBool("SetBoolValue", "target value", [](bool& target, bool value) { target = value; });
ActionBinding setInt("SetIntValue", "target value", [](int32_t& target, int32_t value) { target = value; });
ActionBinding setFloat("SetFloatValue", "target value", [](float& target, float value) { target = value; });
ActionBinding addFloat("AddFloatValue", "target value", [](float& target, float value) { target += value; });
ActionBinding randomNumber("RandomNumber", "target min max",
                           [](int32_t& target, int32_t min, int32_t max) { target = Utils::Random(min, max); });

// ------------------------------------------------------------------ actions that take several ticks

constexpr ERESULT runningWhile(bool condition) { return condition ? ERESULT::RUNNING : ERESULT::SUCCESS; }

struct Wait : LongAction {
    float mTime = 0;
    void start(float) { mTime = 0; }
    ERESULT update(float seconds) { return runningWhile(conditionsHold() && (mTime += tickSeconds()) < seconds); }
};
struct UseSkill : LongAction {
    void start(LogicMonster& unit, int32_t skill, bool) { unit.CreateSkill(skill); }
    ERESULT update(LogicMonster& unit, int32_t skill, bool waits) {
        return runningWhile(waits && unit.CheckInUseSkillByIndex(skill));
    }
};
/// Waits until the skill has been cast, or until it cannot be cast now. The use is remembered, because a short cooldown may
/// elapse before the cast has ended.
struct WaitSkill : LongAction {
    ERESULT update(LogicMonster& unit, int32_t skill) {
        return runningWhile(!unit.ConsumeSkillUse(skill) && unit.CheckCanUseSkillByIndex(skill, true));
    }
};

/// Base of the actions that move a monster. Stops it at the end.
struct Walk : LongAction {
    void end(LogicMonster& unit) {
        unit.StopMove();
        setSpeed(unit, 0, 1);
    }
    static void setSpeed(LogicMonster& unit, float animationSpeed, float speedMult) {
        unit.SetFloat(EAnimParametor::Speed, animationSpeed);
        unit.mSpeedMult = speedMult;
    }
    /// Returns false if the monster cannot move now.
    static bool trySetDestination(LogicMonster& unit, Vec3 pos, float speedMult) {
        const bool accepted = unit.MoveDest(pos);
        if (accepted) unit.mSpeedMult = speedMult;
        return accepted;
    }
};

// Targets of these actions may return to their pool before they are reached; that ends the action.

/// Follows the target, and updates the destination in every tick.
struct MoveAfterTarget : Walk {
    void start(LogicMonster& unit, PooledRef<LogicUnit>& target, Vec3& destPos, float speedMult) {
        destPos = target->Pos();
        if (length(unit.Pos() - destPos) > 1) setSpeed(unit, 1, speedMult);
    }
    ERESULT update(LogicMonster& unit, PooledRef<LogicUnit>& target, Vec3& destPos, float) {
        if (!target || !conditionsHold()) return ERESULT::SUCCESS;
        destPos = target->Pos();
        unit.MoveDest(destPos);
        return ERESULT::RUNNING;
    }
};

/// Follows the target, but updates the destination only when the target has moved `rePathDis` metres, and
/// at most `maxCalacTimes` times.
struct Pursue : Walk {
    bool mSetDest = false;   ///< whether a destination was accepted
    int32_t mCalacTime = 0;  ///< number of updated and refused destinations
    void start(LogicMonster& unit, PooledRef<LogicUnit>& target, Vec3& destPos, float, int32_t, float speedMult) {
        destPos = target->Pos();
        // An agent of the crowd walks to its first destination with `speedMult`: `MoveDest` calculates the velocity before
        // `trySetDestination` sets the factor to 1.
        setSpeed(unit, 1, speedMult);
        mSetDest = trySetDestination(unit, destPos, 1);
        mCalacTime = 0;
    }
    ERESULT update(LogicMonster& unit, PooledRef<LogicUnit>& target, Vec3& destPos, float rePathDis, int32_t maxCalacTimes,
                   float) {
        if (!target) return ERESULT::SUCCESS;
        if (!mSetDest && !(mSetDest = trySetDestination(unit, destPos, 1))) ++mCalacTime;
        if (mCalacTime >= maxCalacTimes || !conditionsHold()) return ERESULT::SUCCESS;
        if (mSetDest && length(target->Pos() - destPos) >= rePathDis) {
            ++mCalacTime;
            destPos = target->Pos();
            unit.MoveDest(destPos);
        }
        return ERESULT::RUNNING;
    }
};

/// Follows the target while the monster casts a skill.
struct SkillMove : Walk {
    static constexpr float ChaseSpeed = 0.8f;
    Vec3 mDestPos;
    bool mSetDest = false;  ///< whether a destination was accepted; stays true for later casts
    void start(LogicMonster& unit, PooledRef<LogicUnit>& target, int32_t, float) {
        mDestPos = target->Pos();
        unit.SetFloat(EAnimParametor::Speed, 1);
        mSetDest |= trySetDestination(unit, mDestPos, ChaseSpeed);
    }
    ERESULT update(LogicMonster& unit, PooledRef<LogicUnit>& target, int32_t skill, float rePathDis) {
        if (!target) return ERESULT::SUCCESS;
        if (!mSetDest) mSetDest = trySetDestination(unit, mDestPos, ChaseSpeed);
        if (!unit.CheckInUseSkillByIndex(skill) || !conditionsHold()) return ERESULT::SUCCESS;
        if (mSetDest && length(target->Pos() - mDestPos) >= rePathDis) unit.MoveDest(mDestPos = target->Pos());
        return ERESULT::RUNNING;
    }
};

/// Walks to a position, until the monster makes no more progress. Fails if it cannot start.
struct MovePos : Walk {
    bool mSeted = false;  ///< whether the destination was accepted
    Vec3 mPrePos;
    int32_t mExitTimes = 0;  ///< ticks in a row without progress
    void start(LogicMonster& unit, Vec3 targetPos, float speedMult, float speedparameter) {
        mSeted = unit.MoveDest(targetPos);
        setSpeed(unit, speedparameter, speedMult);
        mExitTimes = 0;
        mPrePos = unit.Pos();
    }
    ERESULT update(LogicMonster& unit, Vec3 targetPos, float, float) {
        if (!mSeted) {
            mSeted = unit.MoveDest(targetPos);
            mExitTimes = mSeted ? 0 : mExitTimes + 1;
            if (mExitTimes > 2) return ERESULT::FAIL;
        }
        if (!conditionsHold()) return ERESULT::SUCCESS;
        if (!mSeted) return ERESULT::RUNNING;
        mExitTimes = length(unit.Pos() - mPrePos) < 0.05f ? mExitTimes + 1 : 0;
        mPrePos = unit.Pos();
        return runningWhile(mExitTimes < 3);
    }
};

/// Runs in a random direction for `maxTime` seconds.
struct RunAway : Walk {
    float mTime = 0;
    Vec3 mTargetPos;
    void start(LogicMonster& unit, float) {
        mTime = 0;
        mTargetPos = unit.Pos() + randomDirection() * 20;
        unit.SetFloat(EAnimParametor::Speed, 1);
        unit.MoveDest(mTargetPos);
        unit.mHaveHited = false;
    }
    ERESULT update(LogicMonster& unit, float maxTime) {
        if (!unit.MoveDest(mTargetPos)) unit.StopMove();  // something prevents it from moving now
        return runningWhile((mTime += tickSeconds()) < maxTime);
    }
};

LongActionBinding<Wait> wait("BTWait", "waitTime");
LongActionBinding<Wait> waitSeconds("WaitSeconds", "seconds");
LongActionBinding<UseSkill> useSkill("UnitUseSkill", "unit skillIndex waitEnd");
LongActionBinding<WaitSkill> waitSkill("UnitWaitSkill", "unit skillIndex");
LongActionBinding<MoveAfterTarget> moveTarget("MonsterMoveTarget", "unit target destPos speedMult");
LongActionBinding<Pursue> pursue("MoveTarget", "unit target destPos rePathDis maxCalacTimes speedMult");
LongActionBinding<SkillMove> skillMove("MonsterSkillMoveTarget", "unit target skillIndex rePathDis");
LongActionBinding<MovePos> movePos("MonsterMovePos", "unit targetPos speedMult speedparameter");
LongActionBinding<RunAway> runAway("MonsterRunaway", "unit maxTime");
NodeBinding<BTTask> returnTrue("ReturnTrue");
}  // namespace
