#pragma once
#include <functional>
#include <string_view>

#include "platform/ref.h"

namespace ui {
/// The element whose script handler is running, null outside of handlers.
/// Becomes the initiator of the event that reports a script error.
inline Ref<Object> currentScriptElement;
/// Sets `currentScriptElement` while `callback` runs. Logs an exception with `where` and continues.
void runScriptFor(const Ref<Object>& element, std::string_view where, const std::function<void()>& callback);
}  // namespace ui
