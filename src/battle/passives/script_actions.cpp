#include "battle/passives/script_actions.h"

#include "battle/map_events/map_event.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_monster.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "platform/files/json.h"
#include "platform/scripts/script.h"

namespace {
/// Calls the functions of a script's table. An error in one of them is logged and does not affect other actions.
struct ScriptAction : PassiveAction {
    ScriptValue mTable;

    Args call(const char* name, Args arguments = {}) const {
        Args results;
        tryRun(name, [&] {
            const Value function = getField(mTable, name);
            if (function.isNull()) return;
            arguments.insert(arguments.begin(), mTable);
            results = callFunction(function.as<ScriptValue>(), arguments);
        });
        return results;
    }

    void onBegin() override { call("initData", {std::shared_ptr<Object>(mCfg)}); }
    void onUpdate(float dt) override { call("onUpdate", {dt}); }
    void onSkillUpdate(float dt) override { call("onUpdate", {dt}); }
    void onKill(EAttackType attackType, Vec3 pos, LogicMonster& monster) override {
        call("HandleAction", {attackType, pos, &monster});
    }
    void onHit(EAttackType attackType, LogicMonster& monster, int32_t damage, int32_t skillId) override {
        call("HandleAction", {attackType, &monster, damage, skillId});
    }
    void onEliteHit(EAttackType attackType, LogicMonster& monster, int32_t damage, int32_t skillId) override {
        onHit(attackType, monster, damage, skillId);
    }
    void onHurt(int32_t& damage) override {
        const Args results = call("HandleAction", {damage});
        if (!results.empty()) tryRun("HandleAction", [&] { damage = toInt(numberOf(results[0], damage)); });
    }
    void onMaxHp(float value) override { call("HandleAction", {value}); }
    void onHp(float value) override { call("HandleAction", {value}); }
    void onSpeed(float value) override { call("HandleAction", {value}); }
    void onPickupRange(float value) override { call("HandleAction", {value}); }
    void onAttack(float value) override { call("HandleAction", {value}); }
    void onQi(float value) override { call("HandleAction", {value}); }
    void onSkillGained(const SkillCfgItem& row) override {
        call("HandleAction", {std::shared_ptr<SkillCfgItem>(findRow<SkillConfig>(row.id))});
    }
    void onSkillUsed(EAttackType attackType, EHeroSkillType type) override { call("HandleAction", {attackType, type}); }
    void onEventBegin() override { call("HandleEventBegin"); }
    void onEventSuccess(MapEvent& event) override {
        const auto eventInfo = std::make_shared<ValueMap>();  // a copy, because the event is about to end
        (*eventInfo)["mCfg"] = std::shared_ptr<Object>(event.mCfg);
        call("HandleEventSuccess", {eventInfo});
    }
};

uint32_t maskOf(std::initializer_list<PassiveActions::PassiveEvent> events) {
    uint32_t mask = 0;
    for (const PassiveActions::PassiveEvent event : events) mask |= 1u << event;
    return mask;
}

std::unique_ptr<ScriptAction> createAction(const ScriptValue& table, std::initializer_list<const char*> functions) {
    if (!isTable(table) || std::ranges::all_of(functions, [&](const char* name) { return getField(table, name).isNull(); }))
        throw ArgumentError(fmt::format("a table with {} expected", fmt::join(functions, " or ")));
    auto action = std::make_unique<ScriptAction>();
    action->mTable = table;
    action->mType = static_cast<EPassiveSkillType>(toInt(numberOf(getField(table, "mType"))));
    return action;
}
}  // namespace

const ScriptValue* scriptOf(const PassiveAction* action) {
    const auto* const scriptAction = dynamic_cast<const ScriptAction*>(action);
    return scriptAction ? &scriptAction->mTable : nullptr;
}

void addScriptAction(PassiveActions& actions, const ScriptValue& table,
                     std::initializer_list<PassiveActions::PassiveEvent> events, std::initializer_list<const char*> functions) {
    actions.add(createAction(table, functions), maskOf(events));
}
void removeScriptAction(PassiveActions& actions, PassiveActions::PassiveEvent event, const ScriptValue& table) {
    for (PassiveAction* action : actions.listenersOf(event))
        if (const ScriptValue* found = scriptOf(action); found && *found == table) return actions.remove(*action);
}
void storeScriptAction(PassiveActions& actions, EPassiveSkillType type, const ScriptValue& table) {
    auto action = createAction(table, {"initData"});
    action->mType = type;
    if (PassiveAction* const previous = findStoredAction(actions, type).action) {
        action->mCfg = previous->mCfg;  // the row with the values, which `BuffAddExtraHp` reads
        actions.remove(*previous);
    }
    actions.add(std::move(action), 0);
}

FoundAction findAction(const PassiveActions& actions, PassiveActions::PassiveEvent event, EPassiveSkillType type) {
    const auto& listeners = actions.listenersOf(event);
    const auto found = std::ranges::find(listeners, type, &PassiveAction::mType);
    return {found == listeners.end() ? nullptr : *found};
}
Args listActions(const PassiveActions& actions, std::initializer_list<PassiveActions::PassiveEvent> events) {
    Args list;
    for (const auto& action : actions.all()) {
        if (!(action->mEventMask & maskOf(events))) continue;
        const ScriptValue* const table = scriptOf(action.get());
        list.push_back(table ? Value(*table) : Value(action.get()));
    }
    return list;
}
FoundAction findStoredAction(const PassiveActions& actions, EPassiveSkillType type) {
    PassiveAction* const action = actions.find(type);
    return {action && action->mEventMask == 0 ? action : nullptr};
}
