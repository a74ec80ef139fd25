/*
 * Runs the scripts of the program in one engine. `GetInstance` creates the component, whose
 * `onAwake` starts the engine with `LuaScriptLoader` as the source of modules. From then on
 * `update` collects garbage in small steps, and script errors are passed on to the UI root as
 * events.
 */
#include "ui/lua_machine.h"

#include "foundation/aes_utils.h"
#include "foundation/file_util.h"
#include "foundation/script_paths.h"
#include "platform/class_binding.h"
#include "platform/files/storage.h"
#include "platform/ui/ui.h"
#include "ui/lua_util.h"

namespace Lua {
static Ref<LuaMachine> sInstance;

LuaMachine& LuaMachine::GetInstance() {
    // Adding the component runs `onAwake` at once, which sets `sInstance` before it is
    // dereferenced below.
    if (!sInstance) SceneObject::create("LuaMachine").add<LuaMachine>();
    return *sInstance;
}

/// Dispatches `onError` on the UI root in the next frame, when the script that failed is no longer running.
static void raiseErrorEvent(const std::string& error) {
    static bool isRaising = false;
    if (isRaising) return;  // a listener of `onError` failed itself
    // The element is captured now, because another one may be current by the time the posted
    // function runs.
    Loop::get().post([error, element = ui::currentScriptElement] {
        if (!ui::Root::exists()) return;
        ui::Event event;
        event.type = "onError";
        event.initiator = element;
        event.data = error;
        isRaising = true;
        ui::Root::get().dispatch(event);
        isRaising = false;
    });
}

void LuaMachine::onAwake() {
    if (sInstance) {
        destroy();
        throw InvalidOperation("the scripts are already running");
    }
    sInstance = this;  // `logic.main` may call `GetInstance`
    ScriptEngine::onError = raiseErrorEvent;
    object().keepAcrossScenes();
    mluaEnv = std::make_unique<ScriptEngine>(&LuaMachine::LuaScriptLoader);
    mluaEnv->run("require 'logic.main'", "main");
    mHasRunMain = true;
}

void LuaMachine::onDestroy() {
    if (!mluaEnv) return;  // refused, because another machine runs the scripts
    // Needs the engine, so it comes before the reset, and `onError` is still set while the module
    // runs.
    tryRun("core.dispose", [this] { mluaEnv->run("require 'core.dispose'", "dispose"); });
    ScriptEngine::onError = nullptr;
    mluaEnv.reset();
}

ScriptEngine& LuaMachine::engine() {
    if (!mluaEnv) throw InvalidOperation("the script engine has been destroyed");
    return *mluaEnv;
}

void LuaMachine::update() {
    mRemainTime -= loop().time().unscaledDt;
    if (!mluaEnv || mRemainTime > 0) return;
    // The overshoot is dropped. With frames of 0.2 s the time left goes 0.5, 0.3, 0.1, -0.1, so a
    // step runs in every third frame.
    mRemainTime = mLuaTickInternal;
    mluaEnv->collectGarbageStep();
}

std::optional<ScriptEngine::Module> LuaMachine::LuaScriptLoader(const std::string& name) {
    if (name.empty()) throw ArgumentError("the name of a module must not be empty");
    const std::string file = scriptPath(name, LuaUtil::luaExt);
    // A path that is not allowed throws, whereas a missing file only gives an empty result.
    if (!isSafePath(file)) throw ArgumentError("the module \"" + name + "\" is outside of the script folders");
    const auto bytes = FileUtil::readResource(file);
    if (!bytes) {
        Log::e("LoadFileLoader file is null fileName= ", scriptSourcePath(name));
        return std::nullopt;
    }
    try {
        return ScriptEngine::Module{Util::AESUtils::AESDecrypt(*bytes), scriptSourcePath(name)};
    } catch (const CryptoError& error) {
        // `AESDecrypt` sees only bytes, so the path is added here to tell which module failed.
        throw CryptoError(scriptSourcePath(name) + ": " + error.what());
    }
}
}  // namespace Lua

static ClassBinding<Lua::LuaMachine, Component> luaMachine("Lua.LuaMachine", {});
