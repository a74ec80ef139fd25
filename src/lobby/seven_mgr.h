#pragma once
#include "foundation/singleton.h"
#include "lobby/task_base.h"

struct NewPlayerTaskCfgItem;
namespace msg {
class pItem;
class sSevenInfo;
class sSevenUpdate;
}  // namespace msg

/// A task of the first seven days.
struct SevenData : TaskBase<NewPlayerTaskCfgItem> {
    void InitData(const NonNullPtr<msg::pTask>& task);
    void UpdateData(const NonNullPtr<msg::pTask>& task);  ///< does not change the rewards
};

/// The tasks and rewards of a new player's first seven days.
class SevenMgr : public SingletonBase<SevenMgr> {
   public:
    using Tasks = std::vector<NonNullPtr<SevenData>>;

    OrderedMap<int32_t, NonNullPtr<SevenData>> mDailyTaskDict;  ///< without the special task
    std::shared_ptr<SevenData> mSpecialTaskData;
    int32_t mDay = 0;          ///< from 1 on
    int64_t mEndTime = 0;      ///< in seconds of the server's clock
    int32_t mMainCurrent = 0;  ///< number of claimed tasks, which unlock the main rewards
    NonNullPtr<std::vector<int32_t>> mMainStates;  ///< states of the main rewards; 1: ready to claim
    ListOf<msg::pItem> mMainReward;

    void InitData(const NonNullPtr<msg::sSevenInfo>& info);
    void UpdateData(const NonNullPtr<msg::sSevenUpdate>& update);
    int32_t Day();
    std::shared_ptr<SevenData> GetSpecialTask() const { return mSpecialTaskData; }
    Tasks GetDailyTasks() const;
    Tasks GetTaskByDay(int32_t day) const;
    Tasks GetRewardTasksByDay(int32_t day) const;
    bool CheckReward() const;
    bool CheckDayReward() const;

   private:
    template <class Message>
    void applyState(const Message& message);
};
