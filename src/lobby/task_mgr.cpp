#include "lobby/task_mgr.h"

#include "config/tables/town.h"
#include "lobby/task_records.h"
#include "platform/stable_sort.h"

static constexpr Records<TaskData, msg::pTask> records{&TaskData::InitData, &TaskData::UpdateData};

void TaskData::InitData(const Shared<msg::pTask>& task) {
    UpdateData(task);
    mCfg = TaskConfig::GetInstance().GetConfigItem(mId);
    if (mCfg)
        mType = static_cast<ETaskType>(mCfg->type);
    else
        Log::e("taskCfg null id=", mId);
}

void TaskData::UpdateData(const Shared<msg::pTask>& task) {
    mId = task->id();
    mState = static_cast<ETaskState>(task->state());
    mProgress = task->current();
    mConditionCount = task->total();
    mRewardLst = {task, msg::pTask::kRewardFieldNumber};
    SetSortRank();
}

void TaskMgr::InitData(const Shared<msg::sTaskInfo>& info) {
    takeDailyTasks(mDailyTaskDict, mSpecialTaskData, records, {info, msg::sTaskInfo::kDailyTasksFieldNumber}, Take::New);
    records.take(mOneTimeTaskDict, {info, msg::sTaskInfo::kOneTimeTasksFieldNumber}, Take::New);
}

void TaskMgr::UpdateData(const Shared<msg::sTaskUpdate>& update) {
    takeDailyTasks(mDailyTaskDict, mSpecialTaskData, records, {update, msg::sTaskUpdate::kDailyTasksFieldNumber},
                   Take::All);
    records.take(mOneTimeTaskDict, {update, msg::sTaskUpdate::kOneTimeTasksFieldNumber}, Take::All);
}

/// A task without a row comes last in its rank.
static bool taskCompare(const Shared<TaskData>& a, const Shared<TaskData>& b) {
    const auto place = [](const TaskData& task) {
        return std::tuple(task.mSortRank, task.mCfg == nullptr, task.mCfg ? task.mCfg->sort : 0);
    };
    return place(*a) < place(*b);
}
static TaskMgr::Tasks sorted(TaskMgr::Tasks tasks) {
    stableSort(tasks, taskCompare);
    return tasks;
}
static bool all(const TaskData&) { return true; }
static bool isReady(const TaskData& task) { return task.mState == ETaskState::Reward; }

TaskMgr::Tasks TaskMgr::GetDailyTasks() const {
    Log::d("daily count=", mDailyTaskDict.size());
    return sorted(pick(mDailyTaskDict, all));
}
TaskMgr::Tasks TaskMgr::GetoneTimeTasks() const { return sorted(pick(mOneTimeTaskDict, all)); }
TaskMgr::Tasks TaskMgr::GetTaskByType(int32_t index) const {
    return sorted(pick(mOneTimeTaskDict, [&](const TaskData& task) { return int32_t(task.mType) == index; }));
}
TaskMgr::Tasks TaskMgr::GetDaliyRewards() const { return pick(mDailyTaskDict, isReady); }
TaskMgr::Tasks TaskMgr::GetOneTimeRewards() const { return pick(mOneTimeTaskDict, isReady); }
TaskMgr::Tasks TaskMgr::GetUnlockTaskByType(int32_t type) const {
    return pick(mOneTimeTaskDict, [&](const TaskData& task) { return int32_t(task.mType) == type && isReady(task); });
}

static DefineEnum<ETaskState> taskStates("ETaskState", {{"Tasking", 0}, {"Reward", 1}, {"Finished", 2}});
static DefineEnum<ETaskType> taskTypes("ETaskType",
    {{"DiilyTask", 0}, {"CharacterTask", 1}, {"BattleTask", 2}, {"DomainTask", 3}});
static Define<TaskData> taskData("TaskData", taskMembers<TaskData>({
    {"mSortRank", &TaskData::mSortRank},
    {"SetSortRank", &TaskData::SetSortRank},
}));
static Define<TaskMgr> taskMgr("TaskMgr", {
    {"GetInstance", getter(&TaskMgr::GetInstance)},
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
