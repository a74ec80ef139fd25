// Buffs that change one thing for as long as they last. Each is told when it begins and when it ends, and takes back what it
// gave. A refresh only restarts the time.
#include "battle/buffs/buff.h"
#include "battle/buffs/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_hero.h"
#include "config/tables/buffs.h"

namespace {
struct ValueBuff : BuffBase {
    float mProperty = 0;
    EAttackType mAttackType{};  ///< whose multiplier it changes, where each school has its own
};

enum BuffVisual { Nothing, Effect };

/// Its number in the table, its name for scripts, what is seen of it, and what it changes.
template <class Change>
class AttributeBuff {
   public:
    AttributeBuff(EBuffType type, const char* name, BuffVisual shows, Change) : mBinding(type, name, {FIELDS(Item, mProperty, mAttackType)}) {
        sVisual = shows;
    }

   private:
    static inline BuffVisual sVisual;  // every row has a `FieldUpgrade` of its own
    struct Item : ValueBuff {
        void onBegin() override {
            mProperty = mCfg->propertyvalue;
            mAttackType = static_cast<EAttackType>(mCfg->attacktype);
            if (sVisual == Effect) BuffBase::onBegin();
            Change()(*mUnit, *this, true);
        }
        void onEnd() override {
            Change()(*mUnit, *this, false);
            if (sVisual == Effect) BuffBase::onEnd();
        }
    };
    TypeBinding<Item> mBinding;
};

using Of = const ValueBuff;
float signedProperty(Of& buff, bool on) { return on ? buff.mProperty : -buff.mProperty; }

// What a unit is worth.
AttributeBuff attack(EBuffType::BuffAttackMult, "BuffMultAttack", Nothing,
            [](LogicUnit& unit, Of& buff, bool on) { unit.mData->mMultAttack += signedProperty(buff, on); });
AttributeBuff school(EBuffType::BuffAttackTypeMult, "BuffMultAttackType", Nothing,
            [](LogicUnit& unit, Of& buff, bool on) { unit.mData->ChangeAttackTypeMult(buff.mAttackType, signedProperty(buff, on)); });
AttributeBuff weakness(EBuffType::BuffExtraHurt, "BuffExtraHurtType", Nothing,
              [](LogicUnit& unit, Of& buff, bool on) { unit.mData->ChangeHurtTypeMult(buff.mAttackType, signedProperty(buff, on)); });
AttributeBuff crit(EBuffType::BuffCritMult, "BuffMultCrit", Effect,
          [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultCrit(unit.mData->mMultCrit + signedProperty(buff, on)); });
AttributeBuff critHarm(EBuffType::BuffCritHarmMult, "BuffMultCritHarm", Effect,
              [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultCritHarm(unit.mData->mMultCritHarm + signedProperty(buff, on)); });
AttributeBuff speed(EBuffType::BuffSpeedMult, "BuffMultSpeed", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultSpeed(unit.mData->mMultSpeed + signedProperty(buff, on)); });
AttributeBuff wound(EBuffType::BuffWoundMult, "Buff_MultWound", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetWoundMult(on ? unit.mData->mWoundMult + buff.mProperty : 0); });

AttributeBuff cooldowns(EBuffType::BuffSkillCdMult, "BuffMultSkillCd", Nothing, [](LogicUnit& unit, Of& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->ChangeCdMult(buff.mAttackType, on ? buff.mProperty : 1);
});
AttributeBuff slow(EBuffType::BuffSlowSpeed, "BuffSlowSpeed", Effect,
          [](LogicUnit& unit, Of& buff, bool on) { unit.SetSlowSpeed(on ? 1 - buff.mProperty : 1); });

// What it may do. It is free again once the last one of the kind has ended.
bool isStillActive(const LogicUnit& unit, Of& buff, bool on) { return on || unit.GetBuff(buff.Type()); }

AttributeBuff twine(EBuffType::BuffTwine, "BuffTwine", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mCanLogicMove = !isStillActive(unit, buff, on); });
AttributeBuff invincible(EBuffType::BuffInvincible, "BuffInvincible", Effect,
                [](LogicUnit& unit, Of& buff, bool on) { unit.SetInvincilbe(isStillActive(unit, buff, on)); });
AttributeBuff dizzy(EBuffType::BuffDizzy, "BuffDizzy", Effect, [](LogicUnit& unit, Of& buff, bool on) {
    if (unit.CanDizzy()) unit.SetCanLogic(!isStillActive(unit, buff, on));
});
AttributeBuff dull(EBuffType::Buff_Forbid_RecoverQi, "BuffNoRecoverQi", Effect, [](LogicUnit& unit, Of& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->mCanRecoverQi = !isStillActive(unit, buff, on);
});
}  // namespace
