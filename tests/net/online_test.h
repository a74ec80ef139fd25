#pragma once
#include "game_test.h"
#include "net/tcp_client.h"

/// For tests with a real line. Their frames follow each other faster than any network works, and sessions and scripts count
/// frames until they lose patience: so each frame ends when all that was said in it has been heard and answered.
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
        Tcp::waitForNetwork();
        answer();
        Tcp::waitForNetwork();
    }
    void steps(int count) {
        while (count-- > 0) step();
    }
    virtual void answer() {}  ///< for servers of the test's own
    int passed = 0;  ///< frames
};
using OnlineTest = Online<GameTest>;
