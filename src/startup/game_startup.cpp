#include "startup/game_startup.h"

#include "config/config_mgr.h"
#include "platform/files/assets.h"
#include "platform/scene/template.h"
#include "startup/launch_app.h"
#include "ui/lua_machine.h"

GameStartup::GameStartup()
    : mListener([this](LogLevel level, std::string_view line) {
          if (level == LogLevel::Error) mLastError = line;
      }) {
    const auto scene = std::dynamic_pointer_cast<Template>(loadResource("scenes/first.json"));
    if (!scene) throw FormatError("the content has no scenes/first.json");
    scene->instantiate();
    if (!LaunchApp::sInstance) throw FormatError("scenes/first.json has no LaunchApp, which starts the game");
}

bool GameStartup::isFinished() {
    if (mFinished) return true;
    const SceneObject* const scripts = SceneObject::find("LuaMachine");
    const LaunchApp* const launch = LaunchApp::sInstance.get();
    const ConfigMgr* const tables = ConfigMgr::TryGetInstance();
    // Null if the scripts have not started, or if another object has this name.
    const auto* const machine = scripts ? scripts->get<Lua::LuaMachine>() : nullptr;
    mFinished = machine && machine->hasRunMain();
    if (!mFinished && (scripts || (launch && launch->failed()) || (tables && tables->failed())))
        throw InvalidOperation("the game cannot start: " + mLastError);
    return mFinished;
}

void GameStartup::requireFinished() {
    if (isFinished()) return;
    throw InvalidOperation("the game ended before its start had finished" + (mLastError.empty() ? "" : ": " + mLastError));
}
