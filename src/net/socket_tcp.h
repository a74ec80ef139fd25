#pragma once
#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "net/receive_queue.h"
#include "net/tcp_client.h"
#include "platform/value.h"

/// The type of a session. All types use TCP; the game has one session of type TCP.
enum class SocketType : int32_t { Http, WebSocket, TCP, UDP };

/// A session with the game server, which survives its connections: reconnects after a loss and sends heartbeats.
/// Delivers one message in each frame, so that the work for a burst of replies spreads over several frames. Main thread
/// only; must be owned by a shared pointer.
class SocketTcp : public Object, public std::enable_shared_from_this<SocketTcp> {
   public:
    using MsgCallback = std::function<void(SocketType type, uint16_t id, const std::string& body)>;

    explicit SocketTcp(SocketType type) : mType(type) {}

    /// Connects to [1, url] or [0, host, port]. Throws a FormatError if `server` is invalid.
    void InitSocket(const Args& server);
    /// Reconnects to the same server and allows three more automatic reconnections.
    void HandleReConnect();
    bool IsOpen() const;                               ///< connected, and `GameEvent::NetConnect` was raised
    void SendMsg(uint16_t id, std::string_view body);  ///< drops the message unless connected
    void Close();                                      ///< closes the connection; the session reconnects
    void DestroySocket();                              ///< closes the connection without a reconnection
    bool HasGivenUp() const { return mHasGivenUp; }    ///< all reconnections failed, `GameEvent::NetClosed` was raised
    int64_t sendMark() const { return mHeartbeatsSent; }                          ///< see `Router::sendMark`
    bool isAnswered(int64_t mark) const { return mHeartbeatsAnswered > mark; }
    void Update(float dt);

    const SocketType mType;
    MsgCallback OnRevMsg;

   private:
    void Connect();
    void deliverMessage();
    void handleEvent();
    void updateReconnect(float dt);
    void updateHeartbeat(float dt);

    // The next three functions also run on the network thread.
    bool ExchangeState(Tcp::TcpState state, bool addEvent, int attempt);
    void onNetChange(int attempt, Tcp::TcpState state);
    void onMsgRev(PacketBlock messages);
    Tcp::TcpState state() const;

    Tcp::Endpoint mServer;
    std::shared_ptr<Tcp::TcpClient> mSocket;
    ReceiveQueue mReceiveLst;
    std::atomic<int> netHeartNum = 0;  // number of unanswered heartbeats
    std::chrono::steady_clock::time_point mFirstUnanswered;  // when the first of them was sent
    int64_t mHeartbeatsSent = 0, mHeartbeatsAnswered = 0;  // in the whole session; answered: the reply was delivered

    mutable std::mutex mLock;  // protects the next three members, so that state and events stay consistent
    Tcp::TcpState mState = Tcp::TcpState::CLOSED;
    std::deque<Tcp::TcpState> mEventStates;
    int mAttempt = 0;  // number of the current connection; reports of earlier ones are ignored

    float time = 0;            // seconds since the last heartbeat
    float mReConnectTime = 0;  // seconds since the connection was lost
    int mReConnectTimes = 0;   // automatic reconnections since the last `HandleReConnect`, also successful ones
    bool mInClosed = false;    // the connection was lost and `updateReconnect` has not reacted yet
    bool mHasGivenUp = false;
    bool mDestroyed = false;
};
