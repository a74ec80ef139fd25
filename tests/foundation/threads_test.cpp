// Tests of code that several threads use. `./test` runs them with the thread sanitizer, too.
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
    static inline std::atomic<int> created = 0;
    int wheels = 0;
    void onCreate() override {
        ++created;
        EXPECT_EQ(&GetInstance(), this);  // onCreate can use GetInstance
        std::this_thread::sleep_for(std::chrono::milliseconds(5));  // gives the other threads time to call GetInstance
        wheels = Parts::GetInstance().screws;
    }
};
}  // namespace

class ThreadsTest : public GameTest {};

TEST_F(ThreadsTest, SingletonIsCreatedOnce) {
    Machine::created = 0;
    inThreads(8, [](int) { EXPECT_EQ(Machine::GetInstance().wheels, 4); });
    EXPECT_EQ(Machine::created, 1);
}

TEST_F(ThreadsTest, QueueDeliversEachItemOnceInOrder) {
    constexpr int Producers = 4, ItemsEach = 2000;
    SafedQueue<std::pair<int, int>> queue;
    std::vector<int> next(Producers, 0);
    {
        std::vector<std::jthread> threads;
        for (int producer = 0; producer < Producers; ++producer)
            threads.emplace_back([&queue, producer] {
                for (int i = 0; i < ItemsEach; ++i) queue.Enqueue({producer, i});
            });
        for (int received = 0; received < Producers * ItemsEach;) {
            if (queue.Count() == 0) continue;
            const auto [producer, number] = queue.Dequeue();
            ASSERT_EQ(number, next[static_cast<size_t>(producer)]++);
            ++received;
        }
    }
    EXPECT_THROW(queue.Dequeue(), InvalidOperation);
    queue.Enqueue({0, 0});  // the exception has released the lock
    EXPECT_EQ(queue.Count(), 1);
}

TEST_F(ThreadsTest, PostToTheMainThreadAndWriteWholeLogLines) {
    std::vector<std::thread::id> taskThreads;
    inThreads(4, [&](int i) {
        loop().post([&taskThreads] { taskThreads.push_back(std::this_thread::get_id()); });
        for (int line = 0; line < 10; ++line) Log::w("thread ", i, nullptr, " line ", line);
    });
    EXPECT_THAT(taskThreads, testing::IsEmpty());
    frames(1);
    EXPECT_THAT(taskThreads, testing::ElementsAre(std::this_thread::get_id(), std::this_thread::get_id(),
                                                  std::this_thread::get_id(), std::this_thread::get_id()));
    const std::set<std::string> lines(problems.begin(), problems.end());
    EXPECT_EQ(lines.size(), 40u);
    EXPECT_TRUE(lines.contains("thread 3 line 9"));
}
