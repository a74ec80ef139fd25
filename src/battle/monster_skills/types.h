#pragma once
#include "battle/core/types.h"

// Types of monster skills: the column `type` of `MonsterSkillConfig`.

#define EMonsterSkillType_MEMBERS(X) X(SkillNormal, 1) X(SkillZiBao, 2) X(SkillDiCi, 3) X(SkillDuYe, 4) X(SkillSheXian, 5) \
    X(SkillShanXian, 6) X(SkillDaoGuangYiShan, 7) X(SkillDaoGuangLianShan, 8) X(SkillENiuChongZhuang, 9) \
    X(SkillXieXiangZhaDi, 10) X(SkillSuoHunMuGuang, 11) X(SkillShiMingHongZhu, 12) X(SkillBengDaiLingYu, 13) \
    X(SkillGuiQiPenTu, 14) X(SkillDaFengChe, 15) X(SkillWuQiTouZhi, 16) X(SkillSealRing, 17) X(SkillBoom, 18) \
    X(SkillYunShi, 19) X(SkillJingQueSheXian, 20) X(SkillMonsterBuff, 21) X(SkillHeroBuff, 22) X(SkillRotateFire, 23) \
    X(SkillLvWuAddHp, 24) X(Skill_YaoHuaZhanFang, 25) X(Skill_HuaBanSanShe, 26) X(Skill_NormalDanMu, 27) \
    X(Skill_LightDanMu, 28) X(Skill_BengDaiLingYU_Strength, 29) X(Skill_DiCi_Strength, 30) X(Skill_XieXiangZhaDi_Strength, 31) \
    X(Skill_LightDanMu_Strength, 32) X(Skill_ENiuZhongTa, 33) X(Skill_DuNangLuanSa, 34) X(Skill_JingLingGuiHuo, 35) \
    X(Skill_GuangShuPaoTai, 36) X(Skill_LianXuGuiQiPenTu, 37) X(Skill_SummonMonster, 38) X(Skill_BaoZhaDan, 39) \
    X(Skill_CrossLight, 40) X(Skill_GenZhongDan, 41) X(Skill_WuQiHuiXuan, 42) X(Skill_ShiSunLuoDi, 43) \
    X(Skill_ShiSunZhaLie, 44) X(Skill_BodyAttack, 45) X(Skill_AngledDanMu, 46) X(Skill_ZhuiZhongDanMu, 47) \
    X(Skill_ShiSunDanMu, 48) X(Skill_DaoHunZhaoHuan, 49) X(Skill_WuQiLuanWu, 50) X(Skill_GuiHuoQiu, 51) \
    X(Skill_HenChongZhiZhuang, 52) X(Skill_JiGuangLeiShe, 53)
ENUM(EMonsterSkillType);
