// Script bindings of all bullets. Scripts fire a bullet and then change its settings, as casts do:
//     local ball = BulletMgr.GetInstance:AddBullet(EUnitType.Hero, EAttackType.Ice, row, attack, crit, critHarm,
//                                                  hero.Pos, hero.Direct)
//     ball.mPierceCount = 5
#include "battle/bullets/bullet.h"
#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_unit.h"
#include "config/tables/bullets.h"

namespace {
// ------------------------------------------------------------------ firing

/// Arguments that scripts pass for a bullet. The numbers are accepted, but no bullet uses them.
struct ScriptBulletArgs : BulletArgs {
    float angle = 0, second = 0, third = 0, fourth = 0;
};
template <class T, class C>
T typeOf(T C::*);

BulletRow rowOf(int32_t id) { return bulletRow(id); }
BulletRow rowOf(const BulletRow& row) { return row; }

IBulletBase* begin(BulletMgr& self, const AttackStats& stats, const BulletRow& row, const ScriptBulletArgs& args) {
    return self.AddBullet(stats, row, args);
}
IBulletBase* begin(IBulletBase& self, const AttackStats& stats, const BulletRow& row, const ScriptBulletArgs& args) {
    if (row) self.initData(stats, row, args);
    return &self;
}

/// Accepts camp, attack type, row or its id, attack, critical hits, and then the given arguments.
template <class Self, class Row, auto... Fields>
auto fireOverload = method([](Self& self, EUnitType camp, EAttackType attackType, Row row, int32_t attack, int32_t crit,
                              float critHarm, decltype(typeOf(Fields))... values) {
    ScriptBulletArgs args;
    ((args.*Fields = values), ...);
    if (sizeof...(Fields) == 1 && args.target) args.pos = args.target->Pos();
    return begin(self, {camp, attackType, attack, crit, critHarm}, rowOf(row), args);
});

/// Returns all overloads, and the other members of the class.
template <class Self>
std::vector<Member> withFireOverloads(const char* name, std::vector<Member> others) {
    using Arg = ScriptBulletArgs;
    const std::initializer_list<Member> overloads{
        {name, fireOverload<Self, BulletRow, &Arg::target>},
        // Comes after `target`: if a call fits neither, the later one raises the error, which should name a position.
        {name, fireOverload<Self, BulletRow, &Arg::pos>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::show>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::target>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::targetPos>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::targetPos, &Arg::target>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::angle>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second, &Arg::third>},
        {name, fireOverload<Self, BulletRow, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second, &Arg::third, &Arg::fourth>},
        {name, fireOverload<Self, int32_t, &Arg::pos, &Arg::dir, &Arg::angle>},
        {name, fireOverload<Self, int32_t, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second>},
        {name, fireOverload<Self, int32_t, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second, &Arg::third>},
        {name, fireOverload<Self, int32_t, &Arg::pos, &Arg::dir, &Arg::angle, &Arg::second, &Arg::third, &Arg::fourth>},
    };
    others.insert(others.end(), overloads);
    return others;
}

/// Creates a bullet without position and attack. The script must call `initData` at once; otherwise most types end in their next
/// update.
IBulletBase* createBullet(BulletMgr& self, EBulletType type) {
    const auto row = makeRecord<BulletCfgItem>();
    row->type = static_cast<int32_t>(type);
    return TypeRegistry<IBulletBase>::find(row->type) ? self.AddBullet({}, row, {}) : nullptr;
}

ClassBinding<BulletMgr, Component> bulletMgr("BulletMgr", withFireOverloads<BulletMgr>("AddBullet", {
    {"GetInstance", property(&BulletMgr::GetInstance)},
    FIELDS(BulletMgr, mPause, mShowAttackRange),
    {"mBulletLst", property(+[](BulletMgr& self) { return self.bullets().all(); })},
    {"createBullet", method(createBullet)},
    {"Release", &BulletMgr::Release},
}));

// ------------------------------------------------------------------ members of all bullets

int32_t typeOfRow(IBulletBase& self) { return self.mCfg->type; }

BattleClassBinding<IBulletBase> base("IBulletBase", withFireOverloads<IBulletBase>("initData", {
    FIELDS(IBulletBase, pos, mDirect, mTime, mApply, mRender, mCampType, mAttackType, mCfg, mBaseAttack, mAttack, mCrit,
           mCritHarm, mHitBuffId, mNingJianProb, mNingJianBulletId),
    {"direct", &IBulletBase::mDirect}, {"mApplyed", &IBulletBase::mApply},  // names that some types use for the same field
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
