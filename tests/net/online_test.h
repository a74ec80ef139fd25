#pragma once
#include <chrono>
#include <thread>

#include "game_test.h"
#include "net/tcp_client.h"

/// For tests with a real line: frames wait a little for the network, which does not know that nobody plays. On a busy
/// machine that is not enough, and a session that hears nothing for eight seconds of its own clock leaves the server.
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
        std::this_thread::sleep_for(std::chrono::microseconds(100));
        if (++passed % 10 == 0) Tcp::waitForNetwork();
    }
    int passed = 0;  ///< frames
};
using OnlineTest = Online<GameTest>;
