#pragma once
#include "platform/scripts/script.h"

/// Stands wherever the program catches an error and goes on: scripts hear of their own ones.
inline void reportScriptError(const std::exception& error) {
    if (ScriptEngine::onError && dynamic_cast<const ScriptError*>(&error)) ScriptEngine::onError(error.what());
}
