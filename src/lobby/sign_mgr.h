#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"

namespace msg {
class sSignInfo;
class sSignUpdate;
}  // namespace msg

/// The rewards for signing in every day.
class SignMgr : public SingletonBase<SignMgr> {
   public:
    int32_t mGetDay = 0, mDay = 0, mIsGet = 0, mIsReGet = 0;
    int64_t mEndTime = 0;

    void InitData(const NonNullPtr<msg::sSignInfo>& data);
    void UpdateData(const NonNullPtr<msg::sSignUpdate>& data);

   private:
    template <class Message>
    void take(const Message& data);
};
