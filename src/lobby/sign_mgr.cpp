#include "lobby/sign_mgr.h"

#include "lobby/records.h"

template <class Message>
void SignMgr::take(const Message& data) {
    mGetDay = data.getday();
    mDay = data.day();
    mIsGet = data.isget();
    mIsReGet = data.isreget();
    mEndTime = data.endtime();
}
void SignMgr::InitData(const Shared<msg::sSignInfo>& data) { take(*data); }
void SignMgr::UpdateData(const Shared<msg::sSignUpdate>& data) { take(*data); }

static Define<SignMgr> signMgr("SignMgr", {
    {"GetInstance", getter(&SignMgr::GetInstance)},
    {"mGetDay", &SignMgr::mGetDay},
    {"mDay", &SignMgr::mDay},
    {"mIsGet", &SignMgr::mIsGet},
    {"mIsReGet", &SignMgr::mIsReGet},
    {"mEndTime", &SignMgr::mEndTime},
    {"InitData", &SignMgr::InitData},
    {"UpdateData", &SignMgr::UpdateData},
});
