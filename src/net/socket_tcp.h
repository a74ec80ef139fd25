#pragma once
#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

#include "net/receive_queue.h"
#include "net/tcp_client.h"
#include "platform/value.h"

/// What a session was asked for. All of them speak TCP; the game has one, of the kind TCP.
enum class SocketType : int32_t { Http, WebSocket, TCP, UDP };

/// A link to the game server that outlives its connections: it beats to keep the line alive, and connects again after a
/// loss. Each frame hands over one message at most, so that a burst of replies spreads over as many frames. Main thread
/// only; hold it in a shared pointer.
class SocketTcp : public Object, public std::enable_shared_from_this<SocketTcp> {
   public:
    using MsgCallback = std::function<void(SocketType type, uint16_t id, const std::string& body)>;

    explicit SocketTcp(SocketType type) : mType(type) {}

    /// Connects to [1, url] or [0, host, port]. Throws before anything happens when the server cannot be read from that.
    void InitSocket(const Args& server);
    /// Connects anew to the same server, and allows for three more losses.
    void HandleReConnect();
    bool IsOpen() const;  ///< connected, and everybody was told
    void SendMsg(uint16_t id, std::string_view body);  ///< dropped unless connected
    void Close();                                      ///< this connection; the session connects again
    void DestroySocket();                              ///< for good
    bool HasGivenUp() const { return mHasGivenUp; }    ///< after `GameEvent::NetClosed`
    void Update(float dt);

    const SocketType mType;
    MsgCallback OnRevMsg;

   private:
    void Connect();
    void deliverMessage();
    void handleEvent();
    void updateReconnect(float dt);
    void updateHeartbeat(float dt);

    bool ExchangeState(Tcp::TcpState state, bool addEvent, int attempt);  // also on the network thread, as the next two
    void onNetChange(int attempt, Tcp::TcpState state);
    void onMsgRev(PacketBlock messages);
    Tcp::TcpState state() const;

    Tcp::Endpoint mServer;
    std::shared_ptr<Tcp::TcpClient> mSocket;
    ReceiveQueue mReceiveLst;
    std::atomic<int> netHeartNum = 0;  // beats without an answer

    mutable std::mutex mLock;  // of the next three: a state and its event never contradict each other
    Tcp::TcpState mState = Tcp::TcpState::CLOSED;
    std::deque<Tcp::TcpState> mEventStates;
    int mAttempt = 0;  // what an earlier one reports counts no more

    float time = 0;  // since the last beat
    float mReConnectTime = 0;
    int mReConnectTimes = 0;
    bool mInClosed = false;  // a loss that still wants an answer
    bool mHasGivenUp = false;
    bool mDestroyed = false;
};
