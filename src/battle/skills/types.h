#pragma once
#include "battle/core/types.h"

// Types of hero skills: the column `type` of `PositiveSkillConfig`. Attributes that upgrades change: the column `attrtype` of
// `PassiveSkillConfig`.

#define EHeroSkillType_MEMBERS(X) X(SkillQingFengJian, 1) X(SkillHuShenJianQi, 2) X(QianHuanJianZheng, 3) X(FeiJianShu, 4) \
    X(XuanTianJianJue, 5) X(ZhouTianJianJue, 6) X(LingYunJianJue, 7) X(QianJunJianJue, 8) X(ZhuMoJianZhen, 9) \
    X(DaQianJianXia, 10) X(ZiWeiJianJue, 11) X(XuanLingJianZhen, 12) X(Dash, 13) X(ZhuXieLeiFa, 15) X(ShenHOngLeiGuang, 16) \
    X(YunJiLeiLan, 17) X(LeiTingYaoLing, 18) X(QiuLingLeiYu, 19) X(ZhuXingLeiFa, 20) X(WoLongFeiDian, 21) \
    X(TianShanLeiLan, 22) X(JingShenLeiBian, 23) X(FeiHuoLeiLan, 24) X(ShenXiaoLeiFa, 25) X(DangMoLeiHuan, 26) \
    X(XuanLongZhua, 30) X(HanYingBingXian, 31) X(BingFengXueYu, 32) X(XuanLongXu, 33) X(XuanLongTuXi, 34) \
    X(YuChengBingXian, 35) X(XuanLongYa, 36) X(XuanLongJi, 37) X(NingHuaBingXian, 38) X(JiSuXueTuan, 39) X(TiaoZhuXueTuan, 40) \
    X(ShuangHuaJing, 41) X(ShiFuHanJing, 42) X(QiongHuaXueJing, 43) X(DongSuiBingHan, 44) X(BingXuanFeng, 45) \
    X(TianHuoYin, 49) X(XuanFeng, 50) X(RoundQinPing, 500)
ENUM(EHeroSkillType);

#define ESkillAttrType_MEMBERS(X) X(SkillMultRatio, 1) X(PierceCount, 2) X(BulletCount, 3) X(AttackNum, 4) X(Interval, 5) \
    X(FocusMaxAttackMult, 6) X(FocusMinRadius, 7) X(Epee, 8) X(JianHeng, 9) X(JianHengDelay, 10) X(JianHengBaoFa, 11) \
    X(Rotate, 12) X(XuanTing, 13) X(JianFan, 14) X(LockMonster, 15) X(Area, 16) X(PerCount, 17) X(Boom, 18) X(BindMajor, 19) \
    X(AttackAdding, 20) X(TimeAdding, 21) X(NingJianWeiXin, 22) X(LockTarget, 23) X(LockMajor, 24) X(JianYiPerCount, 25) \
    X(JianYiAttackValue, 26) X(YuJianXing, 27) X(Len, 28) X(BigSpeedUp, 29) X(SteadyAttack, 30) X(TianShanLeiLan, 31) \
    X(BackAttack, 32) X(FeiHuoLeiLan, 33) X(ShenXiaoLeiFa, 34) X(DangMoLeiHuan1, 35) X(DangMoLeiHuan2, 36) X(BanBuLeiChi, 37) \
    X(SkillAttack, 38) X(AreaBigger, 39) X(ZhuanShu1, 40) X(ZhuanShu2, 41) X(ZhuanShu3, 42) X(JuXueChenLing, 43) \
    X(PerAngle, 44) X(HuaLeiJi, 45) X(AnimSpeed, 46) X(BindHeroDirect, 47) X(HurtMult, 48) X(Times, 49) X(ZhongJian, 50) \
    X(AngleSpeed, 51) X(PenYong, 52) X(TotalAngle, 53) X(TBullet, 55) X(Buff, 56) X(RecoverQi, 57) X(BingZui, 58) \
    X(ZhongJianAttack, 59) X(DanMu, 60) X(HideByTime, 61) X(IceBullet, 62) X(BuffBullet, 63) X(Delay, 64) \
    X(TimesAddingRatio, 65) X(Collision, 66) X(BanBuLeiChiRatio, 67) X(DashCd, 400) X(DashAttackUp, 401) \
    X(DashSpeedUpBuff, 402) X(DashRatioNoTimes, 403) X(SwordSkillCd, 410) X(SwordAttackUpBuff, 411) X(DashLuoLei, 412) \
    X(DashLuoLeiInterval, 413) X(DashBingCd, 414) X(DashIceSkillCd, 415) X(Attack, 500) X(Crit, 501) X(CritHarm, 502) \
    X(Wound, 503) X(PickUpRange, 504) X(Speed, 505) X(Exp, 506) X(QiSpeed, 507) X(Qi, 508) X(JianXingTongMing, 601) \
    X(JiuXiaoLeiJue, 602) X(TianShiFuFa, 603) X(SkillAttackMult, 604) X(FengRuSong, 607) X(KuangFeng, 608) \
    X(ShunShengJue, 609) X(JiShuZhuiSha, 610) X(DashTimes, 611) X(DashWound, 612) X(SkillCd, 613) X(ShuangHuaJing, 614) \
    X(XuanFeng, 615) X(ChuMo, 616) X(CritHarmRatio, 617) X(SkillCritHarmMult, 618) X(TaFengRatio, 619) X(ShieldMaxMult, 620)
ENUM(ESkillAttrType);
