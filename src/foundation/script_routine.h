#pragma once
#include <functional>
#include <memory>

#include "platform/coroutine.h"

/// A coroutine that a script holds before it is started. Each start creates a new one with `make`.
struct ScriptRoutine : Object {
    std::function<Coroutine()> make;
    static std::shared_ptr<ScriptRoutine> create(std::function<Coroutine()> make) {
        auto routine = makeRecord<ScriptRoutine>();
        routine->make = std::move(make);
        return routine;
    }
};
