#include "battle/units/unit_data.h"

#include "battle/map/map_mgr.h"
#include "battle/passives/script_actions.h"
#include "battle/skills/types.h"
#include "battle/units/logic_monster.h"
#include "battle/core/countdown.h"
#include "battle/core/directions.h"
#include "battle/core/random.h"
#include "battle/core/saturating_math.h"
#include "battle/core/table_rows.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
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

void UnitData::applyDamageMultipliers(int32_t& damage) const {
    if (mMultHit > 1) damage = scaled(mMultHit, damage);
    applyDamageReduction(damage);
}
/// Damage reduction may absorb a whole hit, but never turns it into healing.
void UnitData::applyDamageReduction(int32_t& damage) const {
    if (mWoundMult > 0.0001f) damage = scaled(std::max(1 - mWoundMult, 0.0f), damage);
}
void UnitData::HandleHurt(int32_t& damage, EAttackType) {
    applyDamageMultipliers(damage);
    SetHP(addSaturated(mHp, -int64_t{damage}));
}

// ------------------------------------------------------------------ UnitMonsterData

void UnitMonsterData::initData(Vec3 pos, int32_t id, int32_t uid) {
    mCfg = MonsterConfig::GetInstance().GetConfigItem(id);
    if (!mCfg) throw ArgumentError("there is no monster " + std::to_string(id));
    mPos = mInitPos = pos;
    mResId = id;
    mUid = uid;
    mInShow = mDie = mIsMajor = false;
    mUnitType = EUnitType::Monster;
    mWarnDis = mCfg->warnDis;
    mMaxHp = mHp = mCfg->hp;
    mBaseAttack = mAttack = mCfg->atk;
    mSpeed = mBaseSpeed = static_cast<float>(mCfg->speed) / 1000;
    mWoundMult = mMultCrit = mMultCritHarm = 0;
    mMultHit = mMultSpeed = mMultAttack = 1;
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

// ------------------------------------------------------------------ UnitHeroData

void UnitHeroData::initData(Vec3 pos) {
    mPos = pos;
    mMultCritHarm = 0;
    mMultHit = 1;
    mDie = mRecoverQiNoHurt = false;
    mExtraAttack = 0;
    mPickUpRangeMult = 1;
    mAttackTypeMults.fill(1);
    mSkillMultProbDict.clear();
}

void UnitHeroData::HandleAttrChange(EAttrType attribute, float value) {
    if (!mActions) return;
    switch (attribute) {
        case EAttrType::HpMax: return mActions->notify(PassiveActions::MaxHp, &PassiveAction::onMaxHp, value);
        case EAttrType::Hp: return mActions->notify(PassiveActions::Hp, &PassiveAction::onHp, value);
        case EAttrType::Speed: return mActions->notify(PassiveActions::Speed, &PassiveAction::onSpeed, value);
        case EAttrType::Collect: return mActions->notify(PassiveActions::Collect, &PassiveAction::onCollect, value);
        case EAttrType::Attack: return mActions->notify(PassiveActions::Attack, &PassiveAction::onAttack, value);
        case EAttrType::Qi: return mActions->notify(PassiveActions::Qi, &PassiveAction::onQi, value);
    }
}

void UnitHeroData::SetHP(int64_t hp) {
    UnitData::SetHP(hp);
    raiseEvent(GameEvent::UpdateHp);
    HandleAttrChange(EAttrType::Hp, static_cast<float>(mHp));
}
void UnitHeroData::SetExtraHP(int64_t hp) {
    mExtraHp = std::min(hp, mMaxExtraHP);
    raiseEvent(GameEvent::UpdateExtraHp);
}
void UnitHeroData::SetQiHp(int64_t qi) {
    mQiHp = std::min(qi, mMaxQiHp);
    HandleAttrChange(EAttrType::Qi, static_cast<float>(mQiHp));
    raiseEvent(GameEvent::UpdateQi);
}
void UnitHeroData::SetMultSpeed(float mult) {
    UnitData::SetMultSpeed(mult);
    HandleAttrChange(EAttrType::Speed, Speed());
}
void UnitHeroData::SetAddSpeed(float mult) {
    UnitData::SetAddSpeed(mult);
    HandleAttrChange(EAttrType::Speed, Speed());
}
void UnitHeroData::SetMaxHp(float mult) {
    mMaxHpMult += mult;
    mCurMaxHp = std::max(scaled(mMaxHpMult, mMaxHp), 1);  // at least 1, whatever passive skills cost
    mHp = std::min(mHp, mCurMaxHp);
}
void UnitHeroData::SetQiSpeedMult(float mult) {
    mQiSpeedMult = std::max(mult, 0.0f);
    mQiSpeed = mQiSpeedMult * mBaseQiSpeed;
}

void UnitHeroData::HandleApplyAttrSkill(ESkillAttrType type, float value) {
    using enum ESkillAttrType;
    switch (type) {
        case Attack: mMultAttack += value; break;
        case Crit: mMultCrit += value; break;
        case CritHarm: mMultCritHarm += value; break;
        case Wound: mWoundMult += value; break;
        case PickUpRange:
            mPickUpRangeMult += value;
            MapMgr::GetInstance().SetSearchRangeMult(mPickUpRangeMult);
            HandleAttrChange(EAttrType::Collect, mPickUpRangeMult);
            break;
        case ESkillAttrType::Speed: SetMultSpeed(mMultSpeed + value); break;
        case Exp: mExpCollectMult += value; break;
        case QiSpeed: SetQiSpeedMult(mQiSpeedMult + value); break;
        case Qi: {
            const auto more = toInt(roundEven(static_cast<float>(mBaseQiHp) * value));
            addTo(mMaxQiHp, more);
            SetQiHp(addSaturated(mQiHp, more));
            break;
        }
        case ShieldMaxMult: SetMaxExtraHPMult(mMaxExtraHpMult + value); break;
        default: break;
    }
}
int32_t UnitHeroData::Attack() const {
    return toInt(std::floor((mExtraAttack + mMultAttack) * static_cast<float>(mAttack)));
}

void UnitHeroData::HandleHurt(int32_t& damage, EAttackType) {
    if (!mRecoverQiNoHurt) mQiCd = mMaxQiCd;
    applyDamageReduction(damage);
    if (mExtraHp > 0) {
        addTo(mQiDamageNum, damage);
        const int64_t left = addSaturated(mExtraHp, -int64_t{damage});
        SetExtraHP(std::max<int64_t>(left, 0));
        damage = static_cast<int32_t>(std::max<int64_t>(-left, 0));
        if (left >= 0) return;
    }
    handleHurtByQi(damage);
}

void UnitHeroData::handleHurtByQi(int32_t damage) {
    if (mQiHp <= 0) {
        addTo(mHpDamageNum, damage);
        SetHP(addSaturated(mHp, -int64_t{damage}));
        return;
    }
    const int64_t left = addSaturated(mQiHp, -int64_t{damage});
    SetQiHp(std::max<int64_t>(left, 0));  // a passive skill that listens to qi may set `mNoHurt`
    if (left > 0 || std::exchange(mNoHurt, false)) return;
    SetHP(addSaturated(mHp, left));
}

void UnitHeroData::RecoverHp(int32_t& hp) {
    hp = scaled(mRecoverMult, hp);
    addTo(mHpRecoverNum, hp);
    SetHP(addSaturated(mHp, hp));
}
void UnitHeroData::RecoverQiValue(float ratio) {
    if (mQiHp >= mMaxQiHp) return;
    const auto add = toInt(roundEven(static_cast<float>(mMaxQiHp) * ratio));
    addTo(mQiRecoverNum, add);
    SetQiHp(addSaturated(mQiHp, add));
}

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
    {"mUid", &UnitMonsterData::mUid}, {"mResId", &UnitMonsterData::mResId}, {"mUnit", property(+[](UnitMonsterData& self) { return self.mUnit; })},
    {"mCfg", &UnitMonsterData::mCfg}, {"mInitPos", &UnitMonsterData::mInitPos},
    {"mInShow", &UnitMonsterData::mInShow},
    {"initData", method([](UnitMonsterData& self, const Value& args) {
         const Args items = itemsOf(args);
         if (items.size() < 3) throw ArgumentError("position, monster id and uid expected");
         self.initData(toPosition(items[0]), toInt(numberOf(items[1])), toInt(numberOf(items[2])));
     })},
    {"Hide", &UnitMonsterData::Hide},
});
static PassiveActions::PassiveEvent eventOf(EAttrType attribute) {
    switch (attribute) {
        case EAttrType::HpMax: return PassiveActions::MaxHp;
        case EAttrType::Hp: return PassiveActions::Hp;
        case EAttrType::Speed: return PassiveActions::Speed;
        case EAttrType::Collect: return PassiveActions::Collect;
        case EAttrType::Attack: return PassiveActions::Attack;
        case EAttrType::Qi: return PassiveActions::Qi;
    }
    throw ArgumentError("there is no attribute " + std::to_string(static_cast<int32_t>(attribute)));
}

/// Values that scripts store for a skill, by skill id.
template <class V>
static V valueIn(const OrderedMap<int32_t, V>& dict, int32_t id, V fallback) {
    const auto entry = dict.find(id);
    return entry == dict.end() ? fallback : entry->second;
}
template <auto Dict>
static constexpr auto stores = method([](UnitHeroData& self, int32_t id, typename std::decay_t<decltype(self.*Dict)>::mapped_type value) {
    (self.*Dict)[id] = value;
});
template <auto Dict, int Fallback>
static constexpr auto reads = method([](UnitHeroData& self, int32_t id) {
    return valueIn(self.*Dict, id, typename std::decay_t<decltype(self.*Dict)>::mapped_type(Fallback));
});

static ClassBinding<UnitHeroData, UnitData> heroData("UnitHeroData", {
    {"mMaxHpMult", &UnitHeroData::mMaxHpMult}, {"mExtraAttack", &UnitHeroData::mExtraAttack},
    {"mRecoverMult", &UnitHeroData::mRecoverMult}, {"mPickUpRangeMult", &UnitHeroData::mPickUpRangeMult},
    {"mSkillCdMult", &UnitHeroData::mSkillCdMult}, {"mCurMaxHp", &UnitHeroData::mCurMaxHp},
    {"mBaseQiHp", &UnitHeroData::mBaseQiHp}, {"mMaxQiHp", &UnitHeroData::mMaxQiHp}, {"mQiHp", &UnitHeroData::mQiHp},
    {"mDashTimes", &UnitHeroData::mDashTimes}, {"mQiCd", &UnitHeroData::mQiCd}, {"mMaxQiCd", &UnitHeroData::mMaxQiCd},
    {"mQiInterval", &UnitHeroData::mQiInterval}, {"mBaseQiSpeed", &UnitHeroData::mBaseQiSpeed},
    {"mQiSpeed", &UnitHeroData::mQiSpeed}, {"mRecoverQiNoHurt", &UnitHeroData::mRecoverQiNoHurt},
    {"mNoHurt", &UnitHeroData::mNoHurt}, {"mQiDamageNum", &UnitHeroData::mQiDamageNum},
    {"mHpDamageNum", &UnitHeroData::mHpDamageNum}, {"mQiRecoverNum", &UnitHeroData::mQiRecoverNum},
    {"mHpRecoverNum", &UnitHeroData::mHpRecoverNum},
    {"mExp", &UnitHeroData::mExp},
    {"mNextExp", &UnitHeroData::mNextExp}, {"mExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"mReviveTimes", &UnitHeroData::mReviveTimes}, {"mReviveInvincibleTime", &UnitHeroData::mReviveInvincibleTime},
    {"mMaxQiCd", &UnitHeroData::mMaxQiCd}, {"mQiSpeedMult", &UnitHeroData::mQiSpeedMult},
    {"CurMaxHp", property(&UnitHeroData::CurMaxHp)},
    {"RecoverMult", &UnitHeroData::mRecoverMult}, {"ExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"PickUpRangeMult", &UnitHeroData::mPickUpRangeMult}, {"ExtraAttack", &UnitHeroData::mExtraAttack},
    {"BaseQiSpeed", &UnitHeroData::mBaseQiSpeed},
    {"QiSpeedMult", property(+[](UnitHeroData& self) { return self.mQiSpeedMult; }, &UnitHeroData::SetQiSpeedMult)},
    {"GetNextExpRatio", method([](UnitHeroData& self) { return static_cast<float>(self.mExp) / static_cast<float>(self.mNextExp); })},
    {"SetMaxHp", &UnitHeroData::SetMaxHp},
    {"SetExtraAttack", method([](UnitHeroData& self, float mult) { self.mExtraAttack += mult; })},
    {"AddRecoverMult", method([](UnitHeroData& self, float mult) { self.mRecoverMult += mult; })},
    {"CollectExp", &UnitHeroData::CollectExp},
    {"RecoverQiValue", &UnitHeroData::RecoverQiValue},
    {"RecoverQiValue", method([](UnitHeroData& self) { self.RecoverQiValue(self.mQiSpeed); })},
    {"HandleApplyAttrSkill", &UnitHeroData::HandleApplyAttrSkill},
    {"AddAttrChangeAction", method([](UnitHeroData& self, EAttrType attribute, const ScriptValue& table) {
         if (self.mActions) addScriptAction(*self.mActions, table, {eventOf(attribute)});
     })},
    {"GetAttrChangeAction", method([](UnitHeroData& self, EPassiveSkillType type) {
         FoundAction found;
         for (const EAttrType attribute : {EAttrType::HpMax, EAttrType::Hp, EAttrType::Speed, EAttrType::Collect, EAttrType::Attack, EAttrType::Qi})
             if (self.mActions && !found.action) found = findAction(*self.mActions, eventOf(attribute), type);
         return found;
     })},
    {"HandleAttrChange", &UnitHeroData::HandleAttrChange},
    {"mSkillMultProbDict", &UnitHeroData::mSkillMultProbDict},
    {"mSkillMultAttackDict", &UnitHeroData::mSkillMultAttackDict},
    {"mSkillMultCritDict", &UnitHeroData::mSkillMultCritDict},
    {"AddSkillMultProb", stores<&UnitHeroData::mSkillMultProbDict>}, {"GetSkillMultProb", reads<&UnitHeroData::mSkillMultProbDict, 0>},
    {"AddSkillAttackMult", stores<&UnitHeroData::mSkillMultAttackDict>}, {"GetSkillAttackMult", reads<&UnitHeroData::mSkillMultAttackDict, 1>},
    {"AddSkillCritMult", stores<&UnitHeroData::mSkillMultCritDict>}, {"GetSkillCritMult", reads<&UnitHeroData::mSkillMultCritDict, 0>},
    {"QiHp", property(+[](UnitHeroData& self) { return self.mQiHp; }, &UnitHeroData::SetQiHp)},
    {"SkillCdMult", property(+[](UnitHeroData& self) { return self.mSkillCdMult; }, &UnitHeroData::SetSkillCdMult)},
});
