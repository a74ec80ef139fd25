#pragma once
#include <functional>
#include <memory>

#include "platform/routine.h"

/// A routine that a script holds before it is started. Each start runs it from its beginning.
struct ScriptRoutine : Object {
    std::function<Routine()> make;
    static std::shared_ptr<ScriptRoutine> of(std::function<Routine()> make) {
        auto made = std::make_shared<ScriptRoutine>();
        made->make = std::move(make);
        return made;
    }
};
