#include "net/net_manager.h"

#include "platform/class_binding.h"

SocketTcp* NetManager::find(SocketType type) const {
    const auto found = std::ranges::find(mSockets, type, [](const auto& socket) { return socket->mType; });
    return found == mSockets.end() ? nullptr : found->get();
}

std::shared_ptr<SocketTcp> NetManager::CreateSocket(SocketType type, const Args& server) {
    if (mMainSocket && mMainSocket->mType == type) {
        mMainSocket->HandleReConnect();
        return mMainSocket;
    }
    const auto session = makeRecord<SocketTcp>(type);
    session->InitSocket(server);
    mSockets.push_back(session);
    mMainSocket = session;
    Log::d("createsocket type=", type, " count=", mSockets.size());
    return session;
}

void NetManager::CloseSocket(SocketType type) {
    if (mMainSocket && mMainSocket->mType == type) mMainSocket = nullptr;
    for (size_t i = mSockets.size(); i-- > 0;) {
        if (mSockets[i]->mType != type) continue;
        mSockets[i]->OnRevMsg = nullptr;
        mSockets[i]->DestroySocket();
        mSockets.erase(mSockets.begin() + static_cast<ptrdiff_t>(i));
        break;
    }
    Log::d("关闭socket type=", type, " count=", mSockets.size());
}

void NetManager::SendMsg(uint16_t id, std::string_view body) {
    if (mMainSocket) mMainSocket->SendMsg(id, body);
}

void NetManager::SendMsg(SocketType type, uint16_t id, std::string_view body) {
    if (SocketTcp* socket = find(type)) socket->SendMsg(id, body);
}

void NetManager::OnMsg(SocketType type, SocketTcp::MsgCallback receiver) {
    if (SocketTcp* socket = find(type)) socket->OnRevMsg = std::move(receiver);
}

void NetManager::OnMsg(SocketTcp::MsgCallback receiver) {
    if (mMainSocket) mMainSocket->OnRevMsg = std::move(receiver);
}

bool NetManager::HasSocket(SocketType type) const {
    const SocketTcp* socket = find(type);
    return socket && !socket->HasGivenUp();
}

bool NetManager::IsOpen(SocketType type) const {
    const SocketTcp* socket = find(type);
    return socket && socket->IsOpen();
}

/// Counts each frame as one fixed step, whatever its real length. Otherwise a long frame, in which a scene loads, would look as
/// if the server did not reply.
void NetManager::update() {
    for (size_t i = mSockets.size(); i-- > 0;) {
        if (i >= mSockets.size()) continue;  // a message handler may have closed sessions
        const auto socket = mSockets[i];
        socket->Update(Time::FixedStep);
    }
}

void NetManager::onDestroy() {
    for (const auto& socket : mSockets) {
        socket->OnRevMsg = nullptr;
        socket->DestroySocket();
    }
    mSockets.clear();
    mMainSocket = nullptr;
    SingletonScriptBehaviour::onDestroy();
}

static ClassBinding<NetManager, Component> netManager("NetManager", {
    {"GetInstance", property(&NetManager::GetInstance)},
    {"CreateSocket", &NetManager::CreateSocket},
    {"CloseSocket", &NetManager::CloseSocket},
    {"SendMsg", method([](NetManager& self, SocketType type, uint16_t id, std::optional<std::string> body) {
         self.SendMsg(type, id, body.value_or(""));
     })},
    {"SendMsg", method([](NetManager& self, uint16_t id, std::optional<std::string> body) {
         self.SendMsg(id, body.value_or(""));
     })},
    {"OnMsg", method([](NetManager& self, SocketType type, SocketTcp::MsgCallback receiver) {
         // Scripts can pass a message id instead of a socket type. It means the main session.
         type > SocketType::UDP ? self.OnMsg(std::move(receiver)) : self.OnMsg(type, std::move(receiver));
     })},
    {"UnMsg", method([](NetManager& self, std::optional<SocketType> type) { type ? self.UnMsg(*type) : self.UnMsg(); })},
});
