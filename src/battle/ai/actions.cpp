// What the trees do.
#include "assets/audio_manager.h"
#include "battle/ai/tree.h"
#include "battle/effects/effect_mgr.h"
#include "battle/map/map_data.h"
#include "battle/strike.h"
#include "battle/units/unit_mgr.h"
#include "config/tables/effects.h"

namespace {
// ------------------------------------------------------------------ done at once

BTDo findTarget("MonsterFindOneTarget", "unit target dis", [](LogicMonster& unit, Lease<LogicUnit>& target, float most) {
    for (LogicUnit* one : UnitMgr::GetInstance().mTeamLst)
        if (!one->Die() && length(one->Pos() - unit.Pos()) < most) {
            target = one;
            break;
        }
    return target && !target->Die();
});
BTDo turnTarget("MonsterTurnTarget", "unit target",
                [](LogicMonster& unit, LogicUnit& target) { unit.SetRotation(toward(unit.Pos(), target.Pos())); });
BTDo turnTargetAsync("MonsterTurnTargetAsync", "unit target",
                     [](LogicMonster& unit, LogicUnit& target) { unit.Rotation(toward(unit.Pos(), target.Pos())); });
BTDo markTarget("MonsterMarkTargetPos", "target targetPos", [](LogicUnit& target, Vec3& pos) { pos = target.Pos(); });
BTDo turnAngle("MonsterTurnAngle", "unit dir", [](LogicMonster& unit, Vec3 dir) { unit.TurnSlowly(dir, 8); });
BTDo turnRotation("MonsterTurnRotation", "unit targetPos",
                  [](LogicMonster& unit, Vec3 pos) { unit.TurnSlowly(toward(unit.Pos(), pos), 8); });
/// Away from the thing on the map that it is bound to.
BTDo checkMapTarget("MonsterCheckMapTarget", "unit targetPos", [](LogicMonster& unit, Vec3& pos) {
    if (!unit.mMapTarget || !unit.mMapTarget->mStay) {
        unit.SetMapTarget(nullptr);
        return false;
    }
    pos = unit.mMapTarget->center;
    unit.TurnSlowly(toward(pos, unit.Pos()), 10);
    return true;
});
BTDo recordPos("RecordUnitPos", "unit targetPos", [](LogicMonster& unit, Vec3& pos) { pos = unit.Pos(); });
BTDo recordEnemyPos("RecordEnemyPos", "unit targetPos", [](LogicUnit& unit, Vec3& pos) { pos = unit.Pos(); });
BTDo randomPos("RandomPos", "unit center targetPos area", [](LogicMonster& unit, Vec3 center, Vec3& pos, Vec2 area) {
    const float x = Utils::Range(2 * area.x) - area.x, z = Utils::Range(2 * area.y) - area.y;
    pos = {center.x + x, unit.Pos().y, center.z + z};
});
BTDo hide("MonsterHide", "unit", [](LogicMonster& unit) {
    unit.SetDie(true);
    unit.mHaveReward = false;
});
BTDo lowerHp("MonsterCheckLowerHp", "unit rate", [](LogicMonster& unit, float rate) {
    return static_cast<float>(unit.mData->HP()) <= rate * static_cast<float>(unit.mData->mMaxHp);
});
BTDo recoverHp("MonsterRecoverHp", "unit", [](LogicMonster& unit) { unit.mData->RecoverHp(); });
BTDo lockHero("MonsterLockHero", "Lock", [](bool) {});
BTDo lockPartners("MonsterSetPartnerLock", "unit areaLen", [](LogicMonster& unit, float length) {
    for (LogicMonster* one : UnitMgr::GetInstance().GetNearMonsters(unit.Pos(), length))
        if (one != &unit) one->SetBTVariableValue("targetlock", true);
});
BTDo invincible("SetUnitInvincible", "unit invincible", [](LogicMonster& unit, bool on) { unit.SetInvincilbe(on); });
BTDo uiActive("SetUIActive", "unit active", [](LogicMonster&, bool) {});  // monsters carry nothing that could be hidden
BTDo animBool("UnitAnimBoolParameter", "unit parameterName value",
              [](LogicMonster& unit, EAnimParametor name, bool value) { unit.SetBool(name, value); });
BTDo animFloat("UnitAnimFloatParameter", "unit parameterName value",
               [](LogicMonster& unit, EAnimParametor name, float value) { unit.SetFloat(name, value); });
BTDo animTrigger("UnitAnimTriggerParameter", "unit parameterName",
                 [](LogicMonster& unit, EAnimParametor name) { unit.SetTrigger(name); });
BTDo animInt("UnitAnimIntParameter", "unit parameterName value",
             [](LogicMonster& unit, EAnimParametor name, int32_t value) { unit.SetInteger(name, value); });
BTDo battleMusic("PlayBattleBGM", "audio", [](int32_t audio) { AudioManager::GetInstance().PlayBGM(audio); });
struct SceneMusic : BTTask {
    void OnStart() override { AudioManager::GetInstance().ReplaySceneBGM(); }
};
BTNode<SceneMusic> sceneMusic("PlaySceneBGM");
BTDo playAudio("PlayAudio", "unit audio", [](LogicMonster& unit, int32_t audio) { unit.PlayAudio(audio); });
/// On the monster or, when its row names no place there, where it stands.
BTDo playEffect("UnitPlayEffect", "unit effectId", [](LogicMonster& unit, int32_t id) {
    const auto row = EffectConfig::GetInstance().GetConfigItem(id);
    row && row->mountType ? showOn(unit, id) : showOnMap(id, unit.Pos(), unit.mEulerY);
});
BTDo setBool("SetBoolValue", "target value", [](bool& target, bool value) { target = value; });
BTDo setInt("SetIntValue", "target value", [](int32_t& target, int32_t value) { target = value; });
BTDo setFloat("SetFloatValue", "target value", [](float& target, float value) { target = value; });
BTDo addFloat("AddFloatValue", "target value", [](float& target, float value) { target += value; });
BTDo randomNumber("RandomNumber", "target min max", [](int32_t& target, int32_t min, int32_t max) { target = Utils::Random(min, max); });

// ------------------------------------------------------------------ what takes its time

constexpr ERESULT runsWhile(bool still) { return still ? ERESULT::RUNNING : ERESULT::SUCCESS; }

struct Wait : BTRun {
    float mTime = 0;
    void start(float) { mTime = 0; }
    ERESULT update(float seconds) { return runsWhile(holds() && (mTime += delta()) < seconds); }
};
struct UseSkill : BTRun {
    void start(LogicMonster& unit, int32_t skill, bool) { unit.CreateSkill(skill); }
    ERESULT update(LogicMonster& unit, int32_t skill, bool waits) { return runsWhile(waits && unit.CheckInUseSkillByIndex(skill)); }
};
/// Until the skill was used: a cooldown may be over before the cast is.
struct WaitSkill : BTRun {
    ERESULT update(LogicMonster& unit, int32_t skill) {
        return runsWhile(!unit.TakeSkillUse(skill) && unit.CheckCanUseSkillByIndex(skill, true));
    }
};

/// What walks, stands in the end.
struct Walk : BTRun {
    void end(LogicMonster& unit) {
        unit.StopMove();
        go(unit, 0, 1);
    }
    static void go(LogicMonster& unit, float motion, float speedMult) {
        unit.SetFloat(EAnimParametor::Speed, motion);
        unit.mSpeedMult = speedMult;
    }
    /// A monster that may not move now takes no destination.
    static bool sets(LogicMonster& unit, Vec3 pos, float speedMult) {
        const bool accepted = unit.MoveDest(pos);
        if (accepted) unit.mSpeedMult = speedMult;
        return accepted;
    }
};

// Who is walked after may be gone before he is reached: that ends the walk.

/// After the target, wherever it goes.
struct MoveAfterTarget : Walk {
    void start(LogicMonster& unit, Lease<LogicUnit>& target, Vec3& destPos, float speedMult) {
        destPos = target->Pos();
        if (length(unit.Pos() - destPos) > 1) go(unit, 1, speedMult);
    }
    ERESULT update(LogicMonster& unit, Lease<LogicUnit>& target, Vec3& destPos, float) {
        if (!target || !holds()) return ERESULT::SUCCESS;
        destPos = target->Pos();
        unit.MoveDest(destPos);
        return ERESULT::RUNNING;
    }
};

/// After the target, but it looks only so often where that is.
struct Pursue : Walk {
    bool mSetDest = false;
    int32_t mCalacTime = 0;
    void start(LogicMonster& unit, Lease<LogicUnit>& target, Vec3& destPos, float, int32_t, float speedMult) {
        destPos = target->Pos();
        go(unit, 1, speedMult);
        mSetDest = sets(unit, destPos, 1);
        mCalacTime = 0;
    }
    ERESULT update(LogicMonster& unit, Lease<LogicUnit>& target, Vec3& destPos, float rePathDis, int32_t maxCalacTimes, float) {
        if (!target) return ERESULT::SUCCESS;
        if (!mSetDest && !(mSetDest = sets(unit, destPos, 1))) ++mCalacTime;
        if (mCalacTime >= maxCalacTimes || !holds()) return ERESULT::SUCCESS;
        if (mSetDest && length(target->Pos() - destPos) >= rePathDis) {
            ++mCalacTime;
            destPos = target->Pos();
            unit.MoveDest(destPos);
        }
        return ERESULT::RUNNING;
    }
};

/// After the target, as long as a cast of its own goes on.
struct SkillMove : Walk {
    static constexpr float Slower = 0.8f;
    Vec3 mDestPos;
    bool mSetDest = false;  ///< once it was let go; later walks take it as given
    void start(LogicMonster& unit, Lease<LogicUnit>& target, int32_t, float) {
        mDestPos = target->Pos();
        unit.SetFloat(EAnimParametor::Speed, 1);
        mSetDest |= sets(unit, mDestPos, Slower);
    }
    ERESULT update(LogicMonster& unit, Lease<LogicUnit>& target, int32_t skill, float rePathDis) {
        if (!target) return ERESULT::SUCCESS;
        if (!mSetDest) mSetDest = sets(unit, mDestPos, Slower);
        if (!unit.CheckInUseSkillByIndex(skill) || !holds()) return ERESULT::SUCCESS;
        if (mSetDest && length(target->Pos() - mDestPos) >= rePathDis) unit.MoveDest(mDestPos = target->Pos());
        return ERESULT::RUNNING;
    }
};

/// To a place, until it gets no further.
struct MovePos : Walk {
    bool mSeted = false;
    Vec3 mPrePos;
    int32_t mExitTimes = 0;
    void start(LogicMonster& unit, Vec3 targetPos, float speedMult, float speedparameter) {
        mSeted = unit.MoveDest(targetPos);
        go(unit, speedparameter, speedMult);
        mExitTimes = 0;
        mPrePos = unit.Pos();
    }
    ERESULT update(LogicMonster& unit, Vec3 targetPos, float, float) {
        if (!mSeted) {
            mSeted = unit.MoveDest(targetPos);
            mExitTimes = mSeted ? 0 : mExitTimes + 1;
            if (mExitTimes > 2) return ERESULT::FAIL;
        }
        if (!holds()) return ERESULT::SUCCESS;
        if (!mSeted) return ERESULT::RUNNING;
        mExitTimes = length(unit.Pos() - mPrePos) < 0.05f ? mExitTimes + 1 : 0;
        mPrePos = unit.Pos();
        return runsWhile(mExitTimes < 3);
    }
};

/// Somewhere, for a while.
struct RunAway : Walk {
    float mTime = 0;
    Vec3 mTargetPos;
    void start(LogicMonster& unit, float) {
        mTime = 0;
        mTargetPos = unit.Pos() + somewhere() * 20;
        unit.SetFloat(EAnimParametor::Speed, 1);
        unit.MoveDest(mTargetPos);
        unit.mHaveHited = false;
    }
    ERESULT update(LogicMonster& unit, float maxTime) {
        if (!unit.MoveDest(mTargetPos)) unit.StopMove();  // something holds it
        return runsWhile((mTime += delta()) < maxTime);
    }
};

BTLong<Wait> wait("BTWait", "waitTime");
BTLong<Wait> waitSeconds("WaitSeconds", "seconds");
BTLong<UseSkill> useSkill("UnitUseSkill", "unit skillIndex waitEnd");
BTLong<WaitSkill> waitSkill("UnitWaitSkill", "unit skillIndex");
BTLong<MoveAfterTarget> moveTarget("MonsterMoveTarget", "unit target destPos speedMult");
BTLong<Pursue> pursue("MoveTarget", "unit target destPos rePathDis maxCalacTimes speedMult");
BTLong<SkillMove> skillMove("MonsterSkillMoveTarget", "unit target skillIndex rePathDis");
BTLong<MovePos> movePos("MonsterMovePos", "unit targetPos speedMult speedparameter");
BTLong<RunAway> runAway("MonsterRunaway", "unit maxTime");
BTNode<BTTask> returnTrue("ReturnTrue");
}  // namespace
