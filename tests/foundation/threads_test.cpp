// What more than one thread may touch. `./test` runs these, and those of the network, under the thread sanitizer too.
#include <atomic>
#include <set>
#include <thread>

#include "foundation/log.h"
#include "foundation/safed_queue.h"
#include "foundation/singleton.h"
#include "game_test.h"

namespace {
void inThreads(int count, const std::function<void(int)>& act) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < count; ++i) threads.emplace_back(act, i);
}

struct Parts : SingletonBase<Parts> {
    int screws = 0;
    void onCreate() override { screws = 4; }
};
struct Machine : SingletonBase<Machine> {
    static inline std::atomic<int> made = 0;
    int wheels = 0;
    void onCreate() override {
        ++made;
        EXPECT_EQ(&GetInstance(), this);  // itself, not a second one
        std::this_thread::sleep_for(std::chrono::milliseconds(5));  // long enough for the others to come
        wheels = Parts::GetInstance().screws;
    }
};
}  // namespace

class ThreadsTest : public GameTest {};

TEST_F(ThreadsTest, GetOneInstanceThatIsComplete) {
    Machine::made = 0;
    inThreads(8, [](int) { EXPECT_EQ(Machine::GetInstance().wheels, 4); });
    EXPECT_EQ(Machine::made, 1);
}

TEST_F(ThreadsTest, HandOverEachItemOnceAndInTheirOrder) {
    constexpr int Producers = 4, Each = 2000;
    SafedQueue<std::pair<int, int>> queue;
    std::vector<int> next(Producers, 0);
    {
        std::vector<std::jthread> threads;
        for (int from = 0; from < Producers; ++from)
            threads.emplace_back([&queue, from] {
                for (int i = 0; i < Each; ++i) queue.Enqueue({from, i});
            });
        for (int taken = 0; taken < Producers * Each;) {
            if (queue.Count() == 0) continue;
            const auto [from, number] = queue.Dequeue();
            ASSERT_EQ(number, next[static_cast<size_t>(from)]++);
            ++taken;
        }
    }
    EXPECT_THROW(queue.Dequeue(), InvalidOperation);
    queue.Enqueue({0, 0});  // the lock is free again
    EXPECT_EQ(queue.Count(), 1);
}

TEST_F(ThreadsTest, PostToTheMainThreadAndWriteWholeLogLines) {
    std::vector<std::thread::id> ran;
    inThreads(4, [&](int i) {
        loop().post([&ran] { ran.push_back(std::this_thread::get_id()); });
        for (int line = 0; line < 10; ++line) Log::w("thread ", i, nullptr, " line ", line);
    });
    EXPECT_THAT(ran, testing::IsEmpty());
    frames(1);
    EXPECT_THAT(ran, testing::ElementsAre(std::this_thread::get_id(), std::this_thread::get_id(),
                                          std::this_thread::get_id(), std::this_thread::get_id()));
    const std::set<std::string> lines(problems.begin(), problems.end());
    EXPECT_EQ(lines.size(), 40u);
    EXPECT_TRUE(lines.contains("thread 3 line 9"));
}
