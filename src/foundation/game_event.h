/*
 * Keeps the event names and numbers in one list and expands it into an enum, so that the two
 * cannot drift apart. `GAME_EVENTS` takes the name of a macro and applies it to each pair; the
 * enum passes `X`, and other code can pass its own macro, for example one that yields {#name,
 * value} for a table of names. Each line of the list but the last must end in a backslash. A //
 * comment inside the list would swallow everything after it, because the lines are joined before
 * comments are removed.
 */
#pragma once
#include <cstdint>

/// The events of the event bus (`NotifyMgr`) with their numbers. Scripts use the same names; 26 to 28 are unused. The
/// code that raises an event defines its arguments.
#define GAME_EVENTS(X) \
    X(ONMsg, 0) X(NetConnect, 1) X(NetReConnect, 2) X(NetClosed, 3) X(NetError, 4) X(ShowMsg, 5) \
    X(ShowNetMsg, 6) X(ShowReward, 7) X(ShowTest, 8) X(GetTaskCompleted, 9) X(HotUpdateExtractLocal, 10) \
    X(HotUpdateLocalOver, 11) X(HotUpdateRemote, 12) X(HotUpdateRemoteTotal, 13) \
    X(HotUpdateRemoteDataNetwork, 14) X(HotUpdateConnectError, 15) X(HotUpdateOver, 16) X(HotUpdateFail, 17) \
    X(DownLoadApp, 18) X(LoginUnConnectServer, 19) X(LoginPassFail, 20) X(LoginSdkFail, 21) \
    X(UpdateMajorRotation, 22) X(PlotMajorNearPosition, 23) X(PlotTalk, 24) X(MapPreProgress, 25) \
    X(PlayBossUIEffect, 29) X(TechUpdate, 30) X(TechComplete, 31) X(UseChair, 32) X(UseBed, 33) \
    X(CloseNearItem, 34) X(CloseAllUI, 35) X(OpenErrorView, 36) X(CloseLoadUI, 37) X(OpenLoginUI, 38) \
    X(OpenLobbyUI, 39) X(PreOpenBattleUI, 40) X(OpenBattleUI, 41) X(VideoLoadFinish, 42) X(VideoOver, 43) \
    X(OpenBattleVideoUI, 44) X(OpenReviveUI, 45) X(CloseReviveUI, 46) X(OpenBattleResultUI, 47) \
    X(CloseBattleResultUI, 48) X(UIShow, 49) X(BindNearItem, 50) X(BuildObstacles, 51) X(OpMove, 52) \
    X(OpStop, 53) X(MoveRotation, 54) X(OpRotation, 55) X(CameraZoom, 56) X(ClickAttackAction, 57) \
    X(LongPressSpecialAttack, 58) X(SpecialAttackOver, 59) X(UpdateWeapon, 60) X(PickUp, 61) \
    X(ShowBuildAction, 62) X(BossState, 63) X(BossHp, 64) X(RequestPlayerMsg, 65) X(ShowEventName, 66) \
    X(MapEventUpdate, 67) X(OpenEvent, 68) X(HandleSuccessEvent, 69) X(HandleOverEvent, 70) \
    X(HandleKillBoss, 71) X(HandleEventSuccess, 72) X(HandleUpdaseSectSkills, 73) X(OpRunFast, 74) \
    X(RefreshPackage, 75) X(RefreshShortCutPackage, 76) X(CPkgDrop, 77) X(UpdatePlayerData, 78) \
    X(OpenLoadingUI, 79) X(CloseLoadingUI, 80) X(OpenNickNameUI, 81) X(CloseNickNameUI, 82) \
    X(HideLobbyShortCutUI, 83) X(ShowLobbyShortCurUI, 84) X(GMShowAttackRange, 85) X(MajorDie, 86) \
    X(MajorRivive, 87) X(NavMeshOver, 88) X(LanguageChanged, 89) X(MajorLevelBreak, 90) X(LevelUp, 91) \
    X(OpInDisMantle, 92) X(OpDelete, 93) X(OpBuildRemove, 94) X(OpHideDeleteFlag, 95) X(RuneUpdate, 96) \
    X(RuneSuitDelete, 97) X(RuneSuitUpdate, 98) X(RefreshRuneUI, 99) X(StoreUpdate, 100) X(GuideInit, 101) \
    X(GuideFinish, 102) X(GuideUpdate, 103) X(UpdateGoodsCd, 104) X(InitHeroHp, 105) X(UpdateHp, 106) \
    X(UpdateQi, 107) X(UpdateExtraHp, 108) X(UpdateExp, 109) X(UpdatePs, 110) X(SetMaxHp, 111) X(setMaxPs, 112) \
    X(UpdateEquip, 113) X(ChangeEquip, 114) X(UpdateMastery, 115) X(EquipRepairComplete, 116) \
    X(UpdateActor, 117) X(UpdateSlotsCount, 118) X(UnLockTalent, 119) X(UpdateEquipRedDot, 120) \
    X(UpdateRecipeRedDot, 121) X(ShowUnLock, 122) X(UpdateUnLock, 123) X(UpdateBuff, 124) \
    X(UpdateSectPassive, 125) X(UpdateShop, 126) X(UpdateAudioShot, 127) X(TooHunger, 128) X(HeroLvUp, 129) \
    X(HandleSelectSkill, 130) X(HandleRandomPassiveSkill, 131) X(HandleRandomSchSkill, 132) \
    X(HandleRandomPositiveSkill, 133) X(HandleLunPanSkill, 134) X(UpdateKillNum, 135) X(UpdateRelic, 136) \
    X(UpdateJobType, 137) X(SelectCurRole, 138) X(FinishTaskReward, 139) X(ResetEquipReward, 140) \
    X(EquipEnhace, 141) X(FinishAdvanced, 142) X(UpdateAdvanced, 143) X(FinishStar, 144) X(UseDrugReward, 145) \
    X(LvUpSuccess, 146) X(DrugUse, 147) X(MakeAlchemyReward, 148) X(MakeAlchemyBigReward, 149) \
    X(FarmUpdate, 150) X(UpdateFarmSkills, 151) X(MissionInfo, 152) X(MissionFinish, 153) X(MissionUpdate, 154) \
    X(MissionStart, 155) X(PlayerHeadList, 156) X(TaskUpdate, 157) X(Heart, 158) X(AdUpdate, 159) \
    X(GiftUpdate, 160) X(UpdateHead, 161) X(ShowRewardView, 162) X(UpdatePowerShopInfo, 163) \
    X(HandleReRoll, 164) X(RaffleUpdate, 165) X(NormalRaffleRandom, 166) X(UpRaffleRandom, 167) \
    X(SuitRaffleRandom, 168) X(StepRaffleRandom, 169) X(UpdateRaffleSelect, 170) X(UpdateMails, 171) \
    X(RefreshMails, 172) X(MailGet, 173) X(UpdateSign, 174) X(SignGet, 175) X(SignReGet, 176) \
    X(UpdateSevenActivity, 177) X(RelicUpdate, 178) X(AlchemyFurnaceLvUp, 179) X(AlchemySelectFurnace, 180) \
    X(UpdateHoleUpdate, 181) X(UpdateDrugFromDrugPool, 182) X(UpdateDrugHoleEffectLvUp, 183) \
    X(UpdateDrugHoleLvUp, 184) X(UpdateDrugHolePutIn, 185) X(UpdateDrugHoleGetOut, 186) \
    X(UpdateDrugHoleSpeedUp, 187) X(UpdateDrugHoleAddBuff, 188) X(UpdateExpFromExpPool, 189) \
    X(UpdateUnlockRole, 190) X(ExitLobby, 191) X(UpdateStoreData, 192) X(StoreRefresh, 193) X(StoreBuy, 194) \
    X(NetMsgResult, 195) X(OpenRegedit, 196) X(RegeditFail, 197) X(PlayTimeLimit, 198) X(PlayError, 199) \
    X(PlayerChang, 200) X(ChangeLanguage, 201) X(PlayerNew, 202) X(NickNameOpen, 203) X(NickNameFail, 204) \
    X(NickNameSuccess, 205) X(CloseActionWebView, 206) X(PreLoadOver, 207) X(AdVideoUnavailable, 208) \
    X(AdVideoFailed, 209) X(AdVideoRewarded, 210) X(SendBuringPointEvent, 211) X(SendAppflyerPointEvent, 212) \
    X(RefreshScene, 213) X(RaffleSuitNew, 214) X(RaffleSuitUpdate, 215) X(RaffleShowUpdate, 216) \
    X(ClearGuide, 217) X(RequestDataCenter, 218)

// The numbers are written out, so moving an entry changes nothing, but renumbering or respelling
// one breaks scripts that use it; odd spellings such as `MajorRivive` have to stay. A name used
// twice does not compile, whereas a number used twice does, and the two events could then not be
// told apart. The first number after the list is 219. Some names are easy to confuse:
// `HandleSuccessEvent` is 69 and `HandleEventSuccess` is 72, `CloseLoadUI` is 37 and
// `CloseLoadingUI` is 80.
enum class GameEvent : int32_t {
// Turns X(NetConnect, 1) into "NetConnect = 1,". The comma after the last entry is allowed in an
// enum. The macro is undefined right after its use, because a name as short as this would
// otherwise clash with other code that includes the header.
#define X(name, value) name = value,
    // Gives `ONMsg` = 0 up to `RequestDataCenter` = 218. `MapPreProgress` = 25 is followed by
    // `PlayBossUIEffect` = 29, so a loop over the whole range meets numbers without a name. The
    // fixed int32_t type can still hold them, so a cast from a number does not prove that the
    // event exists.
    GAME_EVENTS(X)
#undef X
};
