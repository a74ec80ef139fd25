// The event bus, the timers and the queue of tasks.
#include "foundation/notify_mgr.h"
#include "foundation/object_mgr.h"
#include "foundation/task_queue.h"
#include "game_test.h"

class EventsTest : public GameTest {
   protected:
    using Callback = NotifyMgr::Callback;
    Callback says(const std::string& word) {
        return [this, word](const Args&) { said += word; };
    }
    static NotifyMgr& bus() { return NotifyMgr::GetInstance(); }
    std::string send() {
        said.clear();
        bus().SendMsg(GameEvent::ShowMsg);
        return said;
    }
    std::string said;
    Object a, b, c;
};

TEST_F(EventsTest, CallTheLastListenerFirstAndEachReceiverOnce) {
    EXPECT_EQ(send(), "");
    bus().OnMsg(GameEvent::ShowMsg, says("a"), &a);
    bus().OnMsg(GameEvent::ShowMsg, says("b"), &b);
    bus().OnMsg(GameEvent::ShowMsg, says("again"), &a);
    EXPECT_EQ(send(), "ba");
    bus().OnLuaMsg(GameEvent::ShowMsg, says("c"), &c);
    bus().OnLuaMsg(GameEvent::ShowMsg, says("d"), &c);
    EXPECT_EQ(send(), "dcba");
    bus().UnMsg(GameEvent::ShowMsg, &c);
    EXPECT_EQ(send(), "cba");
    EXPECT_THROW(bus().OnMsg(GameEvent::ShowMsg, nullptr, nullptr), ArgumentNullError);
}

TEST_F(EventsTest, MayChangeWhileTheyRun) {
    bus().OnMsg(GameEvent::ShowMsg, says("a"), &a);
    bus().OnMsg(GameEvent::ShowMsg, says("b"), &b);
    bus().OnMsg(GameEvent::ShowMsg, [&](const Args&) {
        said += "c";
        bus().UnMsg(GameEvent::ShowMsg, &c);
        bus().UnMsg(GameEvent::ShowMsg, &b);  // its turn would have come
        bus().OnMsg(GameEvent::ShowMsg, says("new"), &b);
    }, &c);
    EXPECT_EQ(send(), "ca");
    EXPECT_EQ(send(), "newa");
    bus().OnMsg(GameEvent::ShowMsg, [](const Args&) { throw FormatError("no"); }, &c);
    EXPECT_THROW(bus().SendMsg(GameEvent::ShowMsg), FormatError);
}

TEST_F(EventsTest, ForgetReceiversThatAreGone) {
    auto gone = std::make_unique<Object>();
    bus().OnMsg(GameEvent::ShowMsg, says("gone"), gone.get());
    bus().OnMsg(GameEvent::ShowMsg, says("a"), &a);
    gone.reset();
    EXPECT_EQ(send(), "a");
}

TEST_F(EventsTest, TimersRepeatOnceAFrameAtMost) {
    EXPECT_EQ(ObjectMgr::GetInstance(), nullptr);  // the first scene brings it
    ObjectMgr& timers = SceneObject::create().add<ObjectMgr>();
    int frame = 0;
    std::vector<int> half, always;
    const auto timer = [](float interval, std::function<void()> act) {
        const auto made = std::make_shared<TimerEvent>();
        made->mInterval = interval;
        made->mCallBack = std::move(act);
        return made;
    };
    const auto slow = timer(0.5f, [&] { half.push_back(frame); }), fast = timer(0, [&] { always.push_back(frame); });
    timers.AddEvent(slow);
    timers.AddEvent(slow);
    timers.AddEvent(fast);
    timers.AddEvent(std::make_shared<TimerEvent>());  // one that has nothing to call
    EXPECT_THROW(timers.AddEvent(nullptr), ArgumentNullError);
    const auto run = [&](int until) {
        while (frame < until) {
            ++frame;
            frames(1, 0.2f);
        }
    };
    run(4);
    timers.AddEvent(fast);
    timers.RemoveEvent(fast);  // removals come first, so it goes on
    run(9);
    timers.RemoveEvent(fast);
    run(12);
    EXPECT_THAT(half, testing::ElementsAre(3, 6, 9, 12));
    EXPECT_THAT(always, testing::ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
}

TEST(TaskQueue, BeginsWithWhatWasPutInFront) {
    TaskQueue<int> tasks;
    tasks.doing = true;
    tasks.DoneCurrentTask();
    EXPECT_FALSE(tasks.doing);
    tasks.AppendTasks({5});
    tasks.InsertTasksAtFront({2, 3});
    tasks.AppendTasks({7});
    std::vector<int> order;
    for (; tasks.currentTask() != tasks.TASK_NONE; tasks.DoneCurrentTask()) order.push_back(tasks.currentTask());
    EXPECT_THAT(order, testing::ElementsAre(2, 3, 5, 7));
}
