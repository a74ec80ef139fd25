// What scripts know of bullets. They fire one and then tell it more, as casts do:
//     local ball = BulletMgr.GetInstance:AddBullet(1, EAttackType.Ice, row, 100, 0, 1, hero.Pos, hero.Direct)
//     ball.mPierceCount = 5
#include "battle/bullets/dragon_bullets.h"
#include "battle/bullets/ice_bullets.h"
#include "battle/bullets/monster_bullets.h"
#include "battle/bullets/repeated_strikes.h"
#include "battle/bullets/snow_bullets.h"
#include "battle/bullets/sword_bullets.h"
#include "battle/bullets/thunder_bullets.h"
#include "battle/define.h"
#include "battle/units/logic_unit.h"

namespace {
// ------------------------------------------------------------------ to fire one

int32_t idOf(int32_t id) { return id; }
int32_t idOf(const std::shared_ptr<BulletCfgItem>& row) { return row ? row->id : 0; }

template <class T>
T typeOf(T BulletArgs::*);
/// Whose it is, its row or the number of it, and what it is worth; then these of its arguments.
template <class Row, auto... Told>
auto fires = method([](BulletMgr& self, EUnitType camp, EAttackType school, Row row, int32_t attack, int32_t crit, float critHarm,
                       decltype(typeOf(Told))... told) {
    BulletArgs args;
    ((args.*Told = told), ...);
    return self.AddBullet({camp, school, attack, crit, critHarm}, idOf(row), args);
});
using Row = std::shared_ptr<BulletCfgItem>;
using To = BulletArgs;

Define<BulletMgr, Component> bulletMgr("BulletMgr", {
    {"GetInstance", getter(&BulletMgr::GetInstance)},
    {"mPause", &BulletMgr::mPause},
    {"mBulletLst", getter(+[](BulletMgr& self) { return self.bullets().all(); })},
    {"AddBullet", fires<Row, &To::target>},
    {"AddBullet", fires<Row, &To::pos>},  // after that one: who says neither is told that a place is missing
    {"AddBullet", fires<Row, &To::pos, &To::dir>},
    {"AddBullet", fires<Row, &To::pos, &To::dir, &To::show>},
    {"AddBullet", fires<Row, &To::pos, &To::dir, &To::angle>},
    {"AddBullet", fires<int32_t, &To::pos, &To::dir, &To::angle>},
    {"AddBullet", fires<Row, &To::pos, &To::dir, &To::target>},
    {"AddBullet", fires<Row, &To::pos, &To::dir, &To::targetPos>},
    {"AddBullet", fires<Row, &To::pos, &To::dir, &To::targetPos, &To::target>},
    {"Release", &BulletMgr::Release},
});

// ------------------------------------------------------------------ what all of them have

/// Reaches what a bullet keeps for its kinds.
struct Inside : IBulletBase {
    static std::vector<Member> members() {
        return {
            {"pos", &Inside::pos},
            {"mDirect", &Inside::mDirect},
            {"mTime", &Inside::mTime},
            {"mRender", getter(+[](IBulletBase& self) { return (self.*&Inside::mRender).get(); })},
            {"GetAttackValue", method([](IBulletBase& self) {
                 bool crit = false;
                 const int32_t damage = (self.*&Inside::GetAttackValue)(crit);
                 return std::pair(damage, crit);
             })},
            {"mCampType", &IBulletBase::mCampType}, {"CampType", &IBulletBase::mCampType},
            {"mCfg", &IBulletBase::mCfg}, {"Cfg", getter(+[](IBulletBase& self) { return self.mCfg; })},
            {"mType", getter(+[](IBulletBase& self) { return self.mCfg->type; })},
            {"Type", getter(+[](IBulletBase& self) { return self.mCfg->type; })},
            {"mAttackType", &IBulletBase::mAttackType},
            {"mBaseAttack", &IBulletBase::mBaseAttack},
            {"mAttack", &IBulletBase::mAttack},
            {"mCrit", &IBulletBase::mCrit},
            {"mCritHarm", &IBulletBase::mCritHarm},
            {"mHitBuffId", &IBulletBase::mHitBuffId},
            {"ApplyBullet", method([](IBulletBase& self, LogicUnit& target, Vec3) { self.ApplyBullet(target); })},
            {"ShowRender", &IBulletBase::ShowRender},
            {"SetLeiLanAddedTime", &IBulletBase::SetLeiLanAddedTime},
            {"SetAnimSpeed", &IBulletBase::SetAnimSpeed},
            {"SetScale", &IBulletBase::SetScale},
            {"BindTarget", &IBulletBase::BindTarget},
            {"SetBulletApplyed", &IBulletBase::SetBulletApplyed},
            {"SetBulletTrigger", &IBulletBase::SetBulletTrigger},
            {"SetNingJianProb", &IBulletBase::SetNingJianProb},
            {"Release", &IBulletBase::Release},
        };
    }
};
DefineOfBattle<IBulletBase> base("IBulletBase", Inside::members());

// ------------------------------------------------------------------ what some can be told

template <class T, class Base = IBulletBase>
using Kind = DefineOfBattle<T, Base>;

Kind<BulletMoveLine> moveLine("BulletMoveLine", {{"mPierceCount", &BulletMoveLine::mPierceCount}});
Kind<Bullet_MoveLineBoom, BulletMoveLine> moveLineBoom("Bullet_MoveLineBoom", {
    {"AddPierceAttackMult", &Bullet_MoveLineBoom::AddPierceAttackMult}});
Kind<Bullet_Anim_Collider> animCollider("Bullet_Anim_Collider", {
    {"SetBuff", method([](Bullet_Anim_Collider& self, bool has, int32_t buffId) { self.mHitBuffId = has ? buffId : 0; })}});
Kind<Bullet_BoxRay> boxRay("Bullet_BoxRay", {{"AddRayLen", &Bullet_BoxRay::AddRayLen}});

Kind<BulletFeiJian> feiJian("BulletFeiJian", {{"SetExtraData", &BulletFeiJian::SetExtraData}});
Kind<Bullet_ZiWeiJianJue, BulletMoveLine> ziWeiJianJue("Bullet_ZiWeiJianJue", {});
Kind<BulletHuShenJIanqi> huShenJianQi("BulletHuShenJIanqi", {
    {"SetBulletData", &BulletHuShenJIanqi::SetBulletData},
    {"UpdatePos", &BulletHuShenJIanqi::UpdatePos},
    {"SetApply", &BulletHuShenJIanqi::SetBulletApplyed}});
Kind<Bullet_QianHuanJianZhen> qianHuanJianZhen("Bullet_QianHuanJianZhen", {{"mRadius", &Bullet_QianHuanJianZhen::mRadius}});
Kind<Bullet_QianJunJianJue> qianJunJianJue("Bullet_QianJunJianJue", {{"SetExtraData", &Bullet_QianJunJianJue::SetExtraData}});

Kind<Bullet_FeiHuoLeiLan> feiHuoLeiLan("Bullet_FeiHuoLeiLan", {{"SetExtraData", &Bullet_FeiHuoLeiLan::SetExtraData}});
Kind<Bullet_FeiHuoLeiLan_Rotate> feiHuoLeiLanRotate("Bullet_FeiHuoLeiLan_Rotate", {
    {"SetExtraData", &Bullet_FeiHuoLeiLan_Rotate::SetExtraData}});
Kind<Bullet_DangMoLeiHuan> dangMoLeiHuan("Bullet_DangMoLeiHuan", {
    {"SetAnimSpeedAndScale", &Bullet_DangMoLeiHuan::SetAnimSpeedAndScale}});
Kind<Bullet_ZhuXingLeiFa> zhuXingLeiFa("Bullet_ZhuXingLeiFa", {
    {"SetExtraData", &Bullet_ZhuXingLeiFa::SetExtraData},
    {"SetLeiChi", method([](Bullet_ZhuXingLeiFa& self, bool has, int32_t bulletId) { self.mLeiChiBulletId = has ? bulletId : 0; })}});
Kind<Bullet_LeiTingYaoLing> leiTingYaoLing("Bullet_LeiTingYaoLing", {{"SetExtraData", &Bullet_LeiTingYaoLing::SetExtraData}});
Kind<Bullet_LeiYu_Boom> leiYuBoom("Bullet_LeiYu_Boom", {
    {"SetTimes", method([](Bullet_LeiYu_Boom& self, int32_t times) { self.SetExtraData(times, 1); })}});

Kind<Bullet_HanYingBingXian, BulletMoveLine> hanYingBingXian("Bullet_HanYingBingXian", {
    {"mBoomAddAttack", &Bullet_HanYingBingXian::mBoomAddAttack}});
Kind<Bullet_NingHuaBingXian> ningHuaBingXian("Bullet_NingHuaBingXian", {{"mIceRatio", &Bullet_NingHuaBingXian::mIceRatio}});
Kind<Bullet_YuChengBingXian> yuChengBingXian("Bullet_YuChengBingXian", {
    {"mIceCount", &Bullet_YuChengBingXian::mIceCount},
    {"mDelayBullet", &Bullet_YuChengBingXian::mDelayBullet}});
Kind<Bullet_BingXuanFeng, BulletMoveLine> bingXuanFeng("Bullet_BingXuanFeng", {
    {"SetExtraData", method([](Bullet_BingXuanFeng& self, bool zigzags, bool grows, float most) { self.SetExtraData(zigzags, grows ? most : 1); })}});
Kind<Bullet_RoundMove> roundMove("Bullet_RoundMove", {
    {"mIceCount", &Bullet_RoundMove::mIceCount},
    {"mBuffBulletId", &Bullet_RoundMove::mBuffBulletId}});
Kind<Bullet_JiSuXueTuan_ZhuanShu, Bullet_RoundMove> jiSuXueTuan("Bullet_JiSuXueTuan_ZhuanShu", {{"mMoveLv", &Bullet_RoundMove::mMoveLv}});
Kind<Bullet_XuanLongZhua> xuanLongZhua("Bullet_XuanLongZhua", {{"SetQi", &Bullet_XuanLongZhua::SetQi}});
Kind<Bullet_XuanLongYa_Move> xuanLongYa("Bullet_XuanLongYa_Move", {{"SetExtraData", &Bullet_XuanLongYa_Move::SetExtraData}});
Kind<Bullet_XuanLongChi> xuanLongChi("Bullet_XuanLongChi", {{"SetDanMu", &Bullet_XuanLongChi::SetDanMu}});

Kind<Bullet_WuQiLuanWu> wuQiLuanWu("Bullet_WuQiLuanWu", {{"SetTriggerBullet", &Bullet_WuQiLuanWu::SetTriggerBullet}});
Kind<Bullet_BengDaiLingYu> bengDaiLingYu("Bullet_BengDaiLingYu", {{"SetUnit", &Bullet_BengDaiLingYu::SetUnit}});
Kind<Bullet_WuQiHuiXuan> wuQiHuiXuan("Bullet_WuQiHuiXuan", {
    {"UpdatePos", &Bullet_WuQiHuiXuan::UpdatePos},
    {"SetApply", &Bullet_WuQiHuiXuan::SetBulletApplyed}});
Kind<Bullet_JingLingGuiHuo> jingLingGuiHuo("Bullet_JingLingGuiHuo", {{"SetExtraData", &Bullet_JingLingGuiHuo::SetExtraData}});
Kind<Bullet_LightDanMu> lightDanMu("Bullet_LightDanMu", {
    {"CalacePos", &Bullet_LightDanMu::CalacePos},
    {"SetTrigger", &Bullet_LightDanMu::SetTrigger},
    {"SetApply", &Bullet_LightDanMu::SetBulletApplyed}});
Kind<Bullet_CrossLight> crossLight("Bullet_CrossLight", {
    {"SetUnit", &Bullet_CrossLight::SetUnit},
    {"SetPos", &Bullet_CrossLight::SetPos},
    {"SetAutoMove", &Bullet_CrossLight::SetAutoMove}});
}  // namespace
