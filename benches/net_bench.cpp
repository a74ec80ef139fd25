// The line to the game server on loopback.
#include <asio.hpp>
#include <future>
#include <thread>

#include "benchmark.h"
#include "net/receive_queue.h"
#include "net/message.pb.h"
#include "net/net_manager.h"
#include "net/router.h"
#include "net/tcp_client.h"
#include "scenes/reply_steps.h"

using asio::ip::tcp;

namespace {
constexpr size_t MessageCount = 1'000'000, BodySize = 100;

/// Sends so many messages to each caller, as fast as they are taken.
class MessageFloodServer {
   public:
    explicit MessageFloodServer(size_t count = MessageCount) : mCount(count), mThread([this] { run(); }) {}
    ~MessageFloodServer() {
        mEnds = true;
        asio::io_context context;
        tcp::socket(context).connect(address());  // wakes it up
        mThread.join();
    }
    tcp::endpoint address() const { return {asio::ip::address_v4::loopback(), mListener.local_endpoint().port()}; }

   private:
    void run() {
        std::string block;
        for (size_t i = 0; i < 1000; ++i) block += makePacket(3003, std::string(BodySize, 'x'));
        while (true) {
            tcp::socket caller = mListener.accept();
            if (mEnds) return;
            std::error_code error;
            for (size_t sent = 0; sent < mCount && !error; sent += 1000) asio::write(caller, asio::buffer(block), error);
            char end;
            while (!error) caller.read_some(asio::buffer(&end, 1), error);  // until he leaves
        }
    }
    asio::io_context mContext;
    tcp::acceptor mListener{mContext, {asio::ip::address_v4::loopback(), 0}};
    const size_t mCount;
    std::atomic<bool> mEnds = false;
    std::thread mThread;
};

/// Counts the bytes that arrive, in reads of 8,192, and does nothing else.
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

/// The same bytes as messages in the queue from which the game takes them. Nobody does here, so it is emptied at times,
/// before there is so much that freed memory goes back to the system and has to be fetched anew.
double readMessages() {
    MessageFloodServer flood;
    return secondsPerCall([&] {
        std::optional<ReceiveQueue> inbox;
        size_t left = MessageCount * (BodySize + 6), blocks = 0;
        const auto done = std::make_shared<std::promise<void>>();  // the network may still be in it when this goes on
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

/// The same as it comes from the network, up to where a handler of the reply tables begins.
double dispatchBag() {
    Loop loop;
    const std::string body = bagOf(500);
    const ReplyHandler reply = handle(messageID::SbagList, {[](const MessagePtr& bag) { doNotOptimize(bag.get()); }});
    Router::GetInstance().OnMsg(reply.id, reply.handler, nullptr);
    const double seconds = secondsPerCall([&] { Router::GetInstance().RecvMsg(SocketType::TCP, 3002, std::string(body)); });
    destroyInstances();
    return seconds;
}

/// While 10,000 messages wait.
double longestFrame() {
    Loop loop;
    MessageFloodServer flood(20'000);
    int heard = 0;
    Router::GetInstance().CreateSocket(SocketType::TCP, {0, "127.0.0.1", std::to_string(flood.address().port())});
    Router::GetInstance().OnMsg(messageID::SbagUpdate, [&](const std::string&) { ++heard; }, nullptr);
    while (heard == 0) {  // no faster than a game: a session measures the server's silence in frames
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        NetManager::GetInstance().update();
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(200));  // until the queue is full
    double longest = 0;
    for (int i = 0; i < 1000; ++i) {  // in many more the server would count as silent
        const Stopwatch watch;
        NetManager::GetInstance().update();
        longest = std::max(longest, watch.seconds());
    }
    Router::GetInstance().CloseSocket();
    destroyInstances();
    return longest;
}

const BenchmarkGroup rows({
    {"network, 1,000,000 messages into the queue", readMessages, "their bytes read", readBytes},
    {"network, a bag of 500 items up to its handler", dispatchBag, "only parsed", parseBag},
    {"network, its longest frame while messages wait", longestFrame, "", {}, ms(2)},
});
}  // namespace
