#pragma once
#include <memory>
#include <optional>

#include "foundation/singleton.h"
#include "platform/scripts/script.h"

namespace Lua {
/// Owns the script engine. Created on first use, the component runs the module `logic.main` at once and survives scene
/// changes. Before it destroys the engine it runs the module `core.dispose`.
class LuaMachine : public ScriptBehaviour {
   public:
    static LuaMachine& GetInstance();

    /// Throws if the engine has been destroyed.
    ScriptEngine& engine();
    /// Returns false if `logic.main` failed; its error is in the log.
    bool hasRunMain() const { return mHasRunMain; }

    /// Loads and decrypts the file of a module that a script requires. Empty, with an error in the log, if there is none.
    static std::optional<ScriptEngine::Module> LuaScriptLoader(const std::string& name);

    void update() override;

   protected:
    void onAwake() override;
    void onDestroy() override;

   private:
    std::unique_ptr<ScriptEngine> mluaEnv;
    static constexpr float mLuaTickInternal = 0.5f;  // seconds of real time between steps of the garbage collection
    float mRemainTime = 0;                           // seconds until the next step
    bool mHasRunMain = false;
};
}  // namespace Lua
