#include "battle/units/unit_data.h"

#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"
#include "battle/units/logic_monster.h"
#include "config/tables/units.h"
#include "lobby/hero_data.h"
#include "net/message.pb.h"
#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/scripts/script.h"

void UnitData::SetHP(int64_t hp) {
    mHp = std::max<int64_t>(std::min(hp, CurMaxHp()), 0);
    if (hp <= 0) mDie = true;
}
void UnitData::initAttr(eAttr kind, int32_t value) {
    const auto real = static_cast<float>(value);
    switch (kind) {
        case eAttr::HpMax: mMaxHp = mHp = value; break;
        case eAttr::Attack: mBaseAttack = mAttack = value; break;
        case eAttr::Speed: mSpeed = mBaseSpeed = real / 1000; break;
        case eAttr::Crit: mCrit = real / 10; break;
        case eAttr::CritHarm: mCritHarm = real / 1000; break;
        default: break;
    }
}
int32_t UnitData::Attack() const { return toInt(std::floor(mMultAttack * static_cast<float>(mAttack))); }

/// Damage reduction may absorb a whole hit, but never turns it into healing.
void UnitData::applyDamageReduction(int32_t& damage) const {
    if (mWoundMult > 0.0001f) damage = scaled(std::max(1 - mWoundMult, 0.0f), damage);
}
void UnitData::HandleHurt(int32_t& damage, EAttackType) {
    if (mMultHit > 1) damage = scaled(mMultHit, damage);
    applyDamageReduction(damage);
    SetHP(addSaturated(mHp, -int64_t{damage}));
}

// ------------------------------------------------------------------ UnitMonsterData

void UnitMonsterData::initData(Vec3 pos, int32_t id, int32_t uid) {
    mCfg = findRow<MonsterConfig>(id);
    if (!mCfg) throw ArgumentError("there is no monster " + std::to_string(id));
    static_cast<UnitData&>(*this) = UnitData();
    mPos = mInitPos = pos;
    mResId = id;
    mUid = uid;
    mInShow = false;
    mUnitType = EUnitType::Monster;
    mWarnDis = mCfg->warnDis;
    mMaxHp = mHp = mCfg->hp;
    mBaseAttack = mAttack = mCfg->atk;
    mSpeed = mBaseSpeed = static_cast<float>(mCfg->speed) / 1000;
    mHurtTypeMults.fill(1);
}

void UnitMonsterData::HandleHurt(int32_t& damage, EAttackType attackType) {
    if (const float mult = mHurtTypeMults.at(size_t(attackType)); mult > 1) damage = scaled(mult, damage);
    UnitData::HandleHurt(damage, attackType);
}

void UnitMonsterData::Hide() {
    mInShow = false;
    mHp = mMaxHp;
    mPos = mInitPos;
}
UnitMonsterData::~UnitMonsterData() {
    if (mUnit) mUnit->detachData();
}
void UnitMonsterData::Release() {
    mInShow = false;
    if (mUnit) mUnit->detachData();
    PoolDataMgr::GetInstance().Despawn(mPoolName, *this);
}

// ------------------------------------------------------------------ bindings

/// Reads a position from a `Vec3` or from a table with x, y and z.
static Vec3 toPosition(const Value& value) {
    const auto* const table = std::get_if<ScriptValue>(&value.data);
    if (!table) return value.as<Vec3>();
    const auto axisValue = [table](const char* axis) { return static_cast<float>(numberOf(getField(*table, axis))); };
    return {axisValue("x"), axisValue("y"), axisValue("z")};
}

static ClassBinding<UnitData> unitData("UnitData", {
    {"mDie", &UnitData::mDie}, {"mLv", &UnitData::mLv}, {"mBaseAttack", &UnitData::mBaseAttack},
    {"mAttack", &UnitData::mAttack}, {"mCrit", &UnitData::mCrit}, {"mCritHarm", &UnitData::mCritHarm},
    {"mBlood", &UnitData::mBlood}, {"mSpeed", &UnitData::mSpeed}, {"mBaseSpeed", &UnitData::mBaseSpeed},
    {"mMaxHp", &UnitData::mMaxHp}, {"mHp", &UnitData::mHp}, {"mExtraHp", &UnitData::mExtraHp},
    {"mMaxExtraHP", &UnitData::mMaxExtraHP}, {"mMaxExtraHpMult", &UnitData::mMaxExtraHpMult},
    {"mMultBlood", &UnitData::mMultBlood}, {"mMultHit", &UnitData::mMultHit}, {"mMultCrit", &UnitData::mMultCrit},
    {"mMultSpeed", &UnitData::mMultSpeed}, {"mMultAttack", &UnitData::mMultAttack},
    {"mMultCritHarm", &UnitData::mMultCritHarm}, {"mWoundMult", &UnitData::mWoundMult},
    {"mIsMajor", &UnitData::mIsMajor}, {"mWarnDis", &UnitData::mWarnDis}, {"mUnitType", &UnitData::mUnitType},
    {"mPos", &UnitData::mPos},
    {"mPower", &UnitData::mPower}, {"Power", &UnitData::mPower},
    {"initData", method([](UnitData& self, const Value& args) {
         const Args items = itemsOf(args);
         if (items.empty()) throw ArgumentError("position expected");
         self.mPos = toPosition(items[0]);
         self.mMultCritHarm = 0;
         self.mMultHit = 1;
         self.mDie = false;
     })},
    {"initAttrData", method([](UnitData& self, const Value& list) {
         for (const Value& attribute : itemsOf(list)) {
             AttrData data;
             data.initData(attribute.as<std::shared_ptr<msg::pAttr>>());
             self.initAttr(data.AttrType, data.AttrValue);
         }
     })},
    {"Die", &UnitData::mDie}, {"MaxHp", &UnitData::mMaxHp}, {"Pos", &UnitData::mPos}, {"MultAttack", &UnitData::mMultAttack},
    {"IsMajor", &UnitData::mIsMajor}, {"WarnDis", &UnitData::mWarnDis}, {"UnitType", &UnitData::mUnitType},
    {"HP", property(&UnitData::HP, &UnitData::SetHP)},
    {"ExtraHP", property(&UnitData::ExtraHP, &UnitData::SetExtraHP)},
    {"HpRatio", property(+[](UnitData& self) { return static_cast<float>(self.HP()) / static_cast<float>(self.CurMaxHp()); })},
    {"Speed", property(&UnitData::Speed)},
    {"MultSpeed", property(+[](UnitData& self) { return self.mMultSpeed; }, &UnitData::SetMultSpeed)},
    {"MultCrit", property(+[](UnitData& self) { return self.mMultCrit; }, &UnitData::SetMultCrit)},
    {"MultCritHarm", property(+[](UnitData& self) { return self.mMultCritHarm; }, &UnitData::SetMultCritHarm)},
    {"BloodMult", property(+[](UnitData& self) { return self.mMultBlood; }, &UnitData::SetBloodMult)},
    {"WoundMult", property(+[](UnitData& self) { return self.mWoundMult; }, &UnitData::SetWoundMult)},
    {"MaxExtraHPMult", property(+[](UnitData& self) { return self.mMaxExtraHpMult; }, &UnitData::SetMaxExtraHPMult)},
    {"BaseAttack", &UnitData::mBaseAttack},
    {"SetAddSpeed", &UnitData::SetAddSpeed},
    {"AddCrit", method([](UnitData& self, float crit) { self.mCrit += crit; })},
    {"Attack", property(&UnitData::Attack)},
    {"Crit", property(&UnitData::Crit)},
    {"CritHarm", property(&UnitData::CritHarm, +[](UnitData& self, float harm) { self.mCritHarm = harm; })},
    {"Blood", property(&UnitData::Blood)},
    {"AddAttack", &UnitData::AddAttack},
    {"GetAttackTypeMult", &UnitData::GetAttackTypeMult},
    {"ChangeAttackTypeMult", &UnitData::ChangeAttackTypeMult},
    {"ChangeHurtTypeMult", &UnitData::ChangeHurtTypeMult},
    {"HandleHurt", &UnitData::HandleHurt},
    {"RecoverHp", overload<int32_t&>(&UnitData::RecoverHp)},
    {"RecoverHp", overload<>(&UnitData::RecoverHp)},
});
static ClassBinding<UnitMonsterData, UnitData> monsterData("UnitMonsterData", {
    {"mUid", &UnitMonsterData::mUid}, {"mResId", &UnitMonsterData::mResId},
    {"mUnit", property(+[](UnitMonsterData& self) { return self.mUnit; })},
    {"mCfg", &UnitMonsterData::mCfg}, {"mInitPos", &UnitMonsterData::mInitPos},
    {"mInShow", &UnitMonsterData::mInShow},
    {"initData", method([](UnitMonsterData& self, const Value& args) {
         const Args items = itemsOf(args);
         if (items.size() < 3) throw ArgumentError("position, monster id and uid expected");
         self.initData(toPosition(items[0]), toInt(numberOf(items[1])), toInt(numberOf(items[2])));
     })},
    {"Hide", &UnitMonsterData::Hide},
});
