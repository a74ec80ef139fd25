#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"

namespace msg {
class sSignInfo;
class sSignUpdate;
}  // namespace msg

/// The rewards for signing in each day.
class SignMgr : public SingletonBase<SignMgr> {
   public:
    int32_t mGetDay = 0;   ///< number of claimed rewards
    int32_t mDay = 0;      ///< current day, from 1 on
    int32_t mIsGet = 0;    ///< 1: the reward of today is claimed
    int32_t mIsReGet = 0;  ///< 1: a missed reward was claimed today
    int64_t mEndTime = 0;  ///< when the days start again, in seconds of the server's clock

    void InitData(const NonNullPtr<msg::sSignInfo>& data);
    void UpdateData(const NonNullPtr<msg::sSignUpdate>& data);

   private:
    template <class Message>
    void applyMessage(const Message& data);
};
