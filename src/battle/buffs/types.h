#pragma once
#include "battle/core/types.h"

// Types of buffs: the column `type` of BuffConfig.

#define EBuffType_MEMBERS(X) X(Dash, 1) X(BuffExtraHurt, 2) X(BuffMove, 4) X(BuffSpeedMult, 5) X(BuffAttackMult, 6) \
    X(BuffAttackTypeMult, 7) X(BuffHpHit, 8) X(BuffDizzy, 9) X(BuffTwine, 10) X(BuffAccumulateDamage, 11) X(BuffSlowSpeed, 12) \
    X(Buff_MaBi, 13) X(BuffSkillCdMult, 14) X(BuffCritMult, 15) X(BuffCritHarmMult, 16) X(BuffCiXi, 17) X(BuffWoundMult, 18) \
    X(BuffExtraHP, 19) X(BuffInvincible, 20) X(BuffBingHanHit, 21) X(BuffChopHp, 26) X(BuffHpAdd, 27) X(BuffHpRatioAdd, 28) \
    X(BuffMonsterHpHit, 29) X(BuffBlood, 30) X(Buff_Forbid_RecoverQi, 31)
ENUM(EBuffType);
