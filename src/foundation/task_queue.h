#pragma once
#include <vector>

/// The steps that a machine of steps still has to take, the current one first. The owner sets `doing` when it begins a
/// step and calls `DoneCurrentTask` when that step is over.
template <class T>
class TaskQueue {
   public:
    static constexpr T TASK_NONE{};

    bool doing = false;

    void AppendTasks(const std::vector<T>& tasks) { mQueue.insert(mQueue.end(), tasks.begin(), tasks.end()); }
    /// The first of them becomes the current task.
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
