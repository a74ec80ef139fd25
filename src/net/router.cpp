/*
 * Connects the network manager with the code that handles messages. A received message comes in
 * through the handler set by `RegisNetMsg` and goes to `RecvMsg`, which calls the listeners of its
 * id and then, if the id is in `mLuaHander`, the one script callback. Outgoing messages and
 * questions about the session are passed on to the manager. `CreateSocket` remembers the type,
 * which closing, status queries and `OnDestory` use later. The bindings at the end offer this to
 * scripts.
 */
#include "net/router.h"

#include "net/net_manager.h"
#include "platform/class_binding.h"
#include "platform/scripts/report_error.h"

void Router::CreateSocket(SocketType type, const Args& server) {
    mSocketType = type;
    NetManager::GetInstance().CreateSocket(type, server);
    RegisNetMsg(type);
}

void Router::RegisNetMsg(SocketType type) {
    // The handler holds a bare `this`, so it must not be called after the router is gone;
    // `OnDestory` unregisters it.
    NetManager::GetInstance().OnMsg(type, [this](SocketType from, uint16_t id, const std::string& body) {
        RecvMsg(from, id, body);
    });
}

void Router::CloseSocket() { NetManager::GetInstance().CloseSocket(mSocketType); }
bool Router::HasSocket() const { return NetManager::GetInstance().HasSocket(mSocketType); }

bool Router::IsOpen() const { return NetManager::GetInstance().IsOpen(mSocketType); }

void Router::SendMsg(messageID id, std::string_view body) {
    NetManager::GetInstance().SendMsg(static_cast<uint16_t>(id), body);
}

int64_t Router::sendMark() const {
    const SocketTcp* session = NetManager::GetInstance().mainSession();
    return session ? session->sendMark() : 0;
}
bool Router::isAnswered(int64_t mark) const {
    const SocketTcp* session = NetManager::GetInstance().mainSession();
    // Without a session no reply can come, so the answer is true. Otherwise a mark of 5 needs the
    // sixth heartbeat answered, because only that one was sent after the mark was taken.
    return !session || session->isAnswered(mark);
}

/// Calls a listener. Logs an exception, so that the other listeners are still called, but never the body.
template <class Callable>
static void callListener(uint16_t id, const std::string& body, Callable callable) {
    try {
        callable();
    } catch (const std::exception& error) {
        Log::e("message ", id, " of ", body.size(), " bytes: ", error.what());
        reportScriptError(error);
    }
}

void Router::OnMsg(messageID id, Callback listener, Receiver receiver) {
    const auto number = static_cast<uint16_t>(id);
    auto& listeners = mHander[number];
    if (listeners.has(receiver)) return;
    listeners.add(std::move(receiver), [number, listener = std::move(listener)](const std::string& body) {
        callListener(number, body, [&] { listener(body); });
    });
}

void Router::UnMsg(messageID id, const Receiver& receiver) {
    const auto found = mHander.find(static_cast<uint16_t>(id));
    if (found != mHander.end()) found->second.removeFirst(receiver);
}

void Router::removeListeners(const Receiver& receiver) {
    for (auto& [id, listeners] : mHander) listeners.removeFirst(receiver);
}

void Router::RecvMsg(SocketType, uint16_t id, const std::string& body) {
    const auto found = mHander.find(id);
    // Entries of `mHander` are not erased, even when their last listener goes, so this list stays
    // in place while a listener registers or removes others.
    if (found != mHander.end()) found->second.call(body);
    if (!mLuaHander.count(id)) return;
    // Calls a copy, because the callback may replace or clear `mLuaCallBack` while it runs.
    if (const auto callback = mLuaCallBack) callListener(id, body, [&] { callback(id, body); });
}

void Router::OnDestory() {
    if (NetManager* manager = NetManager::TryGetInstance()) manager->UnMsg(mSocketType);
}

// Turns a name and a value from the lists into a pair with the name as text.
#define ENTRY(name, value) {#name, value},
static EnumBinding<messageID> messageIds("messageID", {messageID_NAMES(ENTRY)});
static EnumBinding<eResult> results("eResult", {eResult_NAMES(ENTRY)});
static EnumBinding<eAttr> attributes("eAttr", {eAttr_NAMES(ENTRY)});
#undef ENTRY

static ClassBinding<Router> router("Router", {
    {"GetInstance", property(&Router::GetInstance)},
    {"CreateSocket", &Router::CreateSocket},
    {"CloseSocket", &Router::CloseSocket},
    {"RegisNetMsg", &Router::RegisNetMsg},
    {"SendMsg", method([](Router& self, uint16_t id, std::optional<std::string> body) {
         self.SendMsg(static_cast<messageID>(id), body.value_or(""));
     })},
    // Scripts notice a lost reply with these two: `local mark = Router.GetInstance:SendMark()` after sending a request, and
    // later `Router.GetInstance:IsAnswered(mark)`. If that is true, a reply that is still missing will not arrive any more.
    {"SendMark", &Router::sendMark},
    {"IsAnswered", &Router::isAnswered},
    {"OnMsg", method([](Router& self, uint16_t id, Router::Callback listener, Value receiver) {
         // Refused here, where the script registers it; otherwise the error would first appear
         // when a message arrives.
         if (!listener) throw ArgumentError("the listener is null");
         self.OnMsg(static_cast<messageID>(id), std::move(listener), receiver);
     })},
    {"UnMsg", method([](Router& self, uint16_t id, Value receiver) {
         self.UnMsg(static_cast<messageID>(id), receiver);
     })},
    {"InitLuaCallBack", &Router::InitLuaCallBack},
    {"UnLuaCallBack", &Router::UnLuaCallBack},
    {"OnLuaMsg", &Router::OnLuaMsg},
    {"UnLuaMsg", &Router::UnLuaMsg},
    {"RecvMsg", &Router::RecvMsg},
});
