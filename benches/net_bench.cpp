// The line to the game server on loopback, each figure beside what a bare loop or the message library alone needs.
#include <benchmark/benchmark.h>

#include <asio.hpp>
#include <thread>

#include "foundation/safed_queue.h"
#include "net/frame.h"
#include "net/message.pb.h"
#include "net/net_manager.h"
#include "net/protobuf_extention.h"
#include "net/router.h"
#include "net/tcp_client.h"
#include "scenes/replies.h"

using asio::ip::tcp;

namespace {
constexpr size_t MessageCount = 200'000, BodySize = 100;

/// Sends so many messages to each caller, as fast as they are taken.
class Flood {
   public:
    Flood() : mThread([this] { run(); }) {}
    ~Flood() {
        mEnds = true;
        asio::io_context context;
        tcp::socket(context).connect(address());  // wakes it up
        mThread.join();
    }
    tcp::endpoint address() const { return {asio::ip::address_v4::loopback(), mListener.local_endpoint().port()}; }

   private:
    void run() {
        std::string block;
        for (size_t i = 0; i < 1000; ++i) block += makeFrame(3003, std::string(BodySize, 'x'));
        while (true) {
            tcp::socket caller = mListener.accept();
            if (mEnds) return;
            std::error_code error;
            for (size_t sent = 0; sent < MessageCount && !error; sent += 1000) asio::write(caller, asio::buffer(block), error);
            char end;
            caller.read_some(asio::buffer(&end, 1), error);  // until he leaves
        }
    }
    asio::io_context mContext;
    tcp::acceptor mListener{mContext, {asio::ip::address_v4::loopback(), 0}};
    std::atomic<bool> mEnds = false;
    std::thread mThread;
};

/// Counts the bytes that arrive, in reads of 8,192, and does nothing else.
void BareLoop(benchmark::State& state) {
    Flood flood;
    for (auto _ : state) {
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
    }
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations() * MessageCount));
}
BENCHMARK(BareLoop)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(2);

/// The same bytes as messages in the queue from which the game takes them, which it does meanwhile.
void MessagesIntoTheQueue(benchmark::State& state) {
    Flood flood;
    for (auto _ : state) {
        SafedQueue<std::string> queue;
        std::atomic<size_t> left = MessageCount;
        const auto client = Tcp::TcpClient::Connect({"127.0.0.1", std::to_string(flood.address().port())},
                                                    {.OnOpen = [] {},
                                                     .OnClosed = [] {},
                                                     .OnBinary = [&](std::string messages) {
                                                         size_t count = 0;
                                                         std::string_view unread = messages;
                                                         while (takeFrame(unread)) ++count;  // as a session does
                                                         queue.Enqueue(std::move(messages));
                                                         left -= count;
                                                     }});
        while (left > 0) {
            while (queue.Count() > 0) queue.Dequeue();
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        client->Close();
    }
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations() * MessageCount));
}
BENCHMARK(MessagesIntoTheQueue)->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(2);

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

void ParseABag(benchmark::State& state) {
    const std::string body = bagOf(500);
    for (auto _ : state) {
        msg::sBagList bag;
        benchmark::DoNotOptimize(bag.ParseFromString(body));
    }
}
BENCHMARK(ParseABag);

/// From the router to where a handler begins.
void DispatchABag(benchmark::State& state) {
    Loop loop;
    const std::string body = bagOf(500);
    Router::GetInstance().OnMsg(messageID::SbagList, [](const std::string& bytes) {
        benchmark::DoNotOptimize(parseMessage<msg::sBagList>(bytes));
    }, nullptr);
    for (auto _ : state) Router::GetInstance().RecvMsg(SocketType::TCP, 3002, body);
    dropInstances();
}
BENCHMARK(DispatchABag);

/// The longest frame of the network while 10,000 messages wait.
void LongestStep(benchmark::State& state) {
    Loop loop;
    Flood flood;
    int heard = 0;
    Router::GetInstance().CreateSocket(SocketType::TCP, {0, "127.0.0.1", std::to_string(flood.address().port())});
    Router::GetInstance().OnMsg(messageID::SbagUpdate, [&](const std::string&) { ++heard; }, nullptr);
    while (heard == 0) NetManager::GetInstance().update();
    std::this_thread::sleep_for(std::chrono::milliseconds(200));  // until the queue is full
    std::chrono::nanoseconds longest{};
    for (auto _ : state) {
        const auto before = std::chrono::steady_clock::now();
        NetManager::GetInstance().update();
        longest = std::max<std::chrono::nanoseconds>(longest, std::chrono::steady_clock::now() - before);
    }
    state.counters["longest_us"] = static_cast<double>(longest.count()) / 1000;
    Router::GetInstance().CloseSocket();
    dropInstances();
}
BENCHMARK(LongestStep)->Iterations(10'000);
}  // namespace
