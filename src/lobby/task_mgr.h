#pragma once
#include "foundation/singleton.h"
#include "lobby/task_base.h"

struct TaskCfgItem;
namespace msg {
class sTaskInfo;
class sTaskUpdate;
}  // namespace msg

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

    OrderedMap<int32_t, NonNullPtr<TaskData>> mDailyTaskDict;  ///< without the special one
    OrderedMap<int32_t, NonNullPtr<TaskData>> mOneTimeTaskDict;
    Tasks mTaskLst;                                                  // kept for the scripts
    OrderedMap<int32_t, NonNullPtr<TaskData>> mPartnerTaskCompleteDict;  // kept for the scripts
    std::shared_ptr<TaskData> mSpecialTaskData;

    void InitData(const NonNullPtr<msg::sTaskInfo>& info);
    void UpdateData(const NonNullPtr<msg::sTaskUpdate>& update);
    std::shared_ptr<TaskData> GetSpecialTask() const { return mSpecialTaskData; }
    Tasks GetDailyTasks() const;
    Tasks GetoneTimeTasks() const;
    Tasks GetTaskByType(int32_t index) const;  ///< one-time tasks
    // ready to claim
    Tasks GetDaliyRewards() const;
    Tasks GetOneTimeRewards() const;
    Tasks GetUnlockTaskByType(int32_t type) const;
};
