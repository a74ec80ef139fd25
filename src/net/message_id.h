#pragma once
#include <cstdint>

/// The 16-bit id in the header of every frame. C is a request, S a reply or a push; a reply's id is its request's
/// plus one. The message of `CroleList` is `msg::cRoleList`.
#define MESSAGE_IDS(X) \
    X(CtestAdd, 0) X(StestAdd, 1) X(CgiftPush, 3) X(Clogin, 1001) X(Slogin, 1002) X(Cplayer, 1003) \
    X(Splayer, 1004) X(Cheart, 1005) X(Sheart, 1006) X(SplayerUpdate, 1007) X(CplayerHeadList, 1008) \
    X(SplayerHeadList, 1009) X(CplayerHeadChange, 1010) X(SplayerHeadChange, 1011) X(Cregedit, 1012) \
    X(Sregedit, 1013) X(Slogout, 1014) X(Cdelete, 1015) X(Sdelete, 1016) X(SdeleteCancel, 1017) \
    X(Cfeedback, 1018) X(Sfeedback, 1019) X(CcreateName, 1020) X(ScreateName, 1021) X(Sbroadcast, 1022) \
    X(CroleList, 2001) X(SroleList, 2002) X(CroleSelect, 2003) X(SroleSelect, 2004) X(CroleChangeEquip, 2005) \
    X(SroleChangeEquip, 2006) X(CroleLvUp, 2007) X(SroleLvUp, 2008) X(CroleBigLvUp, 2009) X(SroleBigLvUp, 2010) \
    X(CroleHugeLvUp, 2011) X(SroleHugeLvUp, 2012) X(CroleUnlock, 2013) X(SroleUnlock, 2014) \
    X(CroleChangeAcupoint, 2015) X(SroleChangeAcupoint, 2016) X(SroleUpdate, 2017) X(CbagList, 3001) \
    X(SbagList, 3002) X(SbagUpdate, 3003) X(CequipEnhance, 4001) X(SequipEnhance, 4002) X(CequipUpgrade, 4003) \
    X(SequipUpgrade, 4004) X(CequipReset, 4005) X(SequipReset, 4006) X(CequipStar, 4007) X(SequipStar, 4008) \
    X(CdungeonList, 5001) X(SdungeonList, 5002) X(CdungeonStart, 5003) X(SdungeonStart, 5004) \
    X(CdungeonEnd, 5005) X(SdungeonEnd, 5006) X(SdungeonUpdate, 5007) X(CdungeonRebirth, 5008) \
    X(SdungeonRebirth, 5009) X(CdungeonRefresh, 5010) X(SdungeonRefresh, 5011) X(CdungeonGetReward, 5012) \
    X(SdungeonGetReward, 5013) X(CdungeonGetAllReward, 5014) X(SdungeonGetAllReward, 5015) X(CnpcList, 6001) \
    X(SnpcList, 6002) X(CnpcFinishTask, 6003) X(SnpcFinishTask, 6004) X(SnpcUpdate, 6005) X(CdrugHoleInfo, 7001) \
    X(SdrugHoleInfo, 7002) X(CdrugHoleCountLvUp, 7003) X(SdrugHoleCountLvUp, 7004) X(CdrugHoleEffectLvUp, 7005) \
    X(SdrugHoleEffectLvUp, 7006) X(CdrugHolePutIn, 7007) X(SdrugHolePutIn, 7008) X(CdrugHoleGetOut, 7009) \
    X(SdrugHoleGetOut, 7010) X(CdrugHoleSpeedUp, 7011) X(SdrugHoleSpeedUp, 7012) X(CdrugHoleAddBuff, 7013) \
    X(SdrugHoleAddBuff, 7014) X(CexpFromExpPool, 7015) X(SexpFromExpPool, 7016) X(SdrugHoleUpdate, 7019) \
    X(CdrugUse, 7020) X(SdrugUse, 7021) X(CalchemyInfo, 8001) X(SalchemyInfo, 8002) X(CalchemyMake, 8003) \
    X(SalchemyMake, 8004) X(CalchemyFurnaceLvUp, 8005) X(SalchemyFurnaceLvUp, 8006) X(CfarmInfo, 9001) \
    X(SfarmInfo, 9002) X(CfarmUnlock, 9003) X(SfarmUnlock, 9004) X(CfarmPlant, 9005) X(SfarmPlant, 9006) \
    X(CfarmGain, 9007) X(SfarmGain, 9008) X(CfarmRipening, 9009) X(SfarmRipening, 9010) X(CfarmAuto, 9011) \
    X(SfarmAuto, 9012) X(CfarmSkillUp, 9013) X(SfarmSkillUp, 9014) X(SfarmUpdate, 9015) \
    X(SfarmSkillUpdate, 9016) X(CmissionInfo, 10001) X(SmissionInfo, 10002) X(CmissionStart, 10003) \
    X(SmissionStart, 10004) X(CmissionFinish, 10005) X(SmissionFinish, 10006) X(SmissionUpdate, 10007) \
    X(CtaskInfo, 11001) X(StaskInfo, 11002) X(CtaskGetReward, 11003) X(StaskGetReward, 11004) \
    X(StaskUpdate, 11005) X(CshopInfo, 12001) X(SshopInfo, 12002) X(CgiftBuy, 12005) X(SgiftBuy, 12006) \
    X(SshopUpdate, 12009) X(CpowerShopInfo, 12010) X(SpowerShopInfo, 12011) X(CpowerBuy, 12012) \
    X(SpowerBuy, 12013) X(CmanaAirBuy, 12014) X(SmanaAirBuy, 12015) X(CraffleInfo, 13001) X(SraffleInfo, 13002) \
    X(CnormalRaffleRandom, 13003) X(SnormalRaffleRandom, 13004) X(CupRaffleSelect, 13005) \
    X(SupRaffleSelect, 13006) X(CupRaffleRandom, 13007) X(SupRaffleRandom, 13008) X(CstepRaffleRandom, 13010) \
    X(SstepRaffleRandom, 13011) X(SraffleUpdate, 13012) X(CsuitRaffle, 13013) X(SsuitRaffle, 13014) \
    X(CsuitRaffleRandom, 13015) X(SsuitRaffleRandom, 13016) X(SsuitRaffleUpdate, 13017) \
    X(CraffleShowJoin, 13018) X(SraffleShowJoin, 13019) X(CraffleShowExit, 13020) X(SraffleShowExit, 13021) \
    X(SraffleShowUpdate, 13022) X(CmailList, 14001) X(SmailList, 14002) X(CmailGet, 14003) X(SmailGet, 14004) \
    X(SmailUpdate, 14005) X(CsignInfo, 15001) X(SsignInfo, 15002) X(CsignGet, 15003) X(SsignGet, 15004) \
    X(CsignReGet, 15005) X(SsignReGet, 15006) X(SsignUpdate, 15007) X(CsevenInfo, 16001) X(SsevenInfo, 16002) \
    X(CsevenGetReward, 16003) X(SsevenGetReward, 16004) X(SsevenUpdate, 16005) X(CguideList, 17001) \
    X(SguideList, 17002) X(CguideStep, 17003) X(SguideStep, 17004) X(CguideFinish, 17005) X(SguideFinish, 17006) \
    X(SguideUpdate, 17007) X(CrelicInfo, 18001) X(SrelicInfo, 18002) X(CrelicLvUp, 18003) X(SrelicLvUp, 18004) \
    X(SrelicUpdate, 18005) X(CstoreInfo, 19001) X(SstoreInfo, 19002) X(CstoreBuy, 19003) X(SstoreBuy, 19004) \
    X(CstoreRefresh, 19005) X(SstoreRefresh, 19006) X(SstoreUpdate, 19007) X(CpayActivityList, 20001) \
    X(SpayActivityList, 20002) X(SpayActivityUpdate, 20003) X(CpayActivity1Get, 20004) \
    X(SpayActivity1Get, 20005) X(CpayActivity3Get, 20006) X(SpayActivity3Get, 20007) X(CwinList, 21001) \
    X(SwinList, 21002)

enum class messageID : uint16_t {
#define X(name, value) name = value,
    MESSAGE_IDS(X)
#undef X
};

/// The result that most replies carry in their first field.
#define RESULT_CODES(X) \
    X(Ok, 0) X(Fail, 1) X(NotFoundItem, 2) X(LvLimit, 3) X(NotEnogouhCost, 4) X(NoRebirth, 5) X(NotFoundRole, 6) \
    X(AlreadyStartMission, 7) X(NotFoundMission, 8) X(RoleLimit, 14) X(DungeonLimit, 15) X(RepeatedName, 16) \
    X(NotEnogouhManaStone, 17) X(NotEnogouhManaAir, 18) X(NotEnogouhWater, 19) X(NotEnogouhLuck, 20) \
    X(NotEnogouhRelic, 21) X(NotEnogouhPower, 22)

enum class eResult : int32_t {
#define X(name, value) name = value,
    RESULT_CODES(X)
#undef X
};

/// A hero's attributes, as the server numbers them.
#define ATTRIBUTE_KINDS(X) \
    X(HpMax, 0) X(Attack, 1) X(Speed, 2) X(Crit, 3) X(CritHarm, 4) X(Defense, 5) X(Recovery, 6) X(Rebirth, 7) \
    X(Cd, 8) X(Collect, 9) X(ExpUp, 10) X(Dash, 11) X(Invince, 12) X(ExtraManaAir, 13) X(Qi, 14) X(QiSpeed, 15) \
    X(QiTime, 16) X(Acupoint, 17) X(ExtraHerb, 18) X(Reroll, 19) X(SkillCount, 20) X(HighMissionItem, 21) \
    X(FitSkillWeight, 22) X(Shield, 23)

enum class eAttr : int32_t {
#define X(name, value) name = value,
    ATTRIBUTE_KINDS(X)
#undef X
};
