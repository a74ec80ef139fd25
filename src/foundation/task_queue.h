#pragma once
#include <vector>

/// The remaining tasks of a state machine, the current one first. The owner sets `doing` when it starts a task and
/// calls `DoneCurrentTask` when the task has finished.
template <class T>
class TaskQueue {
   public:
    static constexpr T TASK_NONE{};

    bool doing = false;

    void AppendTasks(const std::vector<T>& tasks) { mQueue.insert(mQueue.end(), tasks.begin(), tasks.end()); }
    /// Inserts tasks before the current one, so the first of them becomes the current task.
    void InsertTasksAtFront(const std::vector<T>& tasks) { mQueue.insert(mQueue.begin(), tasks.begin(), tasks.end()); }
    T currentTask() const { return mQueue.empty() ? TASK_NONE : mQueue.front(); }
    void DoneCurrentTask() {
        if (!mQueue.empty()) mQueue.erase(mQueue.begin());
        doing = false;
    }
    void Clear() {
        mQueue.clear();
        doing = false;
    }

   private:
    std::vector<T> mQueue;
};
