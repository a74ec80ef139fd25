#pragma once
#include "game_test.h"
#include "net/tcp_client.h"

/// For tests with a real line. Their frames follow each other faster than any network works, and sessions and scripts count
/// frames until they lose patience: so each frame ends when all that was said in it has been heard and answered.
template <class Test>
class NetworkFixture : public Test {
   protected:
    template <class Condition>
    testing::AssertionResult waitUntil(Condition condition) {
        for (int i = 0; i < 20000; ++i) {
            if (condition()) return testing::AssertionSuccess();
            networkFrame();
        }
        return testing::AssertionFailure() << "it never comes";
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
    virtual void serveRequests() {}  ///< for servers of the test's own
    int frameCount = 0;  ///< frames
};
using NetworkTest = NetworkFixture<GameTest>;
