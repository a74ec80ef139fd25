#pragma once
#include "battle/core/types.h"

// Types of bullets: the column `type` of `BulletConfig`.

#define EBulletType_MEMBERS(X) X(Rect, 0) X(BulletFeiJian, 1) X(BulletInfiniteArrow, 2) X(MoveLine, 3) X(HuShenJianQi, 4) \
    X(QianHuanJianZhen, 5) X(ZhongJian, 6) X(JuJian, 7) X(JianHeng, 8) X(ZhouTianJianJue, 9) X(LingYunJianJueJianXuan, 10) \
    X(LingYunJianJueJianFan, 11) X(Round, 12) X(QianJunJianJue, 13) X(ZhuMoJianZhen, 14) X(ZiWeiJianJUe, 15) \
    X(DaQianJianXia, 16) X(ZhouTianJianJue_Rotate, 17) X(LockTarget, 18) X(LockTargetDelay, 19) X(Bind_Unit, 20) \
    X(LockTargetArea, 21) X(LineRay, 22) X(YunJiLeiLan, 23) X(BoxRay, 24) X(LeiTingShanYao, 25) X(ZhuXingLeiFa, 26) \
    X(MoveLineToTargetPos, 27) X(FeiHooLeiLan, 28) X(FeiHuoLeiLan_Rotate, 29) X(LongTimeRound, 30) \
    X(ShenXiaoLeiFa_MoveMajor, 31) X(DangMoLeiHuan, 32) X(TianShanLeiLan, 33) X(Sector, 34) X(MoveLineBoom, 35) \
    X(MoveParacure, 36) X(MoveXuanLongYa_Move, 37) X(MoveXuanLongYa_Return, 38) X(BulletAnimCollider, 39) \
    X(BulletNingHuaBingXian, 40) X(BulletRoundMove, 41) X(BulletJiSuXueTuan, 42) X(BulletXueRen, 43) X(BulletDelayRound, 44) \
    X(BulletDanMu, 45) X(Bullet_Light, 46) X(Bullet_Annular, 47) X(Bullet_BaoZhaDan, 48) X(Bullet_CrossLight, 49) \
    X(Bullet_GenZhongDan, 50) X(Bullet_RoundBuff, 51) X(Bullet_XuanLongZhua, 52) X(Bullet_XuanLongChi, 53) \
    X(Bullet_MajorBuff, 54) X(Bullet_HanYingBingXian, 55) X(Bullet_TriggerBoom, 56) X(Bullet_YuChengBingXian, 57) \
    X(Bullet_YuChengBingXian_Delay, 58) X(Bullet_XueLongYueYuan, 59) X(Bullet_BingXuanFeng, 60) X(Bullet_LeiYu_Boom, 61) \
    X(Bullet_LongTimeRect, 62) X(Bullet_DelayLongTimeRect, 63) X(BulletSceneRound, 200) X(BulletRoundQinPing, 201) \
    X(BulletBloodBomb, 300) X(MonsterBulletRound, 500) X(MonsterLongTimeRound, 501) X(MonsterDuYe, 502) \
    X(Monster_BengDaiLingYu, 503) X(Monster_GuiQiPenTu, 504) X(Monster_WuQiTouZhi_Rect, 505) X(Monster_WuQiTouZhi_Round, 506) \
    X(Monster_SealRing, 507) X(Monster_LvWu, 508) X(Monster_JingLingGuiHuo, 509) X(Monster_GuangShuPaoTai, 510) \
    X(Monster_WuQiHuiXuan, 511) X(Monster_ShiSun, 512) X(Monster_ZiBao, 513) X(Monster_BodyAttack, 514) \
    X(Monster_ShiSun_Time, 515) X(Monster_ShiSunDanMu, 516) X(Monster_WuQiLuanWu, 517) X(Monster_HenChongZhiZhuang, 518)
ENUM(EBulletType);
