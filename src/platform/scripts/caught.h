#pragma once
#include "platform/scripts/script.h"

/// Stands wherever the program catches an error and goes on: scripts hear of their own ones.
inline void tellScripts(const std::exception& error) {
    if (Script::onError && dynamic_cast<const ScriptError*>(&error)) Script::onError(error.what());
}
