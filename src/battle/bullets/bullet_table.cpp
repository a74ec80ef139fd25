// What scripts know of all bullets. They fire one and then tell it more, as casts do:
//     local ball = BulletMgr.GetInstance:AddBullet(1, EAttackType.Ice, row, 100, 0, 1, hero.Pos, hero.Direct)
//     ball.mPierceCount = 5
#include "battle/bullets/bullet.h"
#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/units/logic_unit.h"
#include "config/tables/bullets.h"

namespace {
// ------------------------------------------------------------------ to fire one

/// What a script may say of a shot. No kind looks at more than one number.
struct To : BulletArgs {
    float second = 0, third = 0, fourth = 0;
};
template <class T, class C>
T typeOf(T C::*);

BulletRow rowOf(int32_t id) { return bulletRow(id); }
BulletRow rowOf(const BulletRow& row) { return row; }

IBulletBase* begin(BulletMgr& self, const Shot& shot, const BulletRow& row, const To& told) { return self.AddBullet(shot, row, told); }
IBulletBase* begin(IBulletBase& self, const Shot& shot, const BulletRow& row, const To& told) {
    if (row) self.initData(shot, row, told);
    return &self;
}

/// Whose it is, its row or the number of it, what it is worth, and then these.
template <class Self, class Row, auto... Told>
auto told = method([](Self& self, EUnitType camp, EAttackType school, Row row, int32_t attack, int32_t crit, float critHarm,
                      decltype(typeOf(Told))... values) {
    To to;
    ((to.*Told = values), ...);
    if (sizeof...(Told) == 1 && to.target) to.pos = to.target->Pos();
    return begin(self, {camp, school, attack, crit, critHarm}, rowOf(row), to);
});

/// All ways to say it, and what else the class has.
template <class Self>
std::vector<Member> tells(const char* name, std::vector<Member> others) {
    const std::initializer_list<Member> ways{
        {name, told<Self, BulletRow, &To::target>},
        {name, told<Self, BulletRow, &To::pos>},  // after that one: who says neither is told that a place is missing
        {name, told<Self, BulletRow, &To::pos, &To::dir>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::show>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::target>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::targetPos>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::targetPos, &To::target>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::angle>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::angle, &To::second>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::angle, &To::second, &To::third>},
        {name, told<Self, BulletRow, &To::pos, &To::dir, &To::angle, &To::second, &To::third, &To::fourth>},
        {name, told<Self, int32_t, &To::pos, &To::dir, &To::angle>},
        {name, told<Self, int32_t, &To::pos, &To::dir, &To::angle, &To::second>},
        {name, told<Self, int32_t, &To::pos, &To::dir, &To::angle, &To::second, &To::third>},
        {name, told<Self, int32_t, &To::pos, &To::dir, &To::angle, &To::second, &To::third, &To::fourth>},
    };
    others.insert(others.end(), ways);
    return others;
}

/// One that still has to be told everything, by `initData`. Until then it is nowhere and strikes nobody.
IBulletBase* createBullet(BulletMgr& self, EBulletType type) {
    const auto row = std::make_shared<BulletCfgItem>();
    row->type = static_cast<int32_t>(type);
    return Kinds<IBulletBase>::find(row->type) ? self.AddBullet({}, row, {}) : nullptr;
}

Define<BulletMgr, Component> bulletMgr("BulletMgr", tells<BulletMgr>("AddBullet", {
    {"GetInstance", getter(&BulletMgr::GetInstance)},
    {"mPause", &BulletMgr::mPause},
    {"mBulletLst", getter(+[](BulletMgr& self) { return self.bullets().all(); })},
    {"createBullet", method(createBullet)},
    {"Release", &BulletMgr::Release},
}));

// ------------------------------------------------------------------ what all of them have

int32_t typeOfRow(IBulletBase& self) { return self.mCfg->type; }

DefineOfBattle<IBulletBase> base("IBulletBase", tells<IBulletBase>("initData", {
    FIELDS(IBulletBase, pos, mDirect, mTime, mApply, mRender, mCampType, mAttackType, mCfg, mBaseAttack, mAttack, mCrit, mCritHarm,
           mHitBuffId, mNingJianProb, mNingJianBulletId),
    {"direct", &IBulletBase::mDirect}, {"mApplyed", &IBulletBase::mApply},  // some kinds' names for the same
    {"CampType", &IBulletBase::mCampType},
    {"Cfg", getter(+[](IBulletBase& self) { return self.mCfg; })},
    {"mType", getter(&typeOfRow)}, {"Type", getter(&typeOfRow)},
    {"GetAttackValue", method([](IBulletBase& self) {
         bool crit = false;
         const int32_t damage = self.GetAttackValue(crit);
         return std::pair(damage, crit);
     })},
    {"ApplyBullet", method([](IBulletBase& self, LogicUnit& target, Vec3) { self.ApplyBullet(target); })},
    {"playAudio", method([](IBulletBase& self, int32_t index, Vec3 at) { self.playAudio(index, at); })},
    {"playAudio", &IBulletBase::playAudio},
    {"ShowRender", &IBulletBase::ShowRender},
    {"AddRender", &IBulletBase::AddRender},
    {"SetLeiLanAddedTime", &IBulletBase::SetLeiLanAddedTime},
    {"SetAnimSpeed", &IBulletBase::SetAnimSpeed},
    {"SetScale", &IBulletBase::SetScale},
    {"BindTarget", &IBulletBase::BindTarget},
    {"SetBulletApplyed", &IBulletBase::SetBulletApplyed},
    {"SetBulletTrigger", &IBulletBase::SetBulletTrigger},
    {"SetNingJianProb", &IBulletBase::SetNingJianProb},
    {"Release", &IBulletBase::Release},
}));
}  // namespace
