#include "battle/passives/script_actions.h"

#include "battle/map/map_event.h"
#include "battle/units/area_query.h"
#include "battle/units/logic_monster.h"
#include "config/tables/maps.h"
#include "config/tables/skills.h"
#include "platform/files/json.h"
#include "platform/scripts/script.h"

namespace {
/// Calls the functions of a script's table. One that fails is logged, and everything else goes on.
struct ScriptAction : PassiveAction {
    ScriptValue mTable;

    Args call(const char* name, Args arguments = {}) const {
        Args answer;
        tryRun(name, [&] {
            const Value function = getField(mTable, name);
            if (function.isNull()) return;
            arguments.insert(arguments.begin(), mTable);
            answer = callFunction(function.as<ScriptValue>(), arguments);
        });
        return answer;
    }

    void onBegin() override { call("initData", {std::shared_ptr<Object>(mCfg)}); }
    void onUpdate(float dt) override { call("onUpdate", {dt}); }
    void onSkillUpdate(float dt) override { call("onUpdate", {dt}); }
    void onKill(EAttackType school, Vec3 pos, LogicMonster& monster) override { call("HandleAction", {school, pos, &monster}); }
    void onHit(EAttackType school, LogicMonster& monster, int32_t hurt, int32_t skillId) override {
        call("HandleAction", {school, &monster, hurt, skillId});
    }
    void onEliteHit(EAttackType school, LogicMonster& monster, int32_t hurt, int32_t skillId) override {
        onHit(school, monster, hurt, skillId);
    }
    void onHurt(int32_t& hurt) override {
        const Args answer = call("HandleAction", {hurt});
        if (!answer.empty()) tryRun("HandleAction", [&] { hurt = toInt(numberOf(answer[0], hurt)); });
    }
    void onMaxHp(float value) override { call("HandleAction", {value}); }
    void onHp(float value) override { call("HandleAction", {value}); }
    void onSpeed(float value) override { call("HandleAction", {value}); }
    void onCollect(float value) override { call("HandleAction", {value}); }
    void onAttack(float value) override { call("HandleAction", {value}); }
    void onQi(float value) override { call("HandleAction", {value}); }
    void onSkillGained(const SkillCfgItem& row) override { call("HandleAction", {std::shared_ptr<SkillCfgItem>(findRow<SkillConfig>(row.id))}); }
    void onSkillUsed(EAttackType school, EHeroSkillType type) override { call("HandleAction", {school, type}); }
    void onEventBegin() override { call("HandleEventBegin"); }
    void onEventSuccess(MapEvent& event) override {
        const auto what = std::make_shared<ValueMap>();  // the event itself is about to end
        (*what)["mCfg"] = std::shared_ptr<Object>(event.mCfg);
        call("HandleEventSuccess", {what});
    }
};

std::unique_ptr<ScriptAction> made(const ScriptValue& table, std::initializer_list<const char*> functions) {
    if (!isTable(table) || std::ranges::all_of(functions, [&](const char* name) { return getField(table, name).isNull(); }))
        throw ArgumentError(fmt::format("a table with {} expected", fmt::join(functions, " or ")));
    auto action = std::make_unique<ScriptAction>();
    action->mTable = table;
    action->mType = static_cast<EPassiveSkillType>(toInt(numberOf(getField(table, "mType"))));
    return action;
}
}  // namespace

const ScriptValue* scriptOf(const PassiveAction* action) {
    const auto* const own = dynamic_cast<const ScriptAction*>(action);
    return own ? &own->mTable : nullptr;
}

void addScriptAction(PassiveActions& actions, const ScriptValue& table, std::initializer_list<PassiveActions::PassiveEvent> moments,
                     std::initializer_list<const char*> functions) {
    uint32_t all = 0;
    for (const PassiveActions::PassiveEvent moment : moments) all |= 1u << moment;
    actions.add(made(table, functions), all);
}
void removeScriptAction(PassiveActions& actions, PassiveActions::PassiveEvent moment, const ScriptValue& table) {
    for (PassiveAction* action : actions.listenersOf(moment))
        if (const ScriptValue* own = scriptOf(action); own && *own == table) return actions.remove(*action);
}
void storeScriptAction(PassiveActions& actions, EPassiveSkillType type, const ScriptValue& table) {
    auto action = made(table, {"initData"});
    action->mType = type;
    if (PassiveAction* const before = findStoredAction(actions, type).action) {
        action->mCfg = before->mCfg;  // a shield still asks for its numbers
        actions.remove(*before);
    }
    actions.add(std::move(action), 0);
}

FoundAction findAction(const PassiveActions& actions, PassiveActions::PassiveEvent moment, EPassiveSkillType type) {
    const auto& waiting = actions.listenersOf(moment);
    const auto found = std::ranges::find(waiting, type, &PassiveAction::mType);
    return {found == waiting.end() ? nullptr : *found};
}
FoundAction findStoredAction(const PassiveActions& actions, EPassiveSkillType type) {
    PassiveAction* const known = actions.find(type);
    return {known && known->mEventMask == 0 ? known : nullptr};
}
