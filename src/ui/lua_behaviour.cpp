/*
 * Connects scene components with script objects. `onAwake` loads the module and calls its
 * constructor, which normally hands its table to `SetLuaTable` to have the component fields filled
 * in. The object that the constructor returns then receives the life cycle calls through
 * `callScriptMethod`. The button functions wrap a script function and its table in a callback, and
 * the bindings at the end open all this to scripts.
 */
#include "ui/lua_behaviour.h"

#include <algorithm>

#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scripts/script.h"
#include "ui/lua_machine.h"
#include "ui/lua_util.h"

namespace Lua {
void bindComponents(const ComponentDataList& list, const ScriptValue& table) {
    for (const auto& data : list) {
        if (!data) continue;
        const char* const typeName = enumTypeOf<ComponentType>().nameOf(static_cast<int64_t>(data->type));
        // A number without an enumerator, such as 10, has no name and is skipped too. A skipped
        // entry leaves a field that the table already has untouched, while a missing component
        // overwrites it with nil.
        if (!typeName || data->type == ComponentType::RawImage || data->type == ComponentType::ImageExt) continue;
        ::SceneObject* const object = data->component.get();
        const Class* const type = findClass(typeName);
        if (data->type == ComponentType::SceneObject)
            setField(table, data->name, object);
        else
            setField(table, data->name, object && type ? findComponent(*object, *type) : nullptr);
    }
}

/// Returns the class name of a module: "pet" for "logic.pet" and "logic/pet.xxx".
static std::string classNameOf(std::string_view module) {
    const std::string& extension = LuaUtil::luaExt;
    // The cast is needed because `std::tolower` is undefined for negative values, which a plain
    // `char` can have.
    const auto lower = [](char c) { return std::tolower(static_cast<uint8_t>(c)); };
    // The `min` keeps the start of the suffix from falling below zero when the name is shorter
    // than the extension.
    const std::string_view end = module.substr(module.size() - std::min(module.size(), extension.size()));
    if (std::ranges::equal(end, extension, {}, lower, lower)) module.remove_suffix(extension.size());
    // Without a separator `find_last_of` returns `npos`, and adding 1 wraps to 0, so "pet" stays
    // whole. A name that ends in a separator, such as "logic.", gives an empty result, which
    // `onAwake` rejects.
    return std::string(module.substr(module.find_last_of("/\\.") + 1));
}

void LuaBehaviour::onAwake() {
    // Reading `sLuaScript` also empties it, so one assignment serves one component. A component
    // that has its own `luaScript` leaves it for the next.
    if (luaScript.empty()) luaScript = std::exchange(sLuaScript, {}).value_or("");
    if (luaScript.empty()) Log::e("ArgumentNullException-------------lusScript is NUll");
    const std::string name = classNameOf(luaScript);
    if (name.empty())
        throw ArgumentError("LuaLogicBehaviour:onAwake, the name of luaScript is " + luaScript + ", it's invalid");
    ScriptEngine& engine = LuaMachine::GetInstance().engine();
    // The module name is passed as an argument of the chunk, not pasted into its source, so quotes
    // and backslashes in it need no escaping.
    engine.run("require(...)", "chunk", {luaScript});
    const Value constructor = engine.global(name + ".new");
    // A module without a global `new` function is allowed: `mLuaObject` stays null and the life
    // cycle calls do nothing.
    if (constructor.isNull()) return;
    const Args results = callFunction(constructor.as<ScriptValue>(), {&object(), this});
    if (!results.empty() && !results[0].isNull()) mLuaObject = results[0].as<ScriptValue>();
    // The usual case: the constructor returns the table that it has passed to `SetLuaTable`.
    if (mLuaTable && mLuaTable == mLuaObject) Log::d("Equals------");
}

// `GetLuaObj` returns this table, but the life cycle calls go to `mLuaObject`, so setting another
// table later does not redirect them. A null table only clears the reference.
void LuaBehaviour::SetLuaTable(const ScriptValue& table) {
    mLuaTable = table;
    if (table) bindComponents(mComponentDataList, table);
}

template <class T>
static std::function<void()> clickCallback(T* sender, const ScriptValue& func, const ScriptValue& table) {
    // Everything is captured by value, since the click comes long after this call has returned.
    // With a null `table` the function gets the button itself as its argument instead of a list,
    // as `callFuncForVoid` unpacks it.
    return [=, button = Ref<T>(sender)] { LuaUtil::callFuncForVoid(func, table, Args{button}); };
}
void LuaBehaviour::AddButtonExtClick(ButtonExt* sender, const ScriptValue& func, const ScriptValue& table) {
    // The assignment also drops functions that `ButtonExt_onClick_AddListener` has chained.
    if (sender) sender->onClick = clickCallback(sender, func, table);
}
void LuaBehaviour::AddButtonClick(canvas::Button* sender, const ScriptValue& func, const ScriptValue& table) {
    LuaCallbackMgr::Button_onClick_AddListener(sender, func, table);
}

void LuaCallbackMgr::Button_onClick_AddListener(canvas::Button* sender, const ScriptValue& func, const ScriptValue& t) {
    if (sender) sender->onClick.AddListener(clickCallback(sender, func, t));
}
void LuaCallbackMgr::ButtonBase_onClick_AddListener(ButtonBase* sender, const ScriptValue& func, const ScriptValue& t) {
    if (sender) sender->OnClickEvent.AddListener(clickCallback(sender, func, t));
}
void LuaCallbackMgr::ButtonExt_onClick_AddListener(ButtonExt* sender, const ScriptValue& func, const ScriptValue& t) {
    if (!sender) return;
    const auto added = clickCallback(sender, func, t);
    const auto previous = sender->onClick;
    // The button holds a single callback, so the previous one is wrapped together with the new
    // one. Adding B and then C to A gives ((A, B), C), which runs A, B, C; an exception in one of
    // them skips those after it.
    sender->onClick = previous ? [=] { previous(), added(); } : added;
}

void LuaBehaviour::callScriptMethod(const char* function) {
    if (mLuaObject) callMethod(mLuaObject, function);
}

void LuaBehaviour::onStart() { callScriptMethod("__onStart_"); }
void LuaBehaviour::onEnable() { callScriptMethod("__onEnable_"); }

void LuaBehaviour::update() {
    if (!mUseLuaUpdate) return;
    try {
        callScriptMethod("__onUpdate_");
    } catch (const std::exception& error) {
        // A failing script may fail again in every frame, hence the throttled log. `lateUpdate`
        // and `fixedUpdate` let their errors pass to the caller.
        logErrorThrottled(std::string("LuaBehaviour报错...................e=") + error.what(), luaScript);
    }
}
void LuaBehaviour::lateUpdate() {
    if (mUseLuaUpdate) callScriptMethod("__onLateUpdate_");
}
void LuaBehaviour::fixedUpdate() {
    if (mUseLuaUpdate) callScriptMethod("__onFixedUpdate_");
}

// Errors are ignored here, because scripts need not define these two functions.
void LuaBehaviour::onDisable() {
    try {
        callScriptMethod("__onDisable_");
    } catch (const std::exception&) {
    }
}
void LuaBehaviour::onDestroy() {
    try {
        callScriptMethod("__onDestroy_");
        mLuaObject = {};
    } catch (const std::exception&) {
    }
}
}  // namespace Lua

// Built from the same list as the enum, so the two cannot diverge. `bindComponents` uses these
// names as class names: renaming an enumerator changes which component it looks up.
static EnumBinding<Lua::ComponentType> componentTypes("Lua.LuaBehaviour.ComponentType", {
#define X(name, value) {#name, value},
    COMPONENT_TYPES(X)
#undef X
});
static ClassBinding<Lua::ComponentData> componentData("Lua.LuaBehaviour.ComponentData", {
    {"name", &Lua::ComponentData::name},
    {"type", &Lua::ComponentData::type},
    {"component", &Lua::ComponentData::component},
});
static ClassBinding<Lua::LuaBehaviour, Component> luaBehaviour("Lua.LuaBehaviour", {
    {"luaScript", &Lua::LuaBehaviour::luaScript},
    {"sLuaScript", &Lua::LuaBehaviour::sLuaScript},
    {"mUseLuaUpdate", &Lua::LuaBehaviour::mUseLuaUpdate},
    {"mComponentDataList", &Lua::LuaBehaviour::mComponentDataList},
    {"GetLuaObj", &Lua::LuaBehaviour::GetLuaObj},
    {"SetLuaTable", &Lua::LuaBehaviour::SetLuaTable},
    {"AddButtonExtClick", &Lua::LuaBehaviour::AddButtonExtClick},
    {"AddButtonClick", &Lua::LuaBehaviour::AddButtonClick},
});
static ClassBinding<Lua::LuaCallbackMgr> luaCallbackMgr("Lua.LuaCallbackMgr", {
    {"Button_onClick_AddListener", &Lua::LuaCallbackMgr::Button_onClick_AddListener},
    {"ButtonBase_onClick_AddListener", &Lua::LuaCallbackMgr::ButtonBase_onClick_AddListener},
    {"ButtonExt_onClick_AddListener", &Lua::LuaCallbackMgr::ButtonExt_onClick_AddListener},
});
static ClassBinding<LuaCoroutine, Component> luaCoroutine("LuaCoroutine", {});
static ClassBinding<LuaComponent, Component> luaComponent("LuaComponent", {
    {"mComponentDataList", &LuaComponent::mComponentDataList},
    {"BindComponents", &LuaComponent::BindComponents},
});
