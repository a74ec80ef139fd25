#pragma once
#include "battle/core/types.h"

// Types of passive skills: the column `type` of PassiveSkillConfig.

#define EPassiveSkillType_MEMBERS(X) X(PassiveCommon, 1) X(PassiveAttr, 2) X(PassiveRestoreHp, 10) X(PassiveRecoverMult, 11) \
    X(PassiveLvUpAttackAction, 12) X(PassiveSpeedChangeAttack, 13) X(PassiveSpeedChangeLeiXiuAttack, 14) \
    X(PassiveCollectChangeAttack, 15) X(PassiveRestoreHpAddWoundMult, 16) X(PassiveKillPotAddAttack, 17) \
    X(PassiveLossHpAddAttack, 18) X(PassiveLossHpAddIceAttack, 19) X(PassiveHaveQiAddAttack, 20) \
    X(PassiveHaveQiAddSwordAttack, 21) X(PassiveKillEliteAddAttack, 22) X(PassiveKillEliteRestoreHp, 23) \
    X(PassiveKillEliteRestoreQi, 24) X(PassiveKillMonsterRestoreHp, 25) X(PassiveKillMonsterRestoreQi, 26) \
    X(PassiveUpAttackHpLow, 27) X(PassiveHitHpAddBuff, 28) X(PassiveLowCdHpLow, 29) X(PassiveCritHarmHpLow, 30) \
    X(PassiveHuDunAttackUp, 31) X(PassiveHuDunHideAreaHarm, 32) X(PassiveHuDunSpeedUp, 33) X(PassiveHuDunCritHarmUp, 34) \
    X(PassiveHuDunCritMultUp, 35) X(PassiveSkillAddAttack, 36) X(PassiveAttackUpSkillNumLow, 37) \
    X(PassiveSkillChangeAttackUpBuff, 38) X(PassiveRecoverHpHot, 39) X(PassiveLearnSkillAttackUp, 40) \
    X(PassiveLearnSkillAttackBuff, 42) X(PassiveQiHideRepaireQi, 45) X(PassiveQiRepaireSpeed, 46) \
    X(PassiveQiRepaireCanotHurt, 47) X(PassiveQiHideAreaAttack, 48) X(PassiveQiRatioSpeedUp, 49) X(PassiveQiHideNoHpHurt, 50) \
    X(PassiveHurtHuDunAction, 55) X(PassiveEquipBaoShang, 100) X(PassiveEquipHurtEliteBossSkill, 101) \
    X(PassiveEquipKillBuff, 102) X(PassiveEquipKillEliteBuff, 103) X(PassiveEquipAddSkillRevoerHp, 104) \
    X(PassiveEquipAddSkillAddAttack, 105) X(PassiveEquipMapEventBuff, 106) X(PassiveEquipEliteBossHitMult, 107) \
    X(PassiveEquipResistDeathHit, 108) X(PassiveEquipHpChangeSpeed, 109) X(PassiveEquipHpChangeAttack, 110) \
    X(PassiveEquipSpeedChangeAttack, 111) X(PassiveEquipAttackMultByType, 112) X(PassiveEquipMapEventOverReward, 113) \
    X(PassiveEquipHurtEliteBossBuff, 114) X(PassiveEquipHurtEliteBossExtraHurt, 115) X(PassiveEquipQiChangeAttack, 116) \
    X(PassiveFirstLvUpExtraSkill, 200) X(PassiveKillPotRecoverHp, 201) X(PassiveFirstStrengthPurple, 202) \
    X(PassiveRatioKillElite, 203) X(PassiveFivePercentKillBoss, 204) X(PassiveLanDun, 205) X(PassiveTenPercentNoHurt, 206) \
    X(PassiveUpPropRatio, 207) X(PassiveUpHighQualityRatio, 208) X(PassiveYuHuMing, 1000) X(PassiveChuMoShenLei, 1001) \
    X(PassiveTianShengPoDan, 1002) X(PassiveDianXiaLeiJing, 1003) X(PassiveNingJianWeiXin, 5000) X(PassiveWuQuZhenYan, 5003) \
    X(PassiveWenQuZhenYan, 5004) X(PassiveJianYiTongXuan, 5005) X(PassiveYuJianXing, 5007) X(PassiveChiGuShuangHan, 6001) \
    X(PssiveShiFuHanJing, 6002) X(PassiveQiongHuaHanJing, 6003) X(PassiveDongSuiBingHan, 6004) X(PassiveXuanLongXueMai, 6005) \
    X(PassiveMangMangShiXian, 6006) X(PassiveJianXingTongMing, 10001) X(PassiveJishuZhuiSha, 10009)
ENUM(EPassiveSkillType);
