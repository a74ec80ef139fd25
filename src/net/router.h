#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "foundation/listeners.h"
#include "foundation/singleton.h"
#include "net/message_id.h"
#include "net/socket_tcp.h"

/// Sends messages to the game server and passes received ones to the listeners of their id, the last registered first,
/// then to the scripts. All messages go through this class. Bodies are serialised messages. Main thread only.
class Router : public Singleton<Router> {
   public:
    using Callback = std::function<void(const std::string& body)>;
    using LuaCallback = std::function<void(uint16_t id, const std::string& body)>;

    /// Connects to [1, url] or [0, host, port]. Raises `GameEvent::NetConnect` after every connection. If there is a
    /// session already, reconnects it to its present server.
    void CreateSocket(SocketType type, const Args& server);
    void CloseSocket();
    bool HasSocket() const;             ///< see `NetManager::HasSocket`
    bool IsOpen() const;                ///< connected: a message sent now is not dropped
    void RegisNetMsg(SocketType type);  ///< receives the messages of the session of this type
    /// Sends a message, or drops it if the session is not connected.
    void SendMsg(messageID id, std::string_view body = {});
    /// Returns a mark for everything that was sent so far. `isAnswered(mark)` is true once a later heartbeat was answered. The
    /// server replies in order, so a reply that is still missing then is lost. Marks are valid until the next `NetConnect`.
    int64_t sendMark() const;
    bool isAnswered(int64_t mark) const;

    /// Registers a listener. Does nothing if the receiver already has one for this id. Listeners stay registered after
    /// the session ends. An exception from a listener is logged, and the others are still called.
    void OnMsg(messageID id, Callback listener, Receiver receiver);
    void UnMsg(messageID id, const Receiver& receiver);
    void removeListeners(const Receiver& receiver);  ///< removes all of the receiver

    /// The single callback of the scripts, and the ids that it receives.
    void InitLuaCallBack(LuaCallback callback) { mLuaCallBack = std::move(callback); }
    void UnLuaCallBack() { mLuaCallBack = nullptr; }
    void OnLuaMsg(uint16_t id) { mLuaHander.insert(id); }
    void UnLuaMsg(uint16_t id) { mLuaHander.erase(id); }

    void RecvMsg(SocketType type, uint16_t id, const std::string& body);

   protected:
    void OnDestory() override;

   private:
    SocketType mSocketType = SocketType::TCP;
    std::unordered_map<uint16_t, Listeners<const std::string&>> mHander;  // listeners by message id
    LuaCallback mLuaCallBack;
    std::set<uint16_t> mLuaHander;  // message ids that `mLuaCallBack` receives
};
