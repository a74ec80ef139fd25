#include "battle/units/unit_hero_data.h"

#include <algorithm>
#include <limits>

#include "battle/core/table_rows.h"
#include "battle/game_mgr.h"
#include "battle/map/map_mgr.h"
#include "battle/passives/script_actions.h"
#include "battle/skills/types.h"
#include "config/tables/units.h"
#include "foundation/notify_mgr.h"
#include "lobby/hero_data.h"
#include "lobby/player_data_mgr.h"
#include "platform/class_binding.h"

static int32_t expForNextLevel(int32_t level) {
    const auto row = findRow<ExpConfig>(level);
    return row ? row->exp : std::numeric_limits<int32_t>::max();  // the highest level is reached
}

// ------------------------------------------------------------------ start of a battle

void UnitHeroData::initHeroData(const HeroData& hero) {
    constexpr int32_t MaxSkillSlots = 200;  // the server sends the number, and the HUD shows each slot
    GameMgr& game = GameMgr::GetInstance();
    for (const auto& [kind, attribute] : hero.mAttrDict) {
        const int32_t value = attribute->AttrValue;
        const auto real = static_cast<float>(value);
        switch (kind) {
            case eAttr::HpMax: mCurMaxHp = mMaxHp = mHp = value; break;
            case eAttr::Defense: mWoundMult = real / 1000; break;
            case eAttr::Recovery: mRecoverMult = 1 + real / 1000; break;
            case eAttr::Rebirth: mReviveTimes = value; break;
            case eAttr::Cd: mSkillCdMult = real / 1000; break;
            case eAttr::Collect: MapMgr::GetInstance().SetSearchRange(real / 100); break;
            case eAttr::ExpUp: mExpCollectMult = 1 + real / 1000; break;
            case eAttr::Dash: mDashTimes = value; break;
            case eAttr::Invince: mReviveInvincibleTime = real; break;
            case eAttr::Qi: mBaseQiHp = mMaxQiHp = mQiHp = value; break;
            case eAttr::QiSpeed:
                mQiSpeedMult = 1;
                mBaseQiSpeed = mQiSpeed = real / 1000;
                break;
            case eAttr::QiTime: mMaxQiCd = real; break;
            case eAttr::Reroll: game.mReRollTimes = value; break;
            case eAttr::SkillCount: game.mSkillSlotsCount = std::clamp(value, 0, MaxSkillSlots); break;
            case eAttr::FitSkillWeight: game.mChoices.mAddSchSkillRatio = real / 10; break;
            case eAttr::Shield: mMaxExtraHpMult = real / 1000; break;
            default: initAttr(kind, value); break;
        }
    }
    SetMaxExtraHPMult(mMaxExtraHpMult);  // depends on the max HP, which may have been set after it
    game.SetReviveTimes(mReviveTimes);
    mLv = PlayerDataMgr::GetInstance().mLv;
    mNextExp = expForNextLevel(mLv);
}

// ------------------------------------------------------------------ changes during the battle

void UnitHeroData::CollectExp(int32_t exp) {
    addTo(mExp, scaled(mExpCollectMult, exp));
    if (mExp < mNextExp) return;
    mExp = toInt(int64_t{mExp} - mNextExp);
    mNextExp = expForNextLevel(++mLv);
    GameMgr::GetInstance().mChoices.HandleLvUp(mLv);
}

void UnitHeroData::HandleAttrChange(EAttrType attribute, float value) {
    if (!mActions) return;
    switch (attribute) {
        case EAttrType::HpMax: return mActions->notify(PassiveActions::MaxHp, &PassiveAction::onMaxHp, value);
        case EAttrType::Hp: return mActions->notify(PassiveActions::Hp, &PassiveAction::onHp, value);
        case EAttrType::Speed: return mActions->notify(PassiveActions::Speed, &PassiveAction::onSpeed, value);
        case EAttrType::Collect: return mActions->notify(PassiveActions::PickupRange, &PassiveAction::onPickupRange, value);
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

// ------------------------------------------------------------------ hits and healing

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

// ------------------------------------------------------------------ bindings

static PassiveActions::PassiveEvent eventOf(EAttrType attribute) {
    switch (attribute) {
        case EAttrType::HpMax: return PassiveActions::MaxHp;
        case EAttrType::Hp: return PassiveActions::Hp;
        case EAttrType::Speed: return PassiveActions::Speed;
        case EAttrType::Collect: return PassiveActions::PickupRange;
        case EAttrType::Attack: return PassiveActions::Attack;
        case EAttrType::Qi: return PassiveActions::Qi;
    }
    throw ArgumentError("there is no attribute " + std::to_string(static_cast<int32_t>(attribute)));
}

/// Returns the value that a script has stored for a skill.
template <class V>
static V valueIn(const OrderedMap<int32_t, V>& dict, int32_t id, V fallback) {
    const auto entry = dict.find(id);
    return entry == dict.end() ? fallback : entry->second;
}
template <auto Dict>
using ValueOf = typename std::decay_t<decltype(std::declval<UnitHeroData>().*Dict)>::mapped_type;
template <auto Dict>
static constexpr auto stores = method([](UnitHeroData& self, int32_t id, ValueOf<Dict> value) { (self.*Dict)[id] = value; });
template <auto Dict, int Fallback>
static constexpr auto reads = method([](UnitHeroData& self, int32_t id) {
    return valueIn(self.*Dict, id, ValueOf<Dict>(Fallback));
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
    {"mHpRecoverNum", &UnitHeroData::mHpRecoverNum}, {"mExp", &UnitHeroData::mExp},
    {"mNextExp", &UnitHeroData::mNextExp}, {"mExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"mReviveTimes", &UnitHeroData::mReviveTimes}, {"mReviveInvincibleTime", &UnitHeroData::mReviveInvincibleTime},
    {"mQiSpeedMult", &UnitHeroData::mQiSpeedMult}, {"CurMaxHp", property(&UnitHeroData::CurMaxHp)},
    {"RecoverMult", &UnitHeroData::mRecoverMult}, {"ExpCollectMult", &UnitHeroData::mExpCollectMult},
    {"PickUpRangeMult", &UnitHeroData::mPickUpRangeMult}, {"ExtraAttack", &UnitHeroData::mExtraAttack},
    {"BaseQiSpeed", &UnitHeroData::mBaseQiSpeed},
    {"QiSpeedMult", property(+[](UnitHeroData& self) { return self.mQiSpeedMult; }, &UnitHeroData::SetQiSpeedMult)},
    {"GetNextExpRatio", method([](UnitHeroData& self) {
         return static_cast<float>(self.mExp) / static_cast<float>(self.mNextExp);
     })},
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
         using enum EAttrType;
         FoundAction found;
         for (const EAttrType attribute : {HpMax, Hp, Speed, Collect, Attack, Qi})
             if (self.mActions && !found.action) found = findAction(*self.mActions, eventOf(attribute), type);
         return found;
     })},
    {"HandleAttrChange", &UnitHeroData::HandleAttrChange},
    {"mSkillMultProbDict", &UnitHeroData::mSkillMultProbDict},
    {"mSkillMultAttackDict", &UnitHeroData::mSkillMultAttackDict},
    {"mSkillMultCritDict", &UnitHeroData::mSkillMultCritDict},
    {"AddSkillMultProb", stores<&UnitHeroData::mSkillMultProbDict>},
    {"GetSkillMultProb", reads<&UnitHeroData::mSkillMultProbDict, 0>},
    {"AddSkillAttackMult", stores<&UnitHeroData::mSkillMultAttackDict>},
    {"GetSkillAttackMult", reads<&UnitHeroData::mSkillMultAttackDict, 1>},
    {"AddSkillCritMult", stores<&UnitHeroData::mSkillMultCritDict>},
    {"GetSkillCritMult", reads<&UnitHeroData::mSkillMultCritDict, 0>},
    {"QiHp", property(+[](UnitHeroData& self) { return self.mQiHp; }, &UnitHeroData::SetQiHp)},
    {"SkillCdMult", property(+[](UnitHeroData& self) { return self.mSkillCdMult; }, &UnitHeroData::SetSkillCdMult)},
});
