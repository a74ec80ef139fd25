// Measures the connection to the game server over loopback.
#include <asio.hpp>
#include <future>
#include <thread>

#include "benchmark.h"
#include "net/message.pb.h"
#include "net/net_manager.h"
#include "net/receive_queue.h"
#include "net/router.h"
#include "net/tcp_client.h"
#include "scenes/reply_steps.h"

using asio::ip::tcp;

namespace {
constexpr size_t MessageCount = 1'000'000, BodySize = 100;

/// Sends `count` messages to each client, as fast as the client reads them.
class MessageFloodServer {
   public:
    explicit MessageFloodServer(size_t count = MessageCount) : mCount(count), mThread([this] { run(); }) {}
    ~MessageFloodServer() {
        mEnds = true;
        asio::io_context context;
        tcp::socket(context).connect(address());  // wakes the thread that waits in accept()
        mThread.join();
    }
    tcp::endpoint address() const { return {asio::ip::address_v4::loopback(), mListener.local_endpoint().port()}; }

   private:
    void run() {
        std::string block;
        for (size_t i = 0; i < 1000; ++i) block += makePacket(uint16_t(messageID::SbagUpdate), std::string(BodySize, 'x'));
        while (true) {
            tcp::socket caller = mListener.accept();
            if (mEnds) return;
            std::error_code error;
            for (size_t sent = 0; sent < mCount && !error; sent += 1000) asio::write(caller, asio::buffer(block), error);
            char end;
            while (!error) caller.read_some(asio::buffer(&end, 1), error);  // until the client disconnects
        }
    }
    asio::io_context mContext;
    tcp::acceptor mListener{mContext, {asio::ip::address_v4::loopback(), 0}};
    const size_t mCount;
    std::atomic<bool> mEnds = false;
    std::thread mThread;
};

/// Baseline: counts the arriving bytes in reads of 8,192 bytes and does nothing else.
double readBytes() {
    MessageFloodServer flood;
    return secondsPerCall([&] {
        asio::io_context context;
        tcp::socket socket(context);
        socket.connect(flood.address());
        std::array<char, 8192> buffer;
        size_t left = MessageCount * (BodySize + 6);
        std::function<void()> read = [&] {
            socket.async_read_some(asio::buffer(buffer), [&](std::error_code error, size_t count) {
                left -= count;
                if (!error && left > 0) read();
            });
        };
        read();
        context.run();
    }, CLOCK_MONOTONIC);
}

/// Receives the same bytes as messages in the queue from which the game takes them. Nothing takes them here, so the
/// queue is emptied regularly: a larger one would also measure how the system allocates memory.
double readMessages() {
    MessageFloodServer flood;
    return secondsPerCall([&] {
        std::optional<ReceiveQueue> inbox;
        size_t left = MessageCount * (BodySize + 6), blocks = 0;
        // shared, because the network thread may still use the promise after wait() returns
        const auto done = std::make_shared<std::promise<void>>();
        const auto take = [&inbox, &left, &blocks, done](PacketBlock messages) {
            left -= messages.bytes.size();
            if (blocks++ % 10 == 0) inbox.emplace();
            inbox->push(std::move(messages));
            if (left == 0) done->set_value();
        };
        const auto client = Tcp::TcpClient::Connect({"127.0.0.1", std::to_string(flood.address().port())},
                                                    {.OnOpen = [] {}, .OnClosed = [] {}, .OnBinary = take});
        done->get_future().wait();
        client->Close();
    }, CLOCK_MONOTONIC);
}

std::string bagOf(int count) {
    msg::sBagList bag;
    for (int i = 0; i < count; ++i) {
        msg::pItem& item = *bag.add_items();
        item.set_uid(i + 1);
        item.set_id(1000 + i);
        item.set_num(3);
        for (const int property : {7, 300, 12}) item.add_properties(property);
    }
    return bag.SerializeAsString();
}

double parseBag() {
    const std::string body = bagOf(500);
    return secondsPerCall([&] {
        msg::sBagList bag;
        doNotOptimize(bag.ParseFromString(body));
    });
}

/// Routes the same message from the network to the handler in the reply tables.
double dispatchBag() {
    Loop loop;
    const std::string body = bagOf(500);
    const ReplyHandler reply = handle(messageID::SbagList, {[](const MessagePtr& bag) { doNotOptimize(bag.get()); }});
    Router::GetInstance().OnMsg(reply.id, reply.handler, nullptr);
    const double seconds = secondsPerCall(
        [&] {
            Router::GetInstance().RecvMsg(SocketType::TCP, uint16_t(messageID::SbagList), std::string(body));
            loop.runFrame(0);  // frees the message
        });
    destroyInstances();
    return seconds;
}

/// Returns the time of the slowest frame while thousands of messages are queued.
double longestFrame() {
    Loop loop;
    MessageFloodServer flood(20'000);
    int heard = 0;
    Router::GetInstance().CreateSocket(SocketType::TCP, {0, "127.0.0.1", std::to_string(flood.address().port())});
    Router::GetInstance().OnMsg(messageID::SbagUpdate, [&](const std::string&) { ++heard; }, nullptr);
    while (heard == 0) {  // slow frames, because a session counts its timeout for a silent server in frames
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        NetManager::GetInstance().update();
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(200));  // until all messages are queued
    double longest = 0;
    for (int i = 0; i < 1000; ++i) {  // many more frames would reach the session's timeout
        const Stopwatch watch;
        NetManager::GetInstance().update();
        longest = std::max(longest, watch.seconds());
    }
    Router::GetInstance().CloseSocket();
    destroyInstances();
    return longest;
}

const BenchmarkGroup rows({
    {"network, receiving 1,000,000 messages", readMessages, "reading the bytes", readBytes},
    {"network, dispatching a bag of 500 items", dispatchBag, "parsing only", parseBag},
    {"network, longest frame with 20,000 queued messages", longestFrame, "", {}, ms(2)},
});
}  // namespace
