#pragma once
#include "foundation/singleton.h"
#include "lobby/task_base.h"

struct TaskCfgItem;
namespace msg {
class sTaskInfo;
class sTaskUpdate;
}  // namespace msg

/// A daily or one-time task.
struct TaskData : TaskBase<TaskCfgItem> {
    int32_t mSortRank = 0;

    void InitData(const NonNullPtr<msg::pTask>& task);
    void UpdateData(const NonNullPtr<msg::pTask>& task);
    void SetSortRank() { mSortRank = sortRank(mState); }
};

/// The player's daily and one-time tasks.
class TaskMgr : public SingletonBase<TaskMgr> {
   public:
    using Tasks = std::vector<NonNullPtr<TaskData>>;

    OrderedMap<int32_t, NonNullPtr<TaskData>> mDailyTaskDict;  ///< without the special task
    OrderedMap<int32_t, NonNullPtr<TaskData>> mOneTimeTaskDict;
    Tasks mTaskLst;                                                      // used by scripts only
    OrderedMap<int32_t, NonNullPtr<TaskData>> mPartnerTaskCompleteDict;  // used by scripts only
    std::shared_ptr<TaskData> mSpecialTaskData;

    void InitData(const NonNullPtr<msg::sTaskInfo>& info);
    void UpdateData(const NonNullPtr<msg::sTaskUpdate>& update);
    std::shared_ptr<TaskData> GetSpecialTask() const { return mSpecialTaskData; }
    Tasks GetDailyTasks() const;
    Tasks GetoneTimeTasks() const;
    Tasks GetTaskByType(int32_t index) const;  ///< one-time tasks
    // tasks whose rewards are ready to claim
    Tasks GetDaliyRewards() const;
    Tasks GetOneTimeRewards() const;
    Tasks GetUnlockTaskByType(int32_t type) const;
};
