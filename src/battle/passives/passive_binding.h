#pragma once
#include "battle/core/type_binding.h"
#include "battle/passives/passive.h"
#include "battle/passives/types.h"

/// Returns the events whose functions the class `T` overrides, as bits.
template <class T>
constexpr uint32_t eventsOf() {
    uint32_t events = 0;
    const auto overrides = [&](auto own, auto base, PassiveActions::PassiveEvent event) {
        if (!std::is_same_v<decltype(own), decltype(base)>) events |= 1u << event;
    };
#define X(hook, event) overrides(&T::hook, &PassiveAction::hook, PassiveActions::event);
    X(onUpdate, Update) X(onSkillUpdate, SkillUpdate) X(onKill, Kill) X(onHit, Hit) X(onEliteHit, EliteHit) X(onHurt, Hurt)
    X(onMaxHp, MaxHp) X(onHp, Hp) X(onSpeed, Speed) X(onPickupRange, PickupRange) X(onAttack, Attack) X(onQi, Qi)
    X(onSkillGained, SkillGained) X(onSkillUsed, SkillUsed)
    X(onEventBegin, EventBegin) X(onEventSuccess, EventSuccess)
#undef X
    return events;
}

/// Returns what scripts see of an action: `members`, the values of its row, and the functions for its events.
std::vector<Member> actionMembers(uint32_t events, const std::vector<RowValue>& values, std::vector<Member> members);

/// Registers what a passive skill does. A class handles events; scripts see it under `name`, with the values of its row and with
/// `members`:
///     PassiveBinding<KillBuffAction> killBuff(PassiveEquipKillBuff, "EquipKillBuffAction", {"mMaxTimes", buffId("mBuffId")},
///                                             {FIELDS(KillBuffAction, mTimes)});
/// A function is called once, when the skill is learned:
///     PassiveBinding<> heal(PassiveRestoreHp, [](LogicHero& hero, const PassiveAction& passive) {...});
template <class T = void, class Parent = PassiveAction>
struct PassiveBinding {
    PassiveBinding(EPassiveSkillType type, LevelUp levelUp, const char* name, std::vector<RowValue> values = {},
                   std::vector<Member> members = {}) {
        BattleClassBinding<T, Parent>(name, actionMembers(eventsOf<T>(), values, std::move(members)));
        addType(type, levelUp, std::move(values));
    }
    PassiveBinding(EPassiveSkillType type, const char* name, std::vector<RowValue> values = {}, std::vector<Member> members = {})
        : PassiveBinding(type, LevelUp::Stack, name, std::move(values), std::move(members)) {}
    /// Adds another type to a class that has its name already.
    explicit PassiveBinding(EPassiveSkillType type) { addType(type, LevelUp::Stack, {}); }

   private:
    static void addType(EPassiveSkillType type, LevelUp levelUp, std::vector<RowValue> values) {
        const auto make = +[]() -> std::unique_ptr<PassiveAction> { return std::make_unique<T>(); };
        PassiveDescriptor::add(type, {nullptr, make, eventsOf<T>(), levelUp, std::move(values)});
    }
};
template <>
struct PassiveBinding<> {
    PassiveBinding(EPassiveSkillType type, void (*applyOnce)(LogicHero& hero, const PassiveAction& passive),
                   std::vector<RowValue> values = {}) {
        PassiveDescriptor::add(type, {.applyOnce = applyOnce, .values = std::move(values)});
    }
};
