#pragma once
#include <fmt/format.h>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/scene/object.h"
#include "platform/scripts/script.h"

/// Passes a script error to `ScriptEngine::onError` and ignores all others. Call it wherever an exception is caught and
/// the program continues.
inline void reportScriptError(const std::exception& error) {
    if (ScriptEngine::onError && dynamic_cast<const ScriptError*>(&error)) ScriptEngine::onError(error.what());
}

/// Logs an exception of a component's hook that can run in every frame, at most once a second, and reports a script error.
inline void reportHookError(const Component& component, const char* hook, const std::exception& error) {
    const auto source = fmt::format("{}.{} on {}", className(component), hook, component.object().name);
    logErrorThrottled(source + ": " + error.what(), source);
    reportScriptError(error);
}
