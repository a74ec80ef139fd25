#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/singleton.h"
#include "net/socket_tcp.h"

/// Holds the sessions and steps them once a frame. The game has one, which the `Router` opens and closes: use that.
class NetManager : public SingletonScriptBehaviour<NetManager> {
   public:
    /// Opens a session, see `SocketTcp::InitSocket`. When the main one is of this type already, it connects anew to the
    /// server it knows.
    std::shared_ptr<SocketTcp> CreateSocket(SocketType type, const Args& server);
    void CloseSocket(SocketType type);
    void SendMsg(uint16_t id, std::string_view body = {});  ///< through the main session, the one opened last
    void SendMsg(SocketType type, uint16_t id, std::string_view body = {});
    void OnMsg(SocketType type, SocketTcp::MsgCallback receiver);
    void OnMsg(SocketTcp::MsgCallback receiver);  ///< hears the main session
    void UnMsg(SocketType type) { OnMsg(type, nullptr); }
    void UnMsg() { OnMsg(nullptr); }
    /// Connected or on its way, not after `GameEvent::NetClosed`: then it waits for a new `CreateSocket`.
    bool HasSocket(SocketType type) const;
    bool IsOpen(SocketType type) const;     ///< connected

    void update() override;

   protected:
    void onDestroy() override;

   private:
    SocketTcp* find(SocketType type) const;

    std::vector<std::shared_ptr<SocketTcp>> mSockets;
    std::shared_ptr<SocketTcp> mMainSocket;
};
