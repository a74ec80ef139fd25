// The line to the game server on loopback, each figure beside what a bare loop or the message library alone needs.
#include <benchmark/benchmark.h>

#include <asio.hpp>
#include <future>
#include <thread>

#include "net/inbox.h"
#include "net/message.pb.h"
#include "net/net_manager.h"
#include "net/router.h"
#include "net/tcp_client.h"
#include "scenes/reply_steps.h"

using asio::ip::tcp;

namespace {
constexpr size_t MessageCount = 1'000'000, BodySize = 100;

/// Sends so many messages to each caller, as fast as they are taken.
class Flood {
   public:
    explicit Flood(size_t count = MessageCount) : mCount(count), mThread([this] { run(); }) {}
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

/// Other programs disturb what needs two threads: the row called "best" is the one to compare.
void atBest(benchmark::internal::Benchmark* bench) {
    bench->UseRealTime()->Unit(benchmark::kMillisecond)->MinTime(0.3)->Repetitions(12)->DisplayAggregatesOnly();
    bench->ComputeStatistics("best", [](const std::vector<double>& times) { return std::ranges::min(times); });
}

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
}
BENCHMARK(BareLoop)->Apply(atBest);

/// The same bytes as messages in the queue from which the game takes them. Nobody does here, so it is emptied at times,
/// before there is so much that freed memory goes back to the system and has to be fetched anew.
void MessagesIntoTheQueue(benchmark::State& state) {
    Flood flood;
    for (auto _ : state) {
        std::optional<Inbox> inbox;
        size_t left = MessageCount * (BodySize + 6), blocks = 0;
        const auto done = std::make_shared<std::promise<void>>();  // the network may still be in it when this goes on
        const auto take = [&inbox, &left, &blocks, done](Frames messages) {
            left -= messages.all.size();
            if (blocks++ % 10 == 0) inbox.emplace();
            inbox->add(std::move(messages));
            if (left == 0) done->set_value();
        };
        const auto client = Tcp::TcpClient::Connect({"127.0.0.1", std::to_string(flood.address().port())},
                                                    {.OnOpen = [] {}, .OnClosed = [] {}, .OnBinary = take});
        done->get_future().wait();
        client->Close();
    }
}
BENCHMARK(MessagesIntoTheQueue)->Apply(atBest);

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

/// The same as it comes from the network, up to where a handler of the reply tables begins.
void DispatchABag(benchmark::State& state) {
    Loop loop;
    const std::string body = bagOf(500);
    const Reply reply = on(messageID::SbagList, {[](const MessagePtr& bag) { benchmark::DoNotOptimize(bag.get()); }});
    Router::GetInstance().OnMsg(reply.id, reply.handler, nullptr);
    for (auto _ : state) Router::GetInstance().RecvMsg(SocketType::TCP, 3002, std::string(body));
    dropInstances();
}
BENCHMARK(DispatchABag);

/// What this thread has worked: other programs do not count.
std::chrono::nanoseconds ownTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
}

/// The longest frame of the network while 10,000 messages wait.
void LongestStep(benchmark::State& state) {
    Loop loop;
    Flood flood(20'000);
    int heard = 0;
    Router::GetInstance().CreateSocket(SocketType::TCP, {0, "127.0.0.1", std::to_string(flood.address().port())});
    Router::GetInstance().OnMsg(messageID::SbagUpdate, [&](const std::string&) { ++heard; }, nullptr);
    while (heard == 0) {  // no faster than a game: a session measures the server's silence in frames
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        NetManager::GetInstance().update();
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(200));  // until the queue is full
    std::chrono::nanoseconds longest{};
    for (auto _ : state) {
        const auto before = ownTime();
        NetManager::GetInstance().update();
        longest = std::max(longest, ownTime() - before);
    }
    state.counters["longest_us"] = static_cast<double>(longest.count()) / 1000;
    Router::GetInstance().CloseSocket();
    dropInstances();
}
BENCHMARK(LongestStep)->Iterations(10'000);
}  // namespace
