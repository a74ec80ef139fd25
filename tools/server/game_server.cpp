#include "server/game_server.h"

#include <asio.hpp>

#include <future>
#include <thread>

#include "net/packet.h"
#include "platform/log.h"
#include "server/session_manager.h"

using asio::ip::tcp;

namespace {
constexpr size_t MaxBody = 1 << 16, MaxSendQueue = 16 << 20;

/// One client's connection. Handlers keep it alive; after `drop` they come back once and do nothing.
class TcpConnection final : public server::ClientConnection, public std::enable_shared_from_this<TcpConnection> {
   public:
    TcpConnection(tcp::socket socket, server::SessionManager& world, const GameServer::Options& options)
        : mSocket(std::move(socket)),
          mWorld(world),
          mSilence(options.idleTimeout),
          mTimer(mSocket.get_executor()),
          mBurst(options.requestBurst) {}

    void read() {
        if (!mClosing) {  // the other side has this long to close, too
            mTimer.expires_after(mSilence);
            mTimer.async_wait([self = shared_from_this()](std::error_code error) {
                if (!error) self->drop();
            });
        }
        mSocket.async_read_some(asio::buffer(mBuffer), [self = shared_from_this()](std::error_code error, size_t size) {
            if (error) return self->drop();
            self->mReceived.append(self->mBuffer.data(), size);
            self->processNext();
        });
    }
    void send(messageID id, std::string_view body) override {
        if (mClosing) return;
        mSendQueue += makePacket(static_cast<uint16_t>(id), body);
        if (mSending.empty()) write();
    }
    /// What was sent still arrives: the other side closes once it has read the end, and until then its own frames are
    /// read and forgotten, because closing over unread bytes would throw away what is on its way.
    void close() override {
        mClosing = true;
        mWorld.onDisconnected(*this);
        if (mSending.empty()) shutdownSend();
    }
    void drop() {
        mClosing = true;
        mWorld.onDisconnected(*this);
        std::error_code ignored;
        mSocket.close(ignored);
        mTimer.cancel();
    }

   private:
    /// Lines take turns, a request each, so that nobody waits long for a busy one.
    void processNext() {
        if (mClosing) mReceived.clear();
        if (mReceived.size() < PacketHeader::Size) return read();
        if (PacketHeader(mReceived).length > MaxBody || mSendQueue.size() > MaxSendQueue) return rejectClient();
        std::string_view rest = mReceived;
        const auto request = takePacket(rest);
        if (!request) return read();
        const auto id = static_cast<messageID>(request->id);
        if (exceedsRateLimit(id)) return rejectClient();
        mWorld.receive(*this, id, request->body);
        mReceived.erase(0, mReceived.size() - rest.size());
        asio::post(mSocket.get_executor(), [self = shared_from_this()] { self->processNext(); });
    }
    /// It breaks the framing, asks without end or does not read the answers.
    void rejectClient() {
        logErrorThrottled("server: a line was dropped, no client of the game talks like this");
        drop();
    }
    /// A client that signs in asks for some twenty things at once, a busy player for a few in a second.
    bool exceedsRateLimit(messageID id) {
        constexpr double PerSecond = 50, SignIn = 50;  // a sign-in is so much more work
        const auto now = std::chrono::steady_clock::now();
        mRequestBudget = std::min(mBurst, mRequestBudget + PerSecond * std::chrono::duration<double>(now - mCountedAt).count());
        mCountedAt = now;
        mRequestBudget -= id == messageID::Clogin ? SignIn : id != messageID::Cheart;
        return mRequestBudget < 0;
    }
    void write() {
        mSending.swap(mSendQueue);
        asio::async_write(mSocket, asio::buffer(mSending), [self = shared_from_this()](std::error_code error, size_t) {
            self->mSending.clear();
            if (error) return self->drop();
            if (!self->mSendQueue.empty()) return self->write();
            if (self->mClosing) self->shutdownSend();
        });
    }
    void shutdownSend() {
        std::error_code ignored;
        mSocket.shutdown(tcp::socket::shutdown_send, ignored);
    }

    tcp::socket mSocket;
    server::SessionManager& mWorld;
    const std::chrono::milliseconds mSilence;
    asio::steady_timer mTimer;
    std::array<char, 8192> mBuffer;
    std::string mReceived, mSending, mSendQueue;
    bool mClosing = false;
    std::chrono::steady_clock::time_point mCountedAt;
    const double mBurst;
    double mRequestBudget = mBurst;  ///< requests
};
}  // namespace

static tcp::acceptor listenAt(asio::io_context& io, uint16_t port) {
    try {
        return {io, {asio::ip::address_v4::loopback(), port}};
    } catch (const std::system_error& error) {
        throw IoError("port " + std::to_string(port) + " cannot be listened at: " + error.code().message());
    }
}

struct GameServer::Impl {
    Impl(const std::string& tables, const std::string& accounts, const Options& wanted)
        : options(wanted),
          world(tables, accounts, wanted.testCommands),
          acceptor(listenAt(io, wanted.port)),
          port(acceptor.local_endpoint().port()),
          clock(io) {
        accept();
        tick();
        thread = std::thread([this] { io.run(); });
    }
    ~Impl() {
        io.stop();
        thread.join();
    }
    void accept() {
        accepting = true;
        acceptor.async_accept([this](std::error_code error, tcp::socket socket) {
            accepting = false;  // after an error, as with too many open files, the next tick tries again
            if (error) return logError("server: no line can be taken: " + error.message());
            std::error_code ignored;
            socket.set_option(tcp::no_delay(true), ignored);
            const auto line = std::make_shared<TcpConnection>(std::move(socket), world, options);
            std::erase_if(lines, [](const auto& old) { return old.expired(); });
            lines.push_back(line);
            line->read();
            accept();
        });
    }
    void tick() {
        clock.expires_after(std::chrono::milliseconds(100));
        clock.async_wait([this](std::error_code) {
            tryRun("server", [this] { world.update(); });
            if (!accepting) accept();
            tick();
        });
    }
    /// Runs `act` on the server's thread and waits for it; what it throws comes back here.
    void run(const std::function<void()>& act) {
        std::packaged_task<void()> task(act);
        asio::post(io, [&task] { task(); });
        task.get_future().get();
    }

    const Options options;
    asio::io_context io{1};
    server::SessionManager world;
    tcp::acceptor acceptor;
    bool accepting = false;
    const uint16_t port;
    asio::steady_timer clock;
    std::vector<std::weak_ptr<TcpConnection>> lines;
    std::thread thread;
};

GameServer::GameServer(const std::string& tables, const std::string& accounts, const Options& options)
    : mHost(std::make_unique<Impl>(tables, accounts, options)) {}
GameServer::~GameServer() = default;

uint16_t GameServer::port() const { return mHost->port; }

int64_t GameServer::time() const {
    int64_t now = 0;
    mHost->run([&] { now = mHost->world.now(); });
    return now;
}

void GameServer::advanceClock(int64_t seconds) {
    mHost->run([&] { mHost->world.advanceClock(seconds); });
}

void GameServer::processPending() {
    mHost->run([&] { mHost->io.poll(); });
}

void GameServer::closeConnections() {
    mHost->run([&] {
        for (const auto& weak : mHost->lines)
            if (const auto line = weak.lock()) line->close();
    });
}

void GameServer::kick(const std::string& code, int32_t reason) {
    mHost->run([&] { mHost->world.kick(code, reason); });
}

void GameServer::editAccount(const std::string& code, const std::function<void(server::Account&)>& act) {
    mHost->run([&] { mHost->world.editAccount(code, act); });
}
