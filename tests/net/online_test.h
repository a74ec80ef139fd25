#pragma once
#include <chrono>
#include <thread>

#include "game_test.h"

/// For tests with a real line: frames wait a little for the network, which does not know that nobody plays.
template <class Test>
class Online : public Test {
   protected:
    template <class Condition>
    testing::AssertionResult comes(Condition condition) {
        for (int i = 0; i < 20000; ++i) {
            if (condition()) return testing::AssertionSuccess();
            step();
        }
        return testing::AssertionFailure() << "it never comes";
    }
    virtual void step() {
        this->frames(1);
        ++passed;
        std::this_thread::sleep_for(std::chrono::microseconds(100));
    }
    int passed = 0;  ///< frames
};
using OnlineTest = Online<GameTest>;
