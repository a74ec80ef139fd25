#pragma once
#include <memory>
#include <optional>

#include "foundation/singleton.h"
#include "platform/scripts/script.h"

namespace Lua {
/// Owns the script engine. It is made on first use, runs the scripts' first module `logic.main` at once, and lives
/// through all scenes; `core.dispose` runs before the engine ends.
class LuaMachine : public ScriptBehaviour {
   public:
    static LuaMachine& GetInstance();

    /// Throws once the engine has ended.
    ScriptEngine& engine();
    /// False when `logic.main` failed; the log says why.
    bool hasRunMain() const { return mHasRunMain; }

    /// Finds a module's file by the name that a script requires, and deciphers it. Nothing without such a file.
    static std::optional<ScriptEngine::Module> LuaScriptLoader(const std::string& name);

    void update() override;

   protected:
    void onAwake() override;
    void onDestroy() override;

   private:
    std::unique_ptr<ScriptEngine> mluaEnv;
    static constexpr float mLuaTickInternal = 0.5f;  // seconds of real time
    float mRemainTime = 0;
    bool mHasRunMain = false;
};
}  // namespace Lua
