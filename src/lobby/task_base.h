#pragma once
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pTask;
}

enum class ETaskState : int32_t { Tasking = 0, Reward = 1, Finished = 2 };
enum class ETaskType : int32_t { DiilyTask = 0, CharacterTask = 1, BattleTask = 2, DomainTask = 3 };

/// A task that is held apart from the other daily ones: screens show it as their common goal.
inline constexpr int32_t SpecialTaskId = 1000;

/// What tasks of every kind have in common; Row is the table that describes them.
template <class Row>
struct TaskBase : Object {
    int32_t mId = 0;
    bool mTrack = false, mRewardShow = false;  // kept for the scripts
    ETaskState mState{};
    ETaskType mType{};
    int32_t mProgress = 0;
    NullableRecordPtr<Row> mCfg;
    ListOf<msg::pItem> mRewardLst;
    int32_t mConditionCount = 0;
};

/// Tasks are shown in this order: ready to claim, under way, done.
inline int32_t sortRank(ETaskState state) {
    return state == ETaskState::Reward ? 1 : state == ETaskState::Tasking ? 2 : 3;
}
