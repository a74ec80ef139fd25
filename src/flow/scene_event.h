/*
 * Defines the scene requests once, as a list of `X(name, value)` entries, so that the enum here
 * and the script binding in `scene_mgr.cpp` cannot drift apart. Each user defines `X`, expands
 * `SCENE_EVENTS(X)` and undefines `X` again. `ESCENESTATE` is written out by hand and its binding
 * repeats the pairs, so a new state has to be added in both places.
 */
#pragma once
#include <cstdint>

/// The requests that `SceneMgr::SendMsg` takes. A few of them change the scene; the current scene gets all others. Scripts can
/// also pass the numbers, so these never change.
#define SCENE_EVENTS(X) \
    X(None, 0) X(NickName, 1) X(EnterLobby, 2) X(EnterLoad, 3) X(EnterBattle, 4) X(EnterLogin, 5) \
    X(EnterMatch, 6) X(OpenLobbyScene, 7) X(BeginHotUpdate, 8) X(HotUpdateOver, 9) X(HotUpdateFail, 10) \
    X(DownLoadApp, 11) X(ExitBattle, 12) X(EnsureLogin, 13) X(EnsureLogin1, 14) X(EnterRegedit, 15) \
    X(CreateName, 16) X(TestAddProps, 17) X(UpdateMajorPos, 18) X(MonsterDie, 19) X(MonsterHide, 20) \
    X(DungeonGetReward, 21) X(EnterDungeon, 22) X(EndDungeon, 23) X(MajorRevive, 24) X(RaffleInfo, 25) \
    X(NormalRaffleRandom, 26) X(UpRaffleSelect, 27) X(UpRaffleRandom, 28) X(StepRaffleRandom, 29) X(EatFood, 30) \
    X(PlayerBreak, 31) X(CUpdateHp, 32) X(Equip, 33) X(UnloadEquip, 34) X(EquipAdvance, 35) X(EquipEnhance, 36) \
    X(RoleSelect, 37) X(NpcFinishTask, 38) X(EquipReset, 39) X(RoleLvUp, 40) X(RoleBigLvUp, 41) \
    X(RoleHugeLvUp, 42) X(DrugUse, 43) X(AlchemyMake, 44) X(FarmUnlock, 45) X(FarmPlant, 46) X(FarmGain, 47) \
    X(FarmRipening, 48) X(FarmAuto, 49) X(FarmSkillUp, 50) X(MissionInfo, 51) X(MissionStart, 52) \
    X(MissionFinish, 53) X(TaskInfo, 54) X(TaskGetReward, 55) X(PlayerHeadList, 56) X(PlayerChange, 57) \
    X(GiftBuy, 59) X(PowerShopInfo, 61) X(PowerBuy, 62) X(ReRoll, 63) X(ExchangeMana, 64) X(Mails, 65) \
    X(MailGet, 66) X(SignInfo, 67) X(SignGet, 68) X(SignReGet, 69) X(SevenGetReward, 70) X(EquipStar, 71) \
    X(ExitLobby, 72) X(RoleChangeAcupoint, 73) X(RoleUnlock, 74) X(RelicLvUp, 75) X(EnterIp, 76) \
    X(LoginGoogle, 77) X(LoginGoogleRequest, 78) X(GuideStep, 79) X(GuideFinish, 80) X(EnterUrl, 81) \
    X(Heart, 82) X(AlchemySelectFurnace, 83) X(AlchemyFurnaceLvUp, 84) X(DrugHoleUnlock, 85) \
    X(DrugHoleCountLvUp, 86) X(DrugHoleEffectLvUp, 87) X(DrugPutIn, 88) X(DrugGetOut, 89) X(DrugSpeedUp, 90) \
    X(DrugHoleAddBuff, 91) X(ExpFromExpPool, 92) X(DrugFromDrugPool, 93) X(NpcStoreBuy, 94) \
    X(NpcStoreRefresh, 95) X(CDeleteUser, 96) X(CSuitRaffleRandom, 97) X(CRaffleShowJoin, 98) \
    X(CRaffleShowExit, 99) X(CDungeonGetAllReward, 100) X(LoginFacebookRequest, 101) X(LoginFacebook, 102) \
    X(RequestDataCenter, 103)

// With the fixed underlying type, each `int32_t` is a valid value of the enum, even one without a
// name such as 58 or 60; `SceneMgr::SendMsg` handles it in its default case.
enum class ESceneEvent : int32_t {
// Turns `X(EnterLobby, 2)` into `EnterLobby = 2,`. The values are written out and not counted, so
// an entry can be removed without shifting the later ones: 57 is followed by 59. The compiler
// accepts two names with the same value, so check that the number of a new entry is free; 103 is
// the highest in use.
#define X(name, value) name = value,
    SCENE_EVENTS(X)
#undef X
};

/// The states of `SceneMgr`. `MATCH` has no scene: switching to it only logs an error.
enum class ESCENESTATE : int32_t { NONE = 0, LOAD = 1, LOBBY = 2, BATTLE = 3, LOGIN = 4, MATCH = 5 };
