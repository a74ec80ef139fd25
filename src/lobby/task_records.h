#pragma once
#include "lobby/records.h"
#include "lobby/task_base.h"

// What daily and seven-day tasks share. Only .cpp files include this.

/// The special task is made anew by each list and updated by a push; for the others the usual rules hold.
template <class Task>
void takeDailyTasks(OrderedMap<int32_t, Shared<Task>>& held, std::shared_ptr<Task>& special,
                    const Records<Task, msg::pTask>& rule, const MessageList& tasks, Take which) {
    for (const auto& task : recordsOf<msg::pTask>(tasks)) {
        if (task->id() != SpecialTask)
            rule.take(held, task, which);
        else if (special && which == Take::All)
            ((*special).*rule.update)(task);
        else
            special = rule.make(task);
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
