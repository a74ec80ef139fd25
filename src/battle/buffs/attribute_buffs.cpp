// Buffs that change one thing for as long as they last. Each is told when it begins and when it ends, and takes back what it
// gave. A refresh only restarts the time.
#include "battle/buffs/buff.h"
#include "battle/buffs/kinds.h"
#include "battle/define.h"
#include "battle/units/logic_hero.h"
#include "config/tables/buffs.h"

namespace {
struct ValueBuff : BuffBase {
    float mProperty = 0;
    EAttackType mAttackType{};  ///< whose multiplier it changes, where each school has its own
};

enum Shows { Nothing, Effect };

/// Its number in the table, its name for scripts, what is seen of it, and what it changes.
template <class Change>
class Buff {
   public:
    Buff(EBuffType type, const char* name, Shows shows, Change) : mKind(type, name, {FIELDS(Item, mProperty, mAttackType)}) {
        sShows = shows;
    }

   private:
    static inline Shows sShows;  // every row has a `Change` of its own
    struct Item : ValueBuff {
        void begin() override {
            mProperty = mCfg->propertyvalue;
            mAttackType = static_cast<EAttackType>(mCfg->attacktype);
            if (sShows == Effect) BuffBase::begin();
            Change()(*mUnit, *this, true);
        }
        void end() override {
            Change()(*mUnit, *this, false);
            if (sShows == Effect) BuffBase::end();
        }
    };
    Kind<Item> mKind;
};

using Of = const ValueBuff;
float given(Of& buff, bool on) { return on ? buff.mProperty : -buff.mProperty; }

// What a unit is worth.
Buff attack(EBuffType::BuffAttackMult, "BuffMultAttack", Nothing,
            [](LogicUnit& unit, Of& buff, bool on) { unit.mData->mMultAttack += given(buff, on); });
Buff school(EBuffType::BuffAttackTypeMult, "BuffMultAttackType", Nothing,
            [](LogicUnit& unit, Of& buff, bool on) { unit.mData->ChangeAttackTypeMult(buff.mAttackType, given(buff, on)); });
Buff weakness(EBuffType::BuffExtraHurt, "BuffExtraHurtType", Nothing,
              [](LogicUnit& unit, Of& buff, bool on) { unit.mData->ChangeHurtTypeMult(buff.mAttackType, given(buff, on)); });
Buff crit(EBuffType::BuffCritMult, "BuffMultCrit", Effect,
          [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultCrit(unit.mData->mMultCrit + given(buff, on)); });
Buff critHarm(EBuffType::BuffCritHarmMult, "BuffMultCritHarm", Effect,
              [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultCritHarm(unit.mData->mMultCritHarm + given(buff, on)); });
Buff speed(EBuffType::BuffSpeedMult, "BuffMultSpeed", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetMultSpeed(unit.mData->mMultSpeed + given(buff, on)); });
Buff wound(EBuffType::BuffWoundMult, "Buff_MultWound", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mData->SetWoundMult(on ? unit.mData->mWoundMult + buff.mProperty : 0); });

Buff cooldowns(EBuffType::BuffSkillCdMult, "BuffMultSkillCd", Nothing, [](LogicUnit& unit, Of& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->ChangeCdMult(buff.mAttackType, on ? buff.mProperty : 1);
});
Buff slow(EBuffType::BuffSlowSpeed, "BuffSlowSpeed", Effect,
          [](LogicUnit& unit, Of& buff, bool on) { unit.SetSlowSpeed(on ? 1 - buff.mProperty : 1); });

// What it may do. It is free again once the last one of the kind has ended.
bool isHeld(const LogicUnit& unit, Of& buff, bool on) { return on || unit.GetBuff(buff.Type()); }

Buff twine(EBuffType::BuffTwine, "BuffTwine", Effect,
           [](LogicUnit& unit, Of& buff, bool on) { unit.mCanLogicMove = !isHeld(unit, buff, on); });
Buff invincible(EBuffType::BuffInvincible, "BuffInvincible", Effect,
                [](LogicUnit& unit, Of& buff, bool on) { unit.SetInvincilbe(isHeld(unit, buff, on)); });
Buff dizzy(EBuffType::BuffDizzy, "BuffDizzy", Effect, [](LogicUnit& unit, Of& buff, bool on) {
    if (unit.CanDizzy()) unit.SetCanLogic(!isHeld(unit, buff, on));
});
Buff dull(EBuffType::Buff_Forbid_RecoverQi, "BuffNoRecoverQi", Effect, [](LogicUnit& unit, Of& buff, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->mCanRecoverQi = !isHeld(unit, buff, on);
});
}  // namespace
