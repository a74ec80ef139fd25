#pragma once
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pTask;
}

enum class ETaskState : int32_t { Tasking = 0, Reward = 1, Finished = 2 };
enum class ETaskType : int32_t { DiilyTask = 0, CharacterTask = 1, BattleTask = 2, DomainTask = 3 };

/// The id of the special task, stored apart from the other daily tasks: screens show it as their common goal.
inline constexpr int32_t SpecialTaskId = 1000;

/// The common members of all types of tasks. `Row` is the type of their table rows.
template <class Row>
struct TaskBase : Object {
    int32_t mId = 0;
    bool mTrack = false, mRewardShow = false;  // used by scripts only
    ETaskState mState{};
    ETaskType mType{};
    int32_t mProgress = 0;
    NullableRecordPtr<Row> mCfg;
    ListOf<msg::pItem> mRewardLst;
    int32_t mConditionCount = 0;
};

/// Returns the position of a task on the screen: first those that are ready to claim, then active, then finished ones.
inline int32_t sortRank(ETaskState state) {
    return state == ETaskState::Reward ? 1 : state == ETaskState::Tasking ? 2 : 3;
}
