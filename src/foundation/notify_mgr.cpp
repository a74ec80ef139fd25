#include "foundation/notify_mgr.h"

#include "platform/class_binding.h"

void NotifyMgr::OnMsg(GameEvent event, Callback listener, Receiver receiver, bool /*isLua: without effect*/) {
    if (!mEventDict[event].has(receiver)) OnLuaMsg(event, std::move(listener), std::move(receiver));
}

void NotifyMgr::OnLuaMsg(GameEvent event, Callback listener, Receiver receiver) {
    if (!listener) throw ArgumentNullError("the listener is null");
    mEventDict[event].add(std::move(receiver), std::move(listener));
}

void NotifyMgr::UnMsg(GameEvent event, const Receiver& receiver) {
    const auto found = mEventDict.find(event);
    if (found != mEventDict.end()) found->second.removeLast(receiver);
}

void NotifyMgr::removeListeners(const Receiver& receiver) {
    for (auto& [event, listeners] : mEventDict) listeners.removeLast(receiver);
}

void NotifyMgr::SendMsg(GameEvent event, const Args& args) {
    const auto found = mEventDict.find(event);
    if (found != mEventDict.end()) found->second.call(args);
}

void NotifyMgr::OnDestory() {
    for (auto& [event, listeners] : mEventDict) listeners.clear();
}

static EnumBinding<GameEvent> gameEvents("GameEvent", {
#define X(name, value) {#name, value},
    GAME_EVENTS(X)
#undef X
});
template <>
struct Converter<Receiver> {
    static bool fits(lua_State*, int) { return true; }
    static Receiver get(lua_State* L, int i) { return readValue(L, i); }
};
static ClassBinding<NotifyMgr> notifyMgr("NotifyMgr", {
    {"GetInstance", property(&NotifyMgr::GetInstance)},
    {"InitData", &NotifyMgr::InitData},  // no effect, kept for scripts
    {"OnMsg", &NotifyMgr::OnMsg},
    {"OnMsg", method([](NotifyMgr& self, GameEvent event, NotifyMgr::Callback listener, Receiver receiver) {
         self.OnMsg(event, std::move(listener), std::move(receiver), true);
     })},
    {"OnLuaMsg", &NotifyMgr::OnLuaMsg},
    {"SendMsg", &NotifyMgr::SendMsg},
    {"SendMsg", method([](NotifyMgr& self, GameEvent event) { self.SendMsg(event); })},
    {"UnMsg", &NotifyMgr::UnMsg},
    {"UnLuaMsg", &NotifyMgr::UnLuaMsg},
});
