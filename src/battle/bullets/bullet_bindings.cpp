// What scripts know of all bullets. They fire one and then tell it more, as casts do:
//     local ball = BulletMgr.GetInstance:AddBullet(1, EAttackType.Ice, row, 100, 0, 1, hero.Pos, hero.Direct)
//     ball.mPierceCount = 5
#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_unit.h"
#include "config/tables/bullets.h"

namespace {
// ------------------------------------------------------------------ to fire one

/// What a script may say of a shot. No kind looks at more than one number.
struct ScriptBulletArgs : BulletArgs {
    float second = 0, third = 0, fourth = 0;
};
template <class T, class C>
T typeOf(T C::*);

BulletRow rowOf(int32_t id) { return bulletRow(id); }
BulletRow rowOf(const BulletRow& row) { return row; }

IBulletBase* begin(BulletMgr& self, const AttackStats& shot, const BulletRow& row, const ScriptBulletArgs& fireOverload) { return self.AddBullet(shot, row, fireOverload); }
IBulletBase* begin(IBulletBase& self, const AttackStats& shot, const BulletRow& row, const ScriptBulletArgs& fireOverload) {
    if (row) self.initData(shot, row, fireOverload);
    return &self;
}

/// Whose it is, its row or the number of it, what it is worth, and then these.
template <class Self, class Row, auto... Told>
auto fireOverload = method([](Self& self, EUnitType camp, EAttackType school, Row row, int32_t attack, int32_t crit, float critHarm,
                      decltype(typeOf(Told))... values) {
    ScriptBulletArgs to;
    ((to.*Told = values), ...);
    if (sizeof...(Told) == 1 && to.target) to.pos = to.target->Pos();
    return begin(self, {camp, school, attack, crit, critHarm}, rowOf(row), to);
});

/// All ways to say it, and what else the class has.
template <class Self>
std::vector<Member> withFireOverloads(const char* name, std::vector<Member> others) {
    const std::initializer_list<Member> ways{
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::target>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos>},  // after that one: who says neither is told that a place is missing
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::show>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::target>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::targetPos>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::targetPos, &ScriptBulletArgs::target>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second, &ScriptBulletArgs::third>},
        {name, fireOverload<Self, BulletRow, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second, &ScriptBulletArgs::third, &ScriptBulletArgs::fourth>},
        {name, fireOverload<Self, int32_t, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle>},
        {name, fireOverload<Self, int32_t, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second>},
        {name, fireOverload<Self, int32_t, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second, &ScriptBulletArgs::third>},
        {name, fireOverload<Self, int32_t, &ScriptBulletArgs::pos, &ScriptBulletArgs::dir, &ScriptBulletArgs::angle, &ScriptBulletArgs::second, &ScriptBulletArgs::third, &ScriptBulletArgs::fourth>},
    };
    others.insert(others.end(), ways);
    return others;
}

/// One that still has to be told everything, by `initData`. Until then it is nowhere and strikes nobody.
IBulletBase* createBullet(BulletMgr& self, EBulletType type) {
    const auto row = std::make_shared<BulletCfgItem>();
    row->type = static_cast<int32_t>(type);
    return TypeRegistry<IBulletBase>::find(row->type) ? self.AddBullet({}, row, {}) : nullptr;
}

ClassBinding<BulletMgr, Component> bulletMgr("BulletMgr", withFireOverloads<BulletMgr>("AddBullet", {
    {"GetInstance", property(&BulletMgr::GetInstance)},
    {"mPause", &BulletMgr::mPause},
    {"mBulletLst", property(+[](BulletMgr& self) { return self.bullets().all(); })},
    {"createBullet", method(createBullet)},
    {"Release", &BulletMgr::Release},
}));

// ------------------------------------------------------------------ what all of them have

int32_t typeOfRow(IBulletBase& self) { return self.mCfg->type; }

BattleClassBinding<IBulletBase> base("IBulletBase", withFireOverloads<IBulletBase>("initData", {
    FIELDS(IBulletBase, pos, mDirect, mTime, mApply, mRender, mCampType, mAttackType, mCfg, mBaseAttack, mAttack, mCrit, mCritHarm,
           mHitBuffId, mNingJianProb, mNingJianBulletId),
    {"direct", &IBulletBase::mDirect}, {"mApplyed", &IBulletBase::mApply},  // some kinds' names for the same
    {"CampType", &IBulletBase::mCampType},
    {"Cfg", property(+[](IBulletBase& self) { return self.mCfg; })},
    {"mType", property(&typeOfRow)}, {"Type", property(&typeOfRow)},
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
