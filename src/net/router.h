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

/// The one way to the game server: messages go out by id, and what comes back reaches whoever registered for its id,
/// the last registered first, then the scripts. Bodies are serialised messages. Main thread only.
class Router : public Singleton<Router> {
   public:
    using Callback = std::function<void(const std::string& body)>;
    using LuaCallback = std::function<void(uint16_t id, const std::string& body)>;

    /// Connects to [1, url] or [0, host, port]; `GameEvent::NetConnect` tells of every connection. When there is a
    /// session already, it connects anew to the server it knows.
    void CreateSocket(SocketType type, const Args& server);
    void CloseSocket();
    bool HasSocket() const;  ///< see `NetManager`
    bool IsOpen() const;     ///< what is sent now leaves
    void RegisNetMsg(SocketType type);  ///< hears the sessions of this type from now on
    /// Sends when the session is connected, else drops the message.
    void SendMsg(messageID id, std::string_view body = {});

    /// One listener for each id and receiver: a second registration changes nothing. Listeners outlive the session. What
    /// one of them throws is logged, and the others still hear of the message.
    void OnMsg(messageID id, Callback listener, Receiver receiver);
    void UnMsg(messageID id, const Receiver& receiver);

    /// The scripts' one function, and the ids that reach it.
    void InitLuaCallBack(LuaCallback callback) { mLuaCallBack = std::move(callback); }
    void UnLuaCallBack() { mLuaCallBack = nullptr; }
    void OnLuaMsg(uint16_t id) { mLuaHander.insert(id); }
    void UnLuaMsg(uint16_t id) { mLuaHander.erase(id); }

    void RecvMsg(SocketType type, uint16_t id, const std::string& body);

   protected:
    void OnDestory() override;

   private:
    SocketType mSocketType = SocketType::TCP;
    std::unordered_map<uint16_t, Listeners<const std::string&>> mHander;
    LuaCallback mLuaCallBack;
    std::set<uint16_t> mLuaHander;
};
