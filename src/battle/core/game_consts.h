#pragma once
#include <cstdint>
#include <utility>
#include <vector>

#include "platform/math.h"
#include "platform/value.h"

// Values that the whole battle shares. Those that are no constant expressions are initialised at program start.

// Constants, bound to scripts under the same names.
#define CONSTANT(name, value) static constexpr auto name = value;

#define GameConsts_VALUES(X) X(sMaxQuality, 4) X(sSlotsCount, 6) X(sMaxGoodType, 4) X(sMaxStar, 5) X(sBossBoxSize, 10.0f) \
    X(sPurpleRatio, 10) X(sBlurRatio, 40) X(sLobbyAudioId, 1) X(DarkFoodId, 500000) X(FistId, 400000) X(PackageNum, 28) \
    X(ShortCutPackageNum, 7) X(ToolPkgIndex, 100) X(PropNum, 3) X(UnLockTalentLevel, 6) X(GrassMinId, 920100) \
    X(GrassMaxId, 920101) X(GridId, 10005) X(GridDeleteId, 10006) X(SupplyBagId, 310000) X(TransRing, 310001) \
    X(LightRockId, 310002) X(BattleAudio, 10) X(FullTime, 600) X(FullBuffId, 1000) X(FeedBackSucessMsg, 60) \
    X(FeedBackFailMsg, 61) X(BossDieEffectId, 300025) X(BossBornEffectId, 300000) X(MaxSkillLv, 5) X(HitName, "_Hit") \
    X(sPropBlingTime, 3.0f) X(TalkSpeed, 0.1f) X(RainId, 10000) X(GoldWarEffectId, 10031)
struct GameConsts {
    GameConsts_VALUES(CONSTANT)
    static constexpr int32_t GreetingMonsterId = 100300;  ///< monsters that die when the hero appears
    static constexpr int32_t TutorialPickupId = 102000;   ///< the first pickup of the tutorial
    static constexpr int32_t FleeEffectId = 30050;        ///< shown when a crab flees
    /// Layer masks for collision queries: one bit for each layer that the query considers. A `...MoveMask` contains what stops a
    /// moving unit.
    static inline int32_t heroMask = 1, monsterMask = 1, sceneUnitMask = 1, monsterMoveMask = 1, flyMonsterMoveMask = 1,
                          bossMoveMask = 1, bossDashMoveMask = 1, heroMoveMask = 1, petMoveMask = 1, petUnitMask = 1,
                          partnerMoveMask = 1;
    static constexpr int32_t agentDashMask = 1 << 8;  ///< the layer of rocks, which stop units that dash through the crowd
    static inline double sTime = 0;                   ///< battle time in seconds; stands still while the battle is paused
    static inline int32_t sBattleCount = 0;           ///< number of battles since program start, including the current one
    static void initConsts();
};
/// A value that all objects of a class share and that is reset when a new battle starts:
///     static inline PerBattle<float> sReadyAt;
template <class T>
class PerBattle {
   public:
    T& operator*() {
        if (std::exchange(mBattle, GameConsts::sBattleCount) != GameConsts::sBattleCount) mValue = T();
        return mValue;
    }
    T* operator->() { return &**this; }

   private:
    T mValue{};
    int32_t mBattle = 0;
};

/// Animator parameters: enumerator, value, name in the animator.
#define ANIMATOR_PARAMETERS(X) \
    X(Speed, 1, "speed") X(Attack, 2, "attack") X(Skill, 3, "skill") X(LeftHand, 4, "lefthand") \
    X(UseMove, 5, "useMove") X(Sleep, 6, "sleep") X(Sit, 7, "sit") X(Idle, 8, "idle") X(PickUp, 9, "pickup") \
    X(ComboNum, 10, "comboNum") X(Building, 11, "building") X(Builded, 12, "builded") X(Runfast, 13, "runfast") \
    X(Run, 14, "run") X(Strength, 15, "strength") X(AtkSpecial, 16, "atkspecial") X(Wtype, 17, "wtype") \
    X(Specialover, 18, "specialover") X(UseItem, 19, "useitem") X(HitTree, 20, "hitTree") X(Down, 21, "down") \
    X(PlayRecoverGrid, 22, "startRecoverGrid") X(EndRecoverGrid, 23, "endRecoverGrid") X(Open, 24, "open") \
    X(State, 25, "state") X(Die, 26, "die") X(IdleState, 27, "idleState") X(SkillValue, 28, "skillvalue") \
    X(Hit, 29, "hit") X(Top, 30, "top") X(PlayBuildGrid, 31, "playBuildGrid") X(EndBuildGrid, 32, "endBuildGrid") \
    X(SkillOver, 33, "skillover") X(RunAway, 34, "runaway") X(ReSearch, 35, "research") \
    X(SkillInterrupt, 36, "skillinterrupt") X(Hide, 37, "hide") X(SpeedMult, 38, "speedmult") \
    X(HaveWeapon, 39, "weapon") X(Warning, 40, "warning") X(DirX, 41, "dirx") X(DirY, 42, "diry")

enum class EAnimParametor : int32_t {
    None = 0,
#define X(member, value, name) member = value,
    ANIMATOR_PARAMETERS(X)
#undef X
};

struct LogicConsts {
    static constexpr float sLogicPerTime = 0.3f;  ///< seconds between two ticks of a behaviour tree
    static inline OrderedMap<EAnimParametor, int32_t> AnimParametor;  ///< parameter id of each name
    static inline int32_t attackHash = 0, timeHash = 0;               ///< parameter ids of "attack" and "time"
    static void InitAnimators();
};

#define HeroConst_VALUES(X) X(CollectExpAudioId, 104) X(NeiborCheckTime, 0.15f) X(DashBuffId, 10001) X(InvincibleBuffId, 50000) \
    X(SmallRecoverHpEffectId, 100000) X(BigRecoverHpEffectId, 100000) X(SInitHeroSkillCd, 1.0f) X(SBossHeroSkillCd, 2.5f) \
    X(AlertEffectId, 10027)
struct HeroConst {
    HeroConst_VALUES(CONSTANT)
    static constexpr int32_t HealEffectId = 10027;  ///< shown when the hero's HP rise
    /// Random paths of the flying thunder orb, as offsets on the ground from its start position.
    static inline std::vector<std::vector<Vec3>> sFeiHuoLeiLanPoints;
    static void InitFeiHuoLeiLanPoints();
};

#define MapConsts_VALUES(X) X(MajorDistance, 1) X(StayTime, 0.2f) X(MajorPosUpdateTime, 1.0f) X(CameraHeight, 20) \
    X(CameraAngle, 315.0f) X(BuildDis, 8.0f) X(BuildEffectId, 20007) X(BuildEffectBlueId, 20001) X(BuildEffectYellowId, 20002) \
    X(BlueBuildEffectPinkId, 20003) X(DeleteFlagId, 20004) X(ConfirmDeleteEffectId, 20005) X(RecoverGridId, 20006) \
    X(BuildGridId, 20008) X(UnitNodeSize, 12) X(NightTime, 600.0f) X(DayTime, 600.0f) X(RainPercent, 0.0f) X(RainMinTime, 10.0f) \
    X(DayRainDelay, 10.0f) X(DayRainMultTime, 10.0f) X(NightRainDelay, 10.0f) X(NightRainMultTime, 10.0f)
struct MapConsts {
    MapConsts_VALUES(CONSTANT)
    static inline int32_t AreaShowSize = 2;
};
