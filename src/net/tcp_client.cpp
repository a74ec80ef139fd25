#include "net/tcp_client.h"

#include <asio.hpp>
#include <deque>
#include <thread>

#include "foundation/log.h"
#include "platform/system/url.h"

namespace Tcp {
namespace {

/// The thread of all connections; ends with the program. The context is never freed, because its destructor would wait
/// for pending DNS look-ups, which can take half a minute.
class NetworkThread {
   public:
    static asio::io_context& context() {
        static NetworkThread instance;
        return instance.mContext;
    }
    ~NetworkThread() {
        mContext.stop();
        mThread.join();
    }

   private:
    asio::io_context& mContext = *new asio::io_context(1);
    asio::executor_work_guard<asio::io_context::executor_type> mWorkGuard = asio::make_work_guard(mContext);
    std::thread mThread{[this] {
        while (!tryRun("network thread", [this] { mContext.run(); })) {}  // an exception ends one handler only
    }};
};

class Connection final : public TcpClient, public std::enable_shared_from_this<Connection> {
   public:
    explicit Connection(Callbacks callbacks) : mCallbacks(std::move(callbacks)) {}

    static inline int sPendingConnects = 0;  ///< attempts in progress; network thread only

    void start(const Endpoint& server) {
        post([server](Connection& self) { self.resolve(server); });
    }
    void SendMsg(uint16_t id, std::string_view body) override {
        post([packet = makePacket(id, body)](Connection& self) mutable { self.send(std::move(packet)); });
    }
    void Close() override {
        post([](Connection& self) { self.disconnect(); });
    }

   private:
    using Addresses = asio::ip::tcp::resolver::results_type;

    // The timeout of the system can be more than two minutes.
    static constexpr std::chrono::milliseconds ConnectTimeout{10'000};

    /// Runs `callable` on the network thread.
    template <class Callable>
    void post(Callable callable) {
        asio::post(mSocket.get_executor(),
                   [self = shared_from_this(), callable = std::move(callable)]() mutable { callable(*self); });
    }
    /// Returns a handler for an asynchronous operation, which does nothing after the connection was closed.
    template <class Callable>
    auto completionHandler(Callable callable) {
        return [self = shared_from_this(), callable = std::move(callable)](std::error_code error, auto... result) {
            if (self->mState != TcpState::CLOSED) callable(*self, error, result...);
        };
    }

    void resolve(const Endpoint& server) {
        if (mState == TcpState::CLOSED) return;
        ++sPendingConnects;
        Log::d("NetWork tcp开始连接。。。");
        limitTime(ConnectTimeout);
        mResolver.async_resolve(server.host, server.port,
                                completionHandler([](Connection& self, std::error_code error, const Addresses& found) {
                                    if (error) {
                                        self.fail("TcpClient Connect Exception=", error.message());
                                        return Log::e("Tcp Error......");
                                    }
                                    self.connect(found);
                                }));
    }
    /// Tries one address after the other: some lines cannot reach the first one, which often is an IPv6 address.
    void connect(const Addresses& addresses) {
        const auto beforeEach = [this, limit = ConnectTimeout / addresses.size()](std::error_code, const auto&) {
            limitTime(limit);
            return true;
        };
        asio::async_connect(mSocket, addresses, beforeEach,
                            completionHandler([](Connection& self, std::error_code error, const auto&) {
                                Log::d("NetWork tcp连接成功 1。。。state=", !error, " state=");
                                const bool timedOut = error == asio::error::operation_aborted;
                                if (error) return self.fail("网络连接失败 e=", timedOut ? "timeout" : error.message());
                                self.open();
                            }));
    }
    /// Ends the DNS look-up after `limit`, or the attempt to reach an address, so that the next one is tried.
    void limitTime(std::chrono::milliseconds limit) {
        mTimer.expires_after(limit);
        mTimer.async_wait(completionHandler([](Connection& self, std::error_code error) {
            if (error || self.mState != TcpState::CONNECTING) return;
            if (self.mSocket.is_open()) return self.mSocket.cancel();
            self.fail("网络连接失败 e=", "timeout");
        }));
    }
    void open() {
        mTimer.cancel();
        std::error_code ignored;  // setting these two options cannot fail on an open socket
        mSocket.set_option(asio::ip::tcp::no_delay(true), ignored);
        mSocket.non_blocking(true, ignored);
        mState = TcpState::CONNECTED;
        --sPendingConnects;
        Log::d("NetWork tcp连接成功。。。");
        Log::d("onNetConnected");
        mCallbacks.OnOpen();
        read();
    }
    auto readBuffer() { return asio::buffer(mReader.readBuffer(), PacketReader::ReadSize); }
    void read() {
        if (!mCallbacks.CanReceive()) {  // TCP then slows the sender down
            mTimer.expires_after(std::chrono::milliseconds(20));
            return mTimer.async_wait(completionHandler([](Connection& self, std::error_code) { self.read(); }));
        }
        mSocket.async_read_some(readBuffer(), completionHandler([](Connection& self, std::error_code error, size_t count) {
                                    self.onRead(error, count);
                                }));
    }
    /// Handles received bytes. A full buffer means that there is more data, which is read at once instead of waiting
    /// for it, up to `MaxReadsInARow` times, so that other connections are not blocked.
    void onRead(std::error_code error, size_t count) {
        constexpr int MaxReadsInARow = 16;
        try {
            for (int reads = 1; !error; ++reads) {
                PacketBlock messages = mReader.extractPackets(count);
                if (!messages.bytes.empty()) mCallbacks.OnBinary(std::move(messages));
                mReader.checkNextLength();
                if (count < PacketReader::ReadSize || reads == MaxReadsInARow || !mCallbacks.CanReceive()) return read();
                count = mSocket.read_some(readBuffer(), error);
            }
        } catch (const FormatError& broken) {
            return fail(ReadFailed, broken.what());
        }
        if (error == asio::error::would_block) return read();
        if (error != asio::error::eof) return fail(ReadFailed, error.message());
        Log::w("NetWork", "socket收到字节小于1");  // closed by the server
        Log::d("OnDisConnect");
        disconnect();
    }

    /// Sends packets one at a time, in the order of the calls.
    void send(std::string packet) {
        if (mState != TcpState::CONNECTED) return Log::e("NetWork TcpProtocol Write Socket is DisConnected!!");
        mSendQueue.push_back(std::move(packet));
        if (mSendQueue.size() == 1) write();
    }
    void write() {
        const auto onWritten = [](Connection& self, std::error_code error, size_t) {
            // the pending read notices a lost connection and closes it
            if (error) return Log::e("NetWork TcpProtocol OnWrite--->>>", error.message());
            self.mSendQueue.pop_front();
            if (!self.mSendQueue.empty()) self.write();
        };
        asio::async_write(mSocket, asio::buffer(mSendQueue.front()), completionHandler(onWritten));
    }

    void fail(const char* what, const std::string& why) {
        Log::e(what, why);
        disconnect();
    }
    void disconnect() {
        if (mState == TcpState::CLOSED) return;
        if (mState == TcpState::CONNECTING) --sPendingConnects;
        Log::d("onNetClose  state=", std::exchange(mState, TcpState::CLOSED));
        Log::d("NetWork CloseTcpClient....");
        mTimer.cancel();
        mResolver.cancel();
        std::error_code error;
        mSocket.close(error);
        if (error) Log::e("Net Close e=", error.message());
        std::exchange(mCallbacks, {}).OnClosed();  // also releases what the callbacks hold
    }

    static constexpr const char* ReadFailed = "NetWork 网络报错，socket收取数据异常:";

    Callbacks mCallbacks;
    asio::ip::tcp::socket mSocket{NetworkThread::context()};
    asio::ip::tcp::resolver mResolver{NetworkThread::context()};
    asio::steady_timer mTimer{NetworkThread::context()};
    PacketReader mReader;
    std::deque<std::string> mSendQueue;
    TcpState mState = TcpState::CONNECTING;
};
}  // namespace

std::string stripBrackets(const std::string& host) {
    return host.starts_with('[') && host.ends_with(']') ? host.substr(1, host.size() - 2) : host;
}

Endpoint Endpoint::parse(const std::string& address) {
    const Url url(address);
    const Endpoint found{stripBrackets(url.host), url.port};
    if (found.host.empty() || found.port.empty()) throw FormatError("expected tcp://host:port, not " + address);
    return found;
}

std::shared_ptr<TcpClient> TcpClient::Connect(const Endpoint& server, Callbacks callbacks) {
    const auto connection = std::make_shared<Connection>(std::move(callbacks));
    connection->start(server);
    return connection;
}

void waitUntilNetworkIdle() {
    const auto isIdle = [] {
        NetworkThread::context().poll();
        return Connection::sPendingConnects == 0;
    };
    while (!asio::post(NetworkThread::context(), asio::use_future(isIdle)).get()) std::this_thread::yield();
}

}  // namespace Tcp
