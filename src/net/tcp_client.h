#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "net/packet.h"

namespace Tcp {

enum class TcpState : int32_t { CLOSED, CONNECTING, DISCONNECTED, TIMEOUT, ERROR, CONNECTED };

/// Where a server listens. `parse` takes it from an address like tcp://host:port, and throws a FormatError without a
/// host or a port.
struct Endpoint {
    std::string host, port;
    static Endpoint parse(const std::string& url);
};

/// The address in "[::1]", as it stands before a port.
std::string stripBrackets(const std::string& host);

/// One attempt to reach a server and the connection that comes of it. A reconnection is another object, so that a dying
/// connection never touches its successor. The callbacks run on the network's own thread.
class TcpClient {
   public:
    struct Callbacks {
        std::function<void()> OnOpen;
        std::function<void()> OnClosed;  ///< once and last, whoever ended it and however far it came
        std::function<void(PacketBlock messages)> OnBinary;
        std::function<bool()> CanReceive = [] { return true; };  ///< while it says no nothing more is read
    };
    static std::shared_ptr<TcpClient> Connect(const Endpoint& server, Callbacks callbacks);

    virtual ~TcpClient() = default;
    virtual void SendMsg(uint16_t id, std::string_view body) = 0;
    virtual void Close() = 0;
};

/// Waits until the network's thread has nothing left to do and no attempt to connect is under way, for tests that let time
/// run faster than it works.
void waitUntilNetworkIdle();

}  // namespace Tcp
