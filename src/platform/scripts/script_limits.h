#pragma once

struct lua_State;

/// Marks a script as running until the end of the scope. Create one around each call that enters a Lua state or resumes a
/// coroutine.
///
/// A script that does not return, or uses up the memory, would stop the whole computer and not only the game. So it ends with an
/// error, which it cannot catch: every further line of it fails, too, until C++ code has the control again. Main thread only.
class RunningScript {
   public:
    explicit RunningScript(lua_State* state);
    ~RunningScript();
    RunningScript(const RunningScript&) = delete;
    RunningScript& operator=(const RunningScript&) = delete;

   private:
    lua_State* const mState;
    lua_State* const mOuter;  // the script that waits for this one, or null
};

/// The memory allocator of all script engines. It refuses blocks that only an attack can need: filling one is a single step,
/// which cannot be interrupted.
void* allocateForScripts(void*, void* block, size_t oldSize, size_t newSize);
