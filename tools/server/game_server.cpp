/*
 * Runs the game server on a thread of its own and accepts clients on the loopback interface.
 * Received bytes are cut into packets and passed to the session manager, which answers through
 * `send`; a timer updates the sessions about once a second. Once the thread has started,
 * connections and sessions are used only on it, which is why they have no locks. The public
 * methods that touch them post a function to that thread and wait for it.
 */
#include "server/game_server.h"

#include <poll.h>

#include <asio.hpp>

#include <future>
#include <thread>

#include "net/packet.h"
#include "platform/log.h"
#include "server/session_manager.h"

using asio::ip::tcp;

namespace {
/// The socket of one client. Pending asynchronous operations keep it alive; after `drop` they finish without effect.
class TcpConnection final : public server::ClientConnection, public std::enable_shared_from_this<TcpConnection> {
   public:
    TcpConnection(tcp::socket socket, server::SessionManager& sessions) : mSocket(std::move(socket)), mSessions(sessions) {}

    void read() {
        mSocket.async_read_some(asio::buffer(mBuffer), [self = shared_from_this()](std::error_code error, size_t size) {
            if (error) return self->drop();
            self->mReceived.append(self->mBuffer.data(), size);
            self->processNext();
        });
    }
    // A write in progress needs its buffer unchanged, so new packets collect in `mSendQueue` while
    // `mSending` is being sent. A non-empty `mSending` marks such a write, and its completion
    // sends what has collected.
    void send(messageID id, std::string_view body) override {
        if (mClosing) return;
        mSendQueue += makePacket(static_cast<uint16_t>(id), body);
        if (mSending.empty()) write();
    }
    // Asks without waiting, as the timeout is 0. The poll reports that the client closed its side,
    // and errors even unasked; unread data alone does not count as an event.
    bool isOpen() override {
        pollfd state{mSocket.native_handle(), POLLRDHUP, 0};
        return ::poll(&state, 1, 0) == 0;
    }
    /// Closes the connection without losing data: shuts down sending, and reads and ignores what still arrives until the client
    /// closes its side. Closing a socket with unread data would discard data that is still being sent.
    void close() override {
        // From here on `send` ignores new packets, but those already queued still go out: if a
        // write is running, its completion shuts down sending once the queue is empty.
        mClosing = true;
        mSessions.onDisconnected(*this);
        if (mSending.empty()) shutdownSend();
    }
    /// Closes the connection at once. Data that was not sent yet is lost.
    void drop() {
        // This can follow `close` or an earlier `drop`, when a pending operation ends with an
        // error, so `onDisconnected` may be called repeatedly for one connection.
        mClosing = true;
        mSessions.onDisconnected(*this);
        std::error_code ignored;
        mSocket.close(ignored);
    }

   private:
    /// Handles one request, then lets other connections continue, so that a busy client does not delay them.
    void processNext() {
        constexpr size_t MaxBody = 1 << 16;  // bytes
        if (mClosing) mReceived.clear();
        if (mReceived.size() < PacketHeader::Size) return read();
        // The length is checked as soon as the header is there, before the body is collected,
        // which limits how much `mReceived` has to hold.
        if (PacketHeader(mReceived).length > MaxBody) {
            logError("server: connection closed: invalid data");
            return drop();
        }
        std::string_view rest = mReceived;
        const auto request = takePacket(rest);
        if (!request) return read();
        mSessions.receive(*this, static_cast<messageID>(request->id), request->body);
        // `rest` is what follows the packet: with 100 bytes received and 70 left, the first 30 are
        // removed.
        mReceived.erase(0, mReceived.size() - rest.size());
        asio::post(mSocket.get_executor(), [self = shared_from_this()] { self->processNext(); });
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
    server::SessionManager& mSessions;
    std::array<char, 8192> mBuffer;
    std::string mReceived, mSending, mSendQueue;
    bool mClosing = false;
};
}  // namespace

// With port 0 the system chooses a free port, so `Impl` reads the actual number from the acceptor.
static tcp::acceptor listenAt(asio::io_context& io, uint16_t port) {
    try {
        return {io, {asio::ip::address_v4::loopback(), port}};
    } catch (const std::system_error& error) {
        throw IoError("cannot listen on port " + std::to_string(port) + ": " + error.code().message());
    }
}

struct GameServer::Impl {
    Impl(const std::string& tables, const std::string& accounts, const Options& options)
        : sessions(tables, accounts, options.testCommands),
          acceptor(listenAt(io, options.port)),
          port(acceptor.local_endpoint().port()),
          clock(io) {
        // Both calls queue work before the thread starts; otherwise `io.run()` could return at
        // once. Later the timer, which `tick` always renews, keeps it running.
        accept();
        tick();
        thread = std::thread([this] { io.run(); });
    }
    ~Impl() {
        // The thread has to end before the members that its handlers use are destroyed.
        io.stop();
        thread.join();
    }
    void accept() {
        accepting = true;
        acceptor.async_accept([this](std::error_code error, tcp::socket socket) {
            accepting = false;  // after an error, such as too many open files, the next tick tries again
            if (error) return logError("server: cannot accept connections: " + error.message());
            std::error_code ignored;
            socket.set_option(tcp::no_delay(true), ignored);
            const auto connection = std::make_shared<TcpConnection>(std::move(socket), sessions);
            // The list holds weak pointers and does not keep clients alive. Entries of closed ones
            // are removed here, so that it does not grow forever.
            std::erase_if(connections, [](const auto& old) { return old.expired(); });
            connections.push_back(connection);
            connection->read();
            accept();
        });
    }
    void tick() {
        clock.expires_after(std::chrono::seconds(1));
        clock.async_wait([this](std::error_code) {
            tryRun("server", [this] { sessions.update(); });
            if (!accepting) accept();
            tick();
        });
    }
    /// Runs the function on the server's thread and waits for it. Rethrows its exception.
    void run(const std::function<void()>& function) {
        std::packaged_task<void()> task(function);
        // The task can be captured by reference because this function waits for its result.
        // Calling it on the server's thread would block forever, as that thread would wait for
        // itself.
        asio::post(io, [&task] { task(); });
        task.get_future().get();
    }

    // Declared first because the acceptor and the timer are built on it. It is also destroyed
    // last, along with pending handlers that own connections, so the destructor of `TcpConnection`
    // must not use `mSessions`.
    asio::io_context io{1};
    server::SessionManager sessions;
    tcp::acceptor acceptor;
    bool accepting = false;
    const uint16_t port;
    asio::steady_timer clock;
    std::vector<std::weak_ptr<TcpConnection>> connections;
    std::thread thread;
};

GameServer::GameServer(const std::string& tables, const std::string& accounts, const Options& options)
    : mImpl(std::make_unique<Impl>(tables, accounts, options)) {}
GameServer::~GameServer() = default;

uint16_t GameServer::port() const { return mImpl->port; }

int64_t GameServer::time() const {
    int64_t now = 0;
    mImpl->run([&] { now = mImpl->sessions.now(); });
    return now;
}

void GameServer::advanceClock(int64_t seconds) {
    mImpl->run([&] { mImpl->sessions.advanceClock(seconds); });
}

void GameServer::processPending() {
    // Runs inside a handler of `io.run()` and executes from there the handlers that are ready,
    // without waiting for later events.
    mImpl->run([&] { mImpl->io.poll(); });
}

void GameServer::closeConnections() {
    mImpl->run([&] {
        for (const auto& weak : mImpl->connections)
            if (const auto connection = weak.lock()) connection->close();
    });
}

void GameServer::kick(const std::string& code, int32_t reason) {
    mImpl->run([&] { mImpl->sessions.kick(code, reason); });
}

void GameServer::editAccount(const std::string& code, const std::function<void(server::Account&)>& edit) {
    // `edit` runs on the server's thread, so it must not call methods of `GameServer` that wait
    // for that thread.
    mImpl->run([&] { mImpl->sessions.editAccount(code, edit); });
}
