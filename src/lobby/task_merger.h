#pragma once
#include "lobby/record_merger.h"
#include "lobby/task_base.h"

// Helpers for daily and seven-day tasks. Include this in .cpp files only.

/// Merges daily tasks. Each list (`AddNew`) creates the special task again; a push (`AddOrUpdate`) updates it.
template <class Task>
void mergeDailyTasks(OrderedMap<int32_t, NonNullPtr<Task>>& held, std::shared_ptr<Task>& special,
                     const RecordMerger<Task, msg::pTask>& merger, const MessageList& tasks, MergeMode mode) {
    for (const auto& task : recordsOf<msg::pTask>(tasks)) {
        if (task->id() != SpecialTaskId)
            merger.merge(held, task, mode);
        else if (special && mode == MergeMode::AddOrUpdate)
            ((*special).*merger.update)(task);
        else
            special = merger.make(task);
    }
}

/// Returns the script bindings of the members that both types of tasks have, followed by `own`.
template <class Task>
std::vector<Member> taskMembers(std::vector<Member> own = {}) {
    std::vector<Member> all = {
        {"mId", &Task::mId},
        {"mTrack", &Task::mTrack},
        {"mRewardShow", &Task::mRewardShow},
        {"mState", &Task::mState},
        {"mType", &Task::mType},
        {"mProgress", &Task::mProgress},
        {"mCfg", &Task::mCfg},
        {"mRewardLst", &Task::mRewardLst},
        {"mConditionCount", &Task::mConditionCount},
        {"InitData", &Task::InitData},
        {"UpdateData", &Task::UpdateData},
    };
    all.insert(all.end(), own.begin(), own.end());
    return all;
}
