#pragma once
#include <functional>
#include <string_view>

#include "platform/ref.h"

namespace ui {
/// The element for which a script's function runs at the moment, null for none: whoever hears of an error finds it here.
inline Ref<Object> currentScriptElement;
/// Runs what a script does for an element; an error is logged.
void runScriptFor(const Ref<Object>& element, std::string_view where, const std::function<void()>& act);
}  // namespace ui
