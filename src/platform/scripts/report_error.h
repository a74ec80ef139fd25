#pragma once
#include "platform/scripts/script.h"

/// Passes a script error to `ScriptEngine::onError` and ignores all others. Call it wherever an exception is caught and
/// the program continues.
inline void reportScriptError(const std::exception& error) {
    if (ScriptEngine::onError && dynamic_cast<const ScriptError*>(&error)) ScriptEngine::onError(error.what());
}
