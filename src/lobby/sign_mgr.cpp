/*
 * Copies the sign-in state from either of two server messages into the manager's fields, where
 * scripts read it.
 */
#include "lobby/sign_mgr.h"

#include "lobby/record_merger.h"

// Overwrites all five fields, so nothing survives from the message before: a field that the server
// left unset arrives as its protobuf default.
template <class Message>
void SignMgr::applyMessage(const Message& data) {
    mGetDay = data.getday();
    mDay = data.day();
    mIsGet = data.isget();
    mIsReGet = data.isreget();
    mEndTime = data.endtime();
}
void SignMgr::InitData(const NonNullPtr<msg::sSignInfo>& data) { applyMessage(*data); }
void SignMgr::UpdateData(const NonNullPtr<msg::sSignUpdate>& data) { applyMessage(*data); }

static ClassBinding<SignMgr> signMgr("SignMgr", {
    {"GetInstance", property(&SignMgr::GetInstance)},
    {"mGetDay", &SignMgr::mGetDay},
    {"mDay", &SignMgr::mDay},
    {"mIsGet", &SignMgr::mIsGet},
    {"mIsReGet", &SignMgr::mIsReGet},
    {"mEndTime", &SignMgr::mEndTime},
    {"InitData", &SignMgr::InitData},
    {"UpdateData", &SignMgr::UpdateData},
});
