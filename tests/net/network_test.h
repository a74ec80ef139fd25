#pragma once
#include <chrono>

#include "game_test.h"
#include "net/tcp_client.h"

/// For tests with a real connection. Test frames run faster than the network, and sessions and scripts count their
/// timeouts in frames. So each frame waits until everything sent in it was received and answered.
template <class Test>
class NetworkFixture : public Test {
   protected:
    template <class Condition>
    testing::AssertionResult waitUntil(Condition condition) {
        // A number of frames alone would depend on the machine: servers do some things only after a certain time.
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        for (int i = 0; i < 20000 || std::chrono::steady_clock::now() < end; ++i) {
            if (condition()) return testing::AssertionSuccess();
            networkFrame();
        }
        return testing::AssertionFailure() << "timeout: the condition never became true";
    }
    virtual void networkFrame() {
        this->frames(1);
        ++frameCount;
        Tcp::waitUntilNetworkIdle();
        serveRequests();
        Tcp::waitUntilNetworkIdle();
    }
    void networkFrames(int count) {
        while (count-- > 0) networkFrame();
    }
    virtual void serveRequests() {}  ///< override it to run the test's own servers
    int frameCount = 0;  ///< network frames since the start of the test
};
using NetworkTest = NetworkFixture<GameTest>;
