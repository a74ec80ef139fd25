// Buffs that change one attribute of their unit while they are active. Each has a function that is called at the start and at the
// end, where it reverts the change. Adding the buff again only restarts its time.
#include "battle/buffs/buff.h"
#include "battle/buffs/hurt_buffs.h"
#include "battle/buffs/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/logic_hero.h"
#include "config/tables/buffs.h"

namespace {
struct ValueBuff : BuffBase {
    float mProperty = 0;
    EAttackType mAttackType{};  ///< the attack type to which the buff applies, if the attribute has a value for each
};

enum BuffVisual { NoEffect, ShowEffect };

/// Binds one of these buffs: its type in the table, its name in scripts, whether the effect of its row is shown, and the function
/// that applies and reverts the change.
template <class Change>
class AttributeBuff {
   public:
    AttributeBuff(EBuffType type, const char* name, BuffVisual visual, Change)
        : mBinding(type, name, {FIELDS(Item, mProperty, mAttackType)}) {
        sVisual = visual;
    }

   private:
    static inline BuffVisual sVisual;  // one for each instantiation: `Change` is the type of a lambda
    struct Item : ValueBuff {
        void onBegin() override {
            mProperty = mCfg->propertyvalue;
            mAttackType = static_cast<EAttackType>(mCfg->attacktype);
            if (sVisual == ShowEffect) BuffBase::onBegin();
            Change()(*mUnit, *this, true);
        }
        void onEnd() override {
            Change()(*mUnit, *this, false);
            if (sVisual == ShowEffect) BuffBase::onEnd();
        }
    };
    TypeBinding<Item> mBinding;
};

using Buff = const ValueBuff;
/// Returns the value of the row to add at the start, or its negative at the end.
float signedProperty(Buff& buff, bool on) { return on ? buff.mProperty : -buff.mProperty; }

// ------------------------------------------------------------------ attributes
AttributeBuff attack(EBuffType::BuffAttackMult, "BuffMultAttack", NoEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->mMultAttack += signedProperty(buff, on);
});
AttributeBuff typeMult(EBuffType::BuffAttackTypeMult, "BuffMultAttackType", NoEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->ChangeAttackTypeMult(buff.mAttackType, signedProperty(buff, on));
});
AttributeBuff extraHurt(EBuffType::BuffExtraHurt, "BuffExtraHurtType", NoEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->ChangeHurtTypeMult(buff.mAttackType, signedProperty(buff, on));
});
AttributeBuff crit(EBuffType::BuffCritMult, "BuffMultCrit", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->SetMultCrit(unit.mData->mMultCrit + signedProperty(buff, on));
});
AttributeBuff critHarm(EBuffType::BuffCritHarmMult, "BuffMultCritHarm", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->SetMultCritHarm(unit.mData->mMultCritHarm + signedProperty(buff, on));
});
AttributeBuff speed(EBuffType::BuffSpeedMult, "BuffMultSpeed", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->SetMultSpeed(unit.mData->mMultSpeed + signedProperty(buff, on));
});
// The end of one of the following buffs resets the value, even while others of its type are active.
AttributeBuff wound(EBuffType::BuffWoundMult, "Buff_MultWound", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mData->SetWoundMult(on ? unit.mData->mWoundMult + buff.mProperty : 0);
});
AttributeBuff cooldowns(EBuffType::BuffSkillCdMult, "BuffMultSkillCd", NoEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->ChangeCdMult(buff.mAttackType, on ? buff.mProperty : 1);
});
AttributeBuff slow(EBuffType::BuffSlowSpeed, "BuffSlowSpeed", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.SetSlowSpeed(on ? 1 - buff.mProperty : 1);
});

// ------------------------------------------------------------------ abilities
/// Whether the unit is still affected: at the end of a buff, another one of its type may be active.
bool isStillActive(const LogicUnit& unit, Buff& buff, bool on) { return on || unit.GetBuff(buff.Type()); }

AttributeBuff twine(EBuffType::BuffTwine, "BuffTwine", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.mCanLogicMove = !isStillActive(unit, buff, on);
});
AttributeBuff invincible(EBuffType::BuffInvincible, "BuffInvincible", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    unit.SetInvincilbe(isStillActive(unit, buff, on));
});
AttributeBuff dizzy(EBuffType::BuffDizzy, "BuffDizzy", ShowEffect, [](LogicUnit& unit, Buff&, bool on) {
    if (unit.CanDizzy()) unit.SetCanLogic(!on && !isStunned(unit));
});
AttributeBuff noQi(EBuffType::Buff_Forbid_RecoverQi, "BuffNoRecoverQi", ShowEffect, [](LogicUnit& unit, Buff& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->mCanRecoverQi = !isStillActive(unit, buff, on);
});
}  // namespace
