// Tests of the event bus, timers and the task queue.
#include "foundation/notify_mgr.h"
#include "foundation/object_mgr.h"
#include "foundation/task_queue.h"
#include "game_test.h"

class EventsTest : public GameTest {
   protected:
    using Callback = NotifyMgr::Callback;
    Callback record(const std::string& name) {
        return [this, name](const Args&) { calls += name; };
    }
    static NotifyMgr& bus() { return NotifyMgr::GetInstance(); }
    std::string send() {
        calls.clear();
        bus().SendMsg(GameEvent::ShowMsg);
        return calls;
    }
    std::string calls;
    Object a, b, c;
};

TEST_F(EventsTest, CallTheLastListenerFirstAndEachReceiverOnce) {
    EXPECT_EQ(send(), "");
    bus().OnMsg(GameEvent::ShowMsg, record("a"), &a);
    bus().OnMsg(GameEvent::ShowMsg, record("b"), &b);
    bus().OnMsg(GameEvent::ShowMsg, record("again"), &a);
    EXPECT_EQ(send(), "ba");
    bus().OnLuaMsg(GameEvent::ShowMsg, record("c"), &c);
    bus().OnLuaMsg(GameEvent::ShowMsg, record("d"), &c);
    EXPECT_EQ(send(), "dcba");
    bus().UnMsg(GameEvent::ShowMsg, &c);
    EXPECT_EQ(send(), "cba");
    EXPECT_THROW(bus().OnMsg(GameEvent::ShowMsg, nullptr, nullptr), ArgumentNullError);
}

TEST_F(EventsTest, ListenersCanChangeDuringDispatch) {
    bus().OnMsg(GameEvent::ShowMsg, record("a"), &a);
    bus().OnMsg(GameEvent::ShowMsg, record("b"), &b);
    bus().OnMsg(GameEvent::ShowMsg, [&](const Args&) {
        calls += "c";
        bus().UnMsg(GameEvent::ShowMsg, &c);
        bus().UnMsg(GameEvent::ShowMsg, &b);  // b is removed before its turn
        bus().OnMsg(GameEvent::ShowMsg, record("new"), &b);
    }, &c);
    EXPECT_EQ(send(), "ca");
    EXPECT_EQ(send(), "newa");
    bus().OnMsg(GameEvent::ShowMsg, [](const Args&) { throw FormatError("no"); }, &c);
    EXPECT_THROW(bus().SendMsg(GameEvent::ShowMsg), FormatError);
}

TEST_F(EventsTest, DropDestroyedReceivers) {
    auto gone = std::make_unique<Object>();
    bus().OnMsg(GameEvent::ShowMsg, record("gone"), gone.get());
    bus().OnMsg(GameEvent::ShowMsg, record("a"), &a);
    gone.reset();
    EXPECT_EQ(send(), "a");

    // Adding a listener deletes those of destroyed receivers, also if the event is never raised.
    const auto captured = std::make_shared<int>();
    gone = std::make_unique<Object>();
    bus().OnMsg(GameEvent::NetClosed, [captured](const Args&) {}, gone.get());
    gone.reset();
    bus().OnMsg(GameEvent::NetClosed, record("b"), &b);
    EXPECT_EQ(captured.use_count(), 1);
}

TEST_F(EventsTest, TimersFireAtMostOncePerFrame) {
    EXPECT_EQ(ObjectMgr::GetInstance(), nullptr);  // created only by the first scene
    ObjectMgr& timers = SceneObject::create().add<ObjectMgr>();
    int frame = 0;
    std::vector<int> half, always;
    const auto timer = [](float interval, std::function<void()> act) {
        const auto event = std::make_shared<TimerEvent>();
        event->mInterval = interval;
        event->mCallBack = std::move(act);
        return event;
    };
    const auto slow = timer(0.5f, [&] { half.push_back(frame); }), fast = timer(0, [&] { always.push_back(frame); });
    timers.AddEvent(slow);
    timers.AddEvent(slow);
    timers.AddEvent(fast);
    timers.AddEvent(std::make_shared<TimerEvent>());  // without a callback
    EXPECT_THROW(timers.AddEvent(nullptr), ArgumentNullError);
    const auto run = [&](int until) {
        while (frame < until) {
            ++frame;
            frames(1, 0.2f);
        }
    };
    run(4);
    timers.AddEvent(fast);
    timers.RemoveEvent(fast);  // removals are applied first, so the timer continues
    run(9);
    timers.RemoveEvent(fast);
    run(12);
    EXPECT_THAT(half, testing::ElementsAre(3, 6, 9, 12));
    EXPECT_THAT(always, testing::ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9));
}

TEST(TaskQueue, RunsFrontTasksFirst) {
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
