#include "lobby/task_mgr.h"

#include "config/tables/town.h"
#include "lobby/task_merger.h"
#include "platform/stable_sort.h"

static constexpr RecordMerger<TaskData, msg::pTask> recordMerger{&TaskData::InitData, &TaskData::UpdateData};

void TaskData::InitData(const NonNullPtr<msg::pTask>& task) {
    UpdateData(task);
    mCfg = TaskConfig::GetInstance().GetConfigItem(mId);
    if (mCfg)
        mType = static_cast<ETaskType>(mCfg->type);
    else
        Log::e("taskCfg null id=", mId);
}

void TaskData::UpdateData(const NonNullPtr<msg::pTask>& task) {
    mId = task->id();
    mState = static_cast<ETaskState>(task->state());
    mProgress = task->current();
    mConditionCount = task->total();
    mRewardLst = {task, msg::pTask::kRewardFieldNumber};
    SetSortRank();
}

void TaskMgr::InitData(const NonNullPtr<msg::sTaskInfo>& info) {
    mergeDailyTasks(mDailyTaskDict, mSpecialTaskData, recordMerger, {info, msg::sTaskInfo::kDailyTasksFieldNumber},
                    MergeMode::AddNew);
    recordMerger.merge(mOneTimeTaskDict, {info, msg::sTaskInfo::kOneTimeTasksFieldNumber}, MergeMode::AddNew);
}

void TaskMgr::UpdateData(const NonNullPtr<msg::sTaskUpdate>& update) {
    mergeDailyTasks(mDailyTaskDict, mSpecialTaskData, recordMerger, {update, msg::sTaskUpdate::kDailyTasksFieldNumber},
                    MergeMode::AddOrUpdate);
    recordMerger.merge(mOneTimeTaskDict, {update, msg::sTaskUpdate::kOneTimeTasksFieldNumber}, MergeMode::AddOrUpdate);
}

/// Orders tasks by state and table. Those without a row come last among the tasks of their state.
static bool taskCompare(const NonNullPtr<TaskData>& a, const NonNullPtr<TaskData>& b) {
    const auto sortKey = [](const TaskData& task) {
        return std::tuple(task.mSortRank, task.mCfg == nullptr, task.mCfg ? task.mCfg->sort : 0);
    };
    return sortKey(*a) < sortKey(*b);
}
static TaskMgr::Tasks sorted(TaskMgr::Tasks tasks) {
    stableSort(tasks, taskCompare);
    return tasks;
}
static bool isReady(const TaskData& task) { return task.mState == ETaskState::Reward; }

TaskMgr::Tasks TaskMgr::GetDailyTasks() const {
    Log::d("daily count=", mDailyTaskDict.size());
    return sorted(valuesOf(mDailyTaskDict));
}
TaskMgr::Tasks TaskMgr::GetoneTimeTasks() const { return sorted(valuesOf(mOneTimeTaskDict)); }
TaskMgr::Tasks TaskMgr::GetTaskByType(int32_t index) const {
    return sorted(filterRecords(mOneTimeTaskDict, [&](const TaskData& task) { return int32_t(task.mType) == index; }));
}
TaskMgr::Tasks TaskMgr::GetDaliyRewards() const { return filterRecords(mDailyTaskDict, isReady); }
TaskMgr::Tasks TaskMgr::GetOneTimeRewards() const { return filterRecords(mOneTimeTaskDict, isReady); }
TaskMgr::Tasks TaskMgr::GetUnlockTaskByType(int32_t type) const {
    return filterRecords(mOneTimeTaskDict, [&](const TaskData& task) { return int32_t(task.mType) == type && isReady(task); });
}

static EnumBinding<ETaskState> taskStates("ETaskState", {{"Tasking", 0}, {"Reward", 1}, {"Finished", 2}});
static EnumBinding<ETaskType> taskTypes("ETaskType",
    {{"DiilyTask", 0}, {"CharacterTask", 1}, {"BattleTask", 2}, {"DomainTask", 3}});
static ClassBinding<TaskData> taskData("TaskData", taskMembers<TaskData>({
    {"mSortRank", &TaskData::mSortRank},
    {"SetSortRank", &TaskData::SetSortRank},
}));
static ClassBinding<TaskMgr> taskMgr("TaskMgr", {
    {"GetInstance", property(&TaskMgr::GetInstance)},
    {"mDailyTaskDict", &TaskMgr::mDailyTaskDict},
    {"mOneTimeTaskDict", &TaskMgr::mOneTimeTaskDict},
    {"mTaskLst", &TaskMgr::mTaskLst},
    {"mPartnerTaskCompleteDict", &TaskMgr::mPartnerTaskCompleteDict},
    {"mSpecialTaskData", &TaskMgr::mSpecialTaskData},
    {"InitData", &TaskMgr::InitData},
    {"UpdateData", &TaskMgr::UpdateData},
    {"GetSpecialTask", &TaskMgr::GetSpecialTask},
    {"GetDailyTasks", &TaskMgr::GetDailyTasks},
    {"GetoneTimeTasks", &TaskMgr::GetoneTimeTasks},
    {"GetOneTimeRewards", &TaskMgr::GetOneTimeRewards},
    {"GetDaliyRewards", &TaskMgr::GetDaliyRewards},
    {"GetTaskByType", &TaskMgr::GetTaskByType},
    {"GetUnlockTaskByType", &TaskMgr::GetUnlockTaskByType},
});
