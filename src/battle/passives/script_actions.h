#pragma once
#include "battle/passives/passive.h"
#include "platform/class_binding.h"

// Scripts wait for the same moments as passive skills do, with a table of functions in place of a class. What such a function gives
// back takes the place of what it may change.

/// Its functions hear of these moments; it must have one of those that are named.
void addScriptAction(PassiveActions& actions, const ScriptValue& table, std::initializer_list<PassiveActions::PassiveEvent> moments,
                     std::initializer_list<const char*> functions = {"HandleAction", "onUpdate"});
void removeScriptAction(PassiveActions& actions, PassiveActions::PassiveEvent moment, const ScriptValue& table);
/// In place of what is remembered of this kind; its `initData` hears of a higher level.
void storeScriptAction(PassiveActions& actions, EPassiveSkillType type, const ScriptValue& table);

/// Reaches scripts as their own table, or as the action of a passive skill.
struct FoundAction {
    PassiveAction* action = nullptr;
};
FoundAction findAction(const PassiveActions& actions, PassiveActions::PassiveEvent moment, EPassiveSkillType type);
FoundAction findStoredAction(const PassiveActions& actions, EPassiveSkillType type);
const ScriptValue* scriptOf(const PassiveAction* action);

template <>
struct Conv<FoundAction> {
    static void push(lua_State* L, FoundAction found) {
        if (const ScriptValue* const table = scriptOf(found.action))
            Conv<ScriptValue>::push(L, *table);
        else
            Conv<PassiveAction*>::push(L, found.action);
    }
};
