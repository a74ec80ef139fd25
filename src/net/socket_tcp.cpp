#include "net/socket_tcp.h"

#include "foundation/notify_mgr.h"
#include "net/packet.h"
#include "net/message_id.h"
#include "platform/class_binding.h"

using Tcp::TcpState;

static constexpr float HeartbeatInterval = 2, ReConnectInterval = 1;  // seconds
static constexpr int MaxUnansweredHeartbeats = 3, MaxReConnects = 3;
// In real time, unlike the intervals above: with `--speed` a session's seconds can be milliseconds, and a server on a busy
// machine needs more to reply.
static constexpr std::chrono::seconds MinReplyTime{4};

static Tcp::Endpoint parseServer(const Args& args) {
    const auto text = [&](size_t i) { return i < args.size() ? toText(args[i]) : std::string(); };
    if (args.empty() || !(std::holds_alternative<int32_t>(args[0].data) || std::holds_alternative<int64_t>(args[0].data)))
        throw FormatError("expected a server as {1, url} or {0, host, port}");
    if (text(0) != "0") return Tcp::Endpoint::parse(text(1));
    const Tcp::Endpoint server{Tcp::stripBrackets(text(1)), text(2)};
    const bool isNumber = !server.port.empty() && server.port.size() <= 5 &&
                          server.port.find_first_not_of("0123456789") == std::string::npos;
    if (server.host.empty() || !isNumber || std::stoi(server.port) > 65535)
        throw FormatError("invalid host \"" + server.host + "\" or port \"" + server.port + "\"");
    return server;
}

void SocketTcp::InitSocket(const Args& server) {
    mServer = parseServer(server);
    mDestroyed = false;
    Connect();
}

void SocketTcp::HandleReConnect() {
    mReConnectTimes = 0;
    mInClosed = false;
    Connect();
}

void SocketTcp::Connect() {
    if (mSocket) mSocket->Close();
    mHasGivenUp = false;
    mHeartbeatsAnswered = mHeartbeatsSent;  // the new connection brings no replies to earlier heartbeats
    int attempt;
    {
        std::lock_guard hold(mLock);
        attempt = ++mAttempt;
        mEventStates.clear();
    }
    ExchangeState(TcpState::CONNECTING, true, attempt);
    const auto stateCallback = [weak = weak_from_this(), attempt](TcpState state) {
        return [=] {
            if (const auto self = weak.lock()) self->onNetChange(attempt, state);
        };
    };
    mSocket = Tcp::TcpClient::Connect(mServer, {.OnOpen = stateCallback(TcpState::CONNECTED),
                                                .OnClosed = stateCallback(TcpState::CLOSED),
                                                .OnBinary = [weak = weak_from_this()](PacketBlock messages) {
                                                    if (const auto self = weak.lock()) self->onMsgRev(std::move(messages));
                                                },
                                                .CanReceive = [weak = weak_from_this()] {
                                                    const auto self = weak.lock();
                                                    return !self || !self->mReceiveLst.isFull();
                                                }});
}

void SocketTcp::onNetChange(int attempt, TcpState state) {
    if (ExchangeState(state, true, attempt))
        Log::d(state == TcpState::CONNECTED ? "网络连接完成" : "Tcp Closed......");
}

void SocketTcp::onMsgRev(PacketBlock messages) {
    std::string_view unread = messages.bytes;
    while (netHeartNum > 0 && !unread.empty())  // looks for the reply to a heartbeat
        if (takePacket(unread)->id == static_cast<uint16_t>(messageID::Sheart)) netHeartNum = 0;
    mReceiveLst.push(std::move(messages));
}

/// Changes the state on behalf of connection `attempt`. Returns false if a newer connection has replaced it.
bool SocketTcp::ExchangeState(TcpState state, bool addEvent, int attempt) {
    {
        std::lock_guard hold(mLock);
        if (attempt != mAttempt) return false;
        mState = state;
        if (addEvent) mEventStates.push_back(state);
        if (state == TcpState::CONNECTED) netHeartNum = 0;  // no heartbeat of this connection is unanswered
    }
    Log::d("设置state....state=", state, " addEvent=", addEvent);
    return true;
}

TcpState SocketTcp::state() const {
    std::lock_guard hold(mLock);
    return mState;
}

bool SocketTcp::IsOpen() const {
    std::lock_guard hold(mLock);
    return mState == TcpState::CONNECTED && mEventStates.empty();
}

void SocketTcp::SendMsg(uint16_t id, std::string_view body) {
    if (state() != TcpState::CONNECTED) return;
    if (id == static_cast<uint16_t>(messageID::Cheart)) ++mHeartbeatsSent;
    mSocket->SendMsg(id, body);
}

/// The closed connection reports its end through `onNetChange`, which leads to the reconnection.
void SocketTcp::Close() {
    ExchangeState(TcpState::CLOSED, false, mAttempt);
    if (mSocket) mSocket->Close();
}

void SocketTcp::DestroySocket() {
    mDestroyed = true;
    Close();
}

void SocketTcp::Update(float dt) {
    deliverMessage();
    handleEvent();
    updateReconnect(dt);
    updateHeartbeat(dt);
}

void SocketTcp::deliverMessage() {
    const auto message = mReceiveLst.pop();
    if (!message) return;
    if (message->id == static_cast<uint16_t>(messageID::Sheart) && mHeartbeatsAnswered < mHeartbeatsSent)
        ++mHeartbeatsAnswered;  // the queue may still contain replies of the previous connection, which do not count
    const auto receiver = OnRevMsg;  // a copy, because the call may replace OnRevMsg
    if (receiver) receiver(mType, message->id, std::string(message->body));
}

void SocketTcp::handleEvent() {
    TcpState event = TcpState::CONNECTING;
    {
        std::lock_guard hold(mLock);
        if (mEventStates.empty()) return;
        event = mEventStates.front();
        // `sLogout` must be handled first: after it there is no reconnection.
        if (event == TcpState::CLOSED && mReceiveLst.contains(static_cast<uint16_t>(messageID::Slogout))) return;
        mEventStates.pop_front();
    }
    if (event == TcpState::CLOSED) mInClosed = true;
    if (event == TcpState::CONNECTED) NotifyMgr::GetInstance().SendMsg(GameEvent::NetConnect);
}

/// Reconnects after a lost connection: the first time at once, later after `ReConnectInterval`. `MaxReConnects` also
/// counts successful ones: after the next loss it raises `NetClosed` and waits for `HandleReConnect`, which resets the count.
void SocketTcp::updateReconnect(float dt) {
    if (!mInClosed || mDestroyed) return;
    mReConnectTime += dt;
    if (mReConnectTimes > 0 && mReConnectTime < ReConnectInterval) return;
    mReConnectTime = 0;
    mInClosed = false;
    if (mReConnectTimes >= MaxReConnects) {
        Log::e("重连失败   reConnectTimes=", mReConnectTimes);
        mHasGivenUp = true;
        return NotifyMgr::GetInstance().SendMsg(GameEvent::NetClosed);
    }
    if (mReConnectTimes > 0) Log::w("开始重连   reConnectTimes=", mReConnectTimes);
    tryRun("NetReConnect", [] { raiseEvent(GameEvent::NetReConnect); });  // an error in a script must not end the session
    if (mDestroyed) return;  // by a listener of the event
    ++mReConnectTimes;
    Connect();
}

void SocketTcp::updateHeartbeat(float dt) {
    if (mDestroyed || state() != TcpState::CONNECTED) return;
    time += dt;
    if (time < HeartbeatInterval) return;
    time = 0;
    if (mReceiveLst.isFull()) return;  // replies are not read until the queue has space
    const auto now = std::chrono::steady_clock::now();
    if (netHeartNum >= MaxUnansweredHeartbeats) {
        if (now - mFirstUnanswered < MinReplyTime) return;
        Log::w("no reply to heartbeats: closing the connection");
        return Close();
    }
    if (++netHeartNum == 1) mFirstUnanswered = now;
    SendMsg(static_cast<uint16_t>(messageID::Cheart), {});
}

static ClassBinding<SocketTcp> socketTcp("SocketTcp", {
    {"InitSocket", &SocketTcp::InitSocket},
    {"HandleReConnect", &SocketTcp::HandleReConnect},
    {"SendMsg", method([](SocketTcp& self, uint16_t id, const std::optional<std::string>& body) {
         self.SendMsg(id, body.value_or(""));
     })},
    {"Close", &SocketTcp::Close},
    {"DestroySocket", &SocketTcp::DestroySocket},
});
static EnumBinding<SocketType> socketTypes("SocketType", {{"Http", 0}, {"WebSocket", 1}, {"TCP", 2}, {"UDP", 3}});
static EnumBinding<TcpState> tcpStates("Tcp.TcpState", {{"CLOSED", 0}, {"CONNECTING", 1}, {"DISCONNECTED", 2},
                                                       {"TIMEOUT", 3}, {"ERROR", 4}, {"CONNECTED", 5}});
