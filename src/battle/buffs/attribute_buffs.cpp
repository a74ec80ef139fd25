// Buffs that change one thing for as long as they last. Each is told when it begins and when it ends, and takes back what it
// gave. A refresh only restarts the time.
#include "battle/buffs/buff.h"
#include "battle/buffs/kinds.h"
#include "battle/units/logic_hero.h"
#include "config/tables/buffs.h"

namespace {
using Row = const BuffCfgItem;
using Change = void (*)(LogicUnit& unit, Row& row, bool on);
enum Shows { Nothing, Effect };

struct ValueBuff : BuffBase {
    struct Kind {
        Kind(EBuffType type, Shows shows, Change change) {
            all()[static_cast<int32_t>(type)] = {shows, change};
            Kinds<BuffBase>::add<ValueBuff>(type, "BuffBase");
        }
    };
    void begin() override {
        const auto& [shows, change] = all()[mCfg->type];
        if (shows == Effect) BuffBase::begin();
        change(*mUnit, *mCfg, true);
    }
    void end() override {
        const auto& [shows, change] = all()[mCfg->type];
        change(*mUnit, *mCfg, false);
        if (shows == Effect) BuffBase::end();
    }
    static std::unordered_map<int32_t, std::pair<Shows, Change>>& all() {
        static std::unordered_map<int32_t, std::pair<Shows, Change>> kinds;
        return kinds;
    }
};
using Buff = ValueBuff::Kind;

float given(Row& row, bool on) { return on ? row.propertyvalue : -row.propertyvalue; }
EAttackType schoolOf(Row& row) { return static_cast<EAttackType>(row.attacktype); }

// What a unit is worth.
Buff attack(EBuffType::BuffAttackMult, Nothing, [](LogicUnit& unit, Row& row, bool on) { unit.mData->mMultAttack += given(row, on); });
Buff school(EBuffType::BuffAttackTypeMult, Nothing,
            [](LogicUnit& unit, Row& row, bool on) { unit.mData->ChangeAttackTypeMult(schoolOf(row), given(row, on)); });
Buff weakness(EBuffType::BuffExtraHurt, Nothing,
              [](LogicUnit& unit, Row& row, bool on) { unit.mData->ChangeHurtTypeMult(schoolOf(row), given(row, on)); });
Buff crit(EBuffType::BuffCritMult, Effect,
          [](LogicUnit& unit, Row& row, bool on) { unit.mData->SetMultCrit(unit.mData->mMultCrit + given(row, on)); });
Buff critHarm(EBuffType::BuffCritHarmMult, Effect,
              [](LogicUnit& unit, Row& row, bool on) { unit.mData->SetMultCritHarm(unit.mData->mMultCritHarm + given(row, on)); });
Buff speed(EBuffType::BuffSpeedMult, Effect,
           [](LogicUnit& unit, Row& row, bool on) { unit.mData->SetMultSpeed(unit.mData->mMultSpeed + given(row, on)); });
Buff wound(EBuffType::BuffWoundMult, Effect,
           [](LogicUnit& unit, Row& row, bool on) { unit.mData->SetWoundMult(on ? unit.mData->mWoundMult + row.propertyvalue : 0); });

Buff cooldowns(EBuffType::BuffSkillCdMult, Nothing, [](LogicUnit& unit, Row& row, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->ChangeCdMult(schoolOf(row), on ? row.propertyvalue : 1);
});
Buff slow(EBuffType::BuffSlowSpeed, Effect,
          [](LogicUnit& unit, Row& row, bool on) { unit.SetSlowSpeed(on ? 1 - row.propertyvalue : 1); });

// What it may do. It is free again once the last one of the kind has ended.
bool isHeld(const LogicUnit& unit, Row& row, bool on) { return on || unit.GetBuff(static_cast<EBuffType>(row.type)); }

Buff twine(EBuffType::BuffTwine, Effect,
           [](LogicUnit& unit, Row& row, bool on) { unit.mCanLogicMove = !isHeld(unit, row, on); });
Buff invincible(EBuffType::BuffInvincible, Effect,
                [](LogicUnit& unit, Row& row, bool on) { unit.SetInvincilbe(isHeld(unit, row, on)); });
Buff dizzy(EBuffType::BuffDizzy, Effect, [](LogicUnit& unit, Row& row, bool on) {
    if (unit.CanDizzy()) unit.SetCanLogic(!isHeld(unit, row, on));
});
Buff dull(EBuffType::Buff_Forbid_RecoverQi, Effect, [](LogicUnit& unit, Row& row, bool on) {
    if (auto* const hero = dynamic_cast<LogicHero*>(&unit)) hero->mCanRecoverQi = !isHeld(unit, row, on);
});
}  // namespace
