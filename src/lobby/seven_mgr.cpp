/*
 * Keeps the tasks and main rewards of the first seven days and answers which tasks belong to a day
 * or have a reward waiting. Both kinds of server message go through `applyState` for the common
 * fields and then through `mergeDailyTasks` for the tasks. The queries read `mDailyTaskDict` and
 * return new lists that share its task objects, so a later update shows in lists handed out
 * before.
 */
#include "lobby/seven_mgr.h"

#include "config/tables/shop.h"
#include "lobby/task_merger.h"
#include "platform/stable_sort.h"

static constexpr RecordMerger<SevenData, msg::pTask> recordMerger{&SevenData::InitData, &SevenData::UpdateData};

// `UpdateData` runs first because it sets the `mId` used for the table lookup. The rewards are a
// view into the task's message, not a copy. A task without a table row is logged but kept; the
// queries by day and `CheckReward` then pass over it.
void SevenData::InitData(const NonNullPtr<msg::pTask>& task) {
    UpdateData(task);
    mRewardLst = {task, msg::pTask::kRewardFieldNumber};
    mCfg = NewPlayerTaskConfig::GetInstance().GetConfigItem(mId);
    if (!mCfg) Log::e("NewPlayerTaskConfig为空 id=", mId);
}

// Leaves `mCfg` alone, which relies on the id staying the same: the merger finds the task to
// update by that id.
void SevenData::UpdateData(const NonNullPtr<msg::pTask>& task) {
    mId = task->id();
    mState = static_cast<ETaskState>(task->state());
    mProgress = task->current();
    mConditionCount = task->total();
}

// A template because the two messages are separate types with the same getters. The day is stored
// as sent and can exceed 7 until `Day` is read. `mMainStates` gets a new vector, so whoever holds
// the former one keeps the former states.
template <class Message>
void SevenMgr::applyState(const Message& message) {
    mDay = message.day();
    mEndTime = message.endtime();
    mMainStates = copyNumbers(message.mainstate());
    mMainCurrent = message.maincurrent();
}

// Only this message brings the main rewards; `UpdateData` leaves them as they are. `AddNew` is for
// tasks not yet held, so a repeated call is no way to refresh known ones.
void SevenMgr::InitData(const NonNullPtr<msg::sSevenInfo>& info) {
    applyState(*info);
    mMainReward = {info, msg::sSevenInfo::kMainRewardFieldNumber};
    mergeDailyTasks(mDailyTaskDict, mSpecialTaskData, recordMerger, {info, msg::sSevenInfo::kTasksFieldNumber},
                    MergeMode::AddNew);
}

void SevenMgr::UpdateData(const NonNullPtr<msg::sSevenUpdate>& update) {
    applyState(*update);
    mergeDailyTasks(mDailyTaskDict, mSpecialTaskData, recordMerger, {update, msg::sSevenUpdate::kTasksFieldNumber},
                    MergeMode::AddOrUpdate);
}

/// Returns the day, and stores 7 for later ones. So reading it can change the result of `CheckReward`, which uses the stored day.
int32_t SevenMgr::Day() { return mDay = std::min(mDay, 7); }

// A task without a table row belongs to no day.
static bool isOfDay(const SevenData& task, int32_t day) { return task.mCfg && task.mCfg->type == day; }

// Sorts a copy of the values, so the map keeps its order. The sort is stable: tasks of equal rank
// stay in the map's order.
static SevenMgr::Tasks sortTaskList(const OrderedMap<int32_t, NonNullPtr<SevenData>>& tasks) {
    Log::d("dic Count=", tasks.size());
    auto sorted = valuesOf(tasks);
    stableSort(sorted, [](const auto& a, const auto& b) { return sortRank(a->mState) < sortRank(b->mState); });
    Log::d("reward=", sorted.size());
    return sorted;
}

SevenMgr::Tasks SevenMgr::GetDailyTasks() const {
    Log::d("daily count=", mDailyTaskDict.size());
    return sortTaskList(mDailyTaskDict);
}
// Filtering keeps the order, so the result is still sorted by rank.
SevenMgr::Tasks SevenMgr::GetTaskByDay(int32_t day) const {
    return filterRecords(sortTaskList(mDailyTaskDict), [&](const SevenData& task) { return isOfDay(task, day); });
}
// Needs no sorting by rank, since the tasks found all have the same state.
SevenMgr::Tasks SevenMgr::GetRewardTasksByDay(int32_t day) const {
    return filterRecords(mDailyTaskDict, [&](const SevenData& task) {
        return isOfDay(task, day) && task.mState == ETaskState::Reward;
    });
}
// Counts earlier days too: with `mDay` 3, a waiting reward of day 1 gives true, but one of day 4
// does not.
bool SevenMgr::CheckReward() const {
    return std::any_of(mDailyTaskDict.begin(), mDailyTaskDict.end(), [&](const auto& entry) {
        const SevenData& task = *entry.second;
        return task.mState == ETaskState::Reward && task.mCfg && task.mCfg->type <= mDay;
    });
}
// Looks at the main rewards alone, whatever the day; an empty list gives false.
bool SevenMgr::CheckDayReward() const { return std::find(mMainStates->begin(), mMainStates->end(), 1) != mMainStates->end(); }

static ClassBinding<SevenData> sevenData("SevenData", taskMembers<SevenData>());
// Reading `Day` from a script also stores the capped day, while `mDay` gives the stored value
// unchanged.
static ClassBinding<SevenMgr> sevenMgr("SevenMgr", {
    {"GetInstance", property(&SevenMgr::GetInstance)},
    {"mDailyTaskDict", &SevenMgr::mDailyTaskDict},
    {"mSpecialTaskData", &SevenMgr::mSpecialTaskData},
    {"mDay", &SevenMgr::mDay},
    {"mEndTime", &SevenMgr::mEndTime},
    {"mMainCurrent", &SevenMgr::mMainCurrent},
    {"mMainStates", &SevenMgr::mMainStates},
    {"mMainReward", &SevenMgr::mMainReward},
    {"Day", property(&SevenMgr::Day)},
    {"InitData", &SevenMgr::InitData},
    {"UpdateData", &SevenMgr::UpdateData},
    {"GetSpecialTask", &SevenMgr::GetSpecialTask},
    {"GetDailyTasks", &SevenMgr::GetDailyTasks},
    {"GetTaskByDay", &SevenMgr::GetTaskByDay},
    {"CheckReward", &SevenMgr::CheckReward},
    {"GetRewardTasksByDay", &SevenMgr::GetRewardTasksByDay},
    {"CheckDayReward", &SevenMgr::CheckDayReward},
});
