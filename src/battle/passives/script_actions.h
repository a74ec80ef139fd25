#pragma once
#include "battle/passives/passive.h"
#include "platform/class_binding.h"

// Lets scripts listen to the events of passive skills. A table with functions takes the place of a class; the result of a
// function replaces the value that the event may change.

/// Notifies `table` of these events. It must have at least one of `functions`.
void addScriptAction(PassiveActions& actions, const ScriptValue& table,
                     std::initializer_list<PassiveActions::PassiveEvent> events,
                     std::initializer_list<const char*> functions = {"HandleAction", "onUpdate"});
void removeScriptAction(PassiveActions& actions, PassiveActions::PassiveEvent event, const ScriptValue& table);
/// Stores a script's action for a type of passive skill, and replaces the stored one. Its `initData` is called at each new level.
void storeScriptAction(PassiveActions& actions, EPassiveSkillType type, const ScriptValue& table);

/// The result of a search: a script gets its own table back, or the C++ action of a passive skill.
struct FoundAction {
    PassiveAction* action = nullptr;
};
FoundAction findAction(const PassiveActions& actions, PassiveActions::PassiveEvent event, EPassiveSkillType type);
/// Returns the action of this type if it listens to no events: one that a script has stored, or a C++ action.
FoundAction findStoredAction(const PassiveActions& actions, EPassiveSkillType type);
/// Returns the actions that listen to one of these events, as scripts see them.
Args listActions(const PassiveActions& actions, std::initializer_list<PassiveActions::PassiveEvent> events);
/// Returns the table of a script's action, or null for other actions.
const ScriptValue* scriptOf(const PassiveAction* action);

template <>
struct Converter<FoundAction> {
    static void push(lua_State* L, FoundAction found) {
        if (const ScriptValue* const table = scriptOf(found.action))
            Converter<ScriptValue>::push(L, *table);
        else
            Converter<PassiveAction*>::push(L, found.action);
    }
};
