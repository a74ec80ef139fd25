#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/singleton.h"
#include "net/socket_tcp.h"

/// Owns the sessions with game servers and updates them once a frame. The game has a single session, which `Router`
/// opens and closes: use `Router` instead of this class.
class NetManager : public SingletonScriptBehaviour<NetManager> {
   public:
    /// Opens a session, see `SocketTcp::InitSocket`. If the main session has this type already, reconnects it to its
    /// present server instead.
    std::shared_ptr<SocketTcp> CreateSocket(SocketType type, const Args& server);
    void CloseSocket(SocketType type);
    void SendMsg(uint16_t id, std::string_view body = {});  ///< uses the main session: the one opened last
    void SendMsg(SocketType type, uint16_t id, std::string_view body = {});
    void OnMsg(SocketType type, SocketTcp::MsgCallback receiver);
    void OnMsg(SocketTcp::MsgCallback receiver);  ///< receives from the main session
    void UnMsg(SocketType type) { OnMsg(type, nullptr); }
    void UnMsg() { OnMsg(nullptr); }
    /// Returns whether there is a session that is connected or tries to connect. After `GameEvent::NetClosed` it only
    /// waits for another `CreateSocket`.
    bool HasSocket(SocketType type) const;
    bool IsOpen(SocketType type) const;  ///< connected
    const SocketTcp* mainSession() const { return mMainSocket.get(); }  ///< null without a session

    void update() override;

   protected:
    void onDestroy() override;

   private:
    SocketTcp* find(SocketType type) const;

    std::vector<std::shared_ptr<SocketTcp>> mSockets;
    std::shared_ptr<SocketTcp> mMainSocket;
};
