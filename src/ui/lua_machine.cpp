#include "ui/lua_machine.h"

#include "foundation/aes_utils.h"
#include "foundation/file_path_mgr.h"
#include "foundation/name_scramble.h"
#include "platform/class_table.h"
#include "platform/files/storage.h"
#include "platform/interface/acting.h"
#include "platform/interface/ui.h"
#include "ui/lua_util.h"

namespace Lua {
static Ref<LuaMachine> sInstance;

LuaMachine& LuaMachine::GetInstance() {
    if (!sInstance) SceneObject::create("LuaMachine").add<LuaMachine>();
    return *sInstance;
}

/// Scripts hear of their own errors in the next frame, when nothing of what failed runs any more.
static void tellOfError(const std::string& error) {
    static bool isTelling = false;
    if (isTelling) return;  // whoever hears of errors made one himself
    Loop::get().post([error, where = ui::actingFor] {
        if (!ui::Root::exists()) return;
        ui::Event event;
        event.type = "onError";
        event.initiator = where;
        event.data = error;
        isTelling = true;
        ui::Root::get().dispatch(event);
        isTelling = false;
    });
}

void LuaMachine::onAwake() {
    sInstance = this;  // the first module may ask for it
    Script::onError = tellOfError;
    object().keepAcrossScenes();
    mluaEnv = std::make_unique<Script>(&LuaMachine::LuaScriptLoader);
    mluaEnv->run("require 'logic.main'", "main");
    mMainRan = true;
}

void LuaMachine::onDestroy() {
    if (mluaEnv) guarded("core.dispose", [this] { mluaEnv->run("require 'core.dispose'", "dispose"); });
    Script::onError = nullptr;
    mluaEnv.reset();
}

Script& LuaMachine::engine() {
    if (!mluaEnv) throw InvalidOperation("the script engine has ended");
    return *mluaEnv;
}

void LuaMachine::update() {
    mRemainTime -= loop().time().unscaledDt;
    if (!mluaEnv || mRemainTime > 0) return;
    mRemainTime = mLuaTickInternal;
    mluaEnv->tick();
}

std::optional<Script::Module> LuaMachine::LuaScriptLoader(const std::string& name) {
    if (name.empty()) throw ArgumentError("a module needs a name");
    const std::string file = scriptFile(name, LuaUtil::luaExt);
    if (!isSafePath(file)) throw ArgumentError("the module \"" + name + "\" is outside of the scripts' folders");
    const auto path = FilePathMgr::GetInstance().GetFullPathName(file);
    const auto bytes = path ? readFile(*path) : std::nullopt;
    if (!bytes) {
        Log::e("LoadFileLoader file is null fileName= ", scriptSource(name));
        return std::nullopt;
    }
    try {
        return Script::Module{Util::AESUtils::AESDecrypt(*bytes), scriptSource(name)};
    } catch (const CryptoError& error) {
        throw CryptoError(scriptSource(name) + ": " + error.what());
    }
}
}  // namespace Lua

static Define<Lua::LuaMachine, Component> luaMachine("Lua.LuaMachine", {});
