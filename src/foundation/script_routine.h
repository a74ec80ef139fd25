#pragma once
#include <functional>
#include <memory>

#include "platform/coroutine.h"

/// A routine that a script holds before it is started. Each start runs it from its beginning.
struct ScriptRoutine : Object {
    std::function<Coroutine()> make;
    static std::shared_ptr<ScriptRoutine> create(std::function<Coroutine()> make) {
        auto made = std::make_shared<ScriptRoutine>();
        made->make = std::move(make);
        return made;
    }
};
