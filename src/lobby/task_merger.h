#pragma once
#include "lobby/record_merger.h"
#include "lobby/task_base.h"

// What daily and seven-day tasks share. Only .cpp files include this.

/// The special task is made anew by each list and updated by a push; for the others the usual rules hold.
template <class Task>
void mergeDailyTasks(OrderedMap<int32_t, NonNullPtr<Task>>& held, std::shared_ptr<Task>& special,
                    const RecordMerger<Task, msg::pTask>& merger, const MessageList& tasks, MergeMode which) {
    for (const auto& task : recordsOf<msg::pTask>(tasks)) {
        if (task->id() != SpecialTaskId)
            merger.merge(held, task, which);
        else if (special && which == MergeMode::AddOrUpdate)
            ((*special).*merger.update)(task);
        else
            special = merger.make(task);
    }
}

/// The rows that the class tables of both kinds begin with.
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
