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
}  // namespace
