#include "net/router.h"

#include "platform/class_table.h"

void Router::SendMsg(messageID, std::string_view) {}  // no session yet

void Router::OnMsg(messageID id, Callback listener, Receiver receiver, bool) {
    auto& listeners = mHander[static_cast<uint16_t>(id)];
    if (!listeners.has(receiver)) listeners.add(std::move(receiver), std::move(listener));
}

void Router::UnMsg(messageID id, const Receiver& receiver) {
    const auto found = mHander.find(static_cast<uint16_t>(id));
    if (found != mHander.end()) found->second.removeFirst(receiver);
}

void Router::RecvMsg(uint16_t id, const std::string& body) {
    const auto found = mHander.find(id);
    if (found != mHander.end()) found->second.call(body);
    if (mLuaCallBack && mLuaHander.count(id)) mLuaCallBack(id, body);
}

static DefineEnum<messageID> messageIds("messageID", {
#define X(name, value) {#name, value},
    MESSAGE_IDS(X)
#undef X
});
static DefineEnum<eResult> results("eResult", {
#define X(name, value) {#name, value},
    RESULT_CODES(X)
#undef X
});
static DefineEnum<eAttr> attributes("eAttr", {
#define X(name, value) {#name, value},
    ATTRIBUTE_KINDS(X)
#undef X
});
static const bool schema = (defineMessages("message.proto"), true);

static Define<Router> router("Router", {
    {"GetInstance", getter(&Router::GetInstance)},
    {"SendMsg", &Router::SendMsg},
    {"SendMsg", method([](Router& self, messageID id) { self.SendMsg(id); })},
    {"InitLuaCallBack", &Router::InitLuaCallBack},
    {"UnLuaCallBack", &Router::UnLuaCallBack},
    {"OnLuaMsg", &Router::OnLuaMsg},
    {"UnLuaMsg", &Router::UnLuaMsg},
    {"RecvMsg", &Router::RecvMsg},
});
