#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "net/packet.h"

namespace Tcp {

/// The state of a connection. `DISCONNECTED`, `TIMEOUT` and `ERROR` exist for scripts only.
enum class TcpState : int32_t { CLOSED, CONNECTING, DISCONNECTED, TIMEOUT, ERROR, CONNECTED };

/// The address of a server. `parse` reads a URL like tcp://host:port and throws a FormatError if a part is missing.
struct Endpoint {
    std::string host, port;
    static Endpoint parse(const std::string& url);
};

/// Removes the brackets of an IPv6 address: "[::1]" becomes "::1". Returns other hosts unchanged.
std::string stripBrackets(const std::string& host);

/// A single TCP connection, from the attempt to connect to its end. Each reconnection uses a new object, so that events
/// of the old connection cannot affect the new one. Callbacks run on the network thread; the functions are thread-safe.
class TcpClient {
   public:
    struct Callbacks {
        std::function<void()> OnOpen;
        std::function<void()> OnClosed;  ///< called exactly once, as the last callback, also if connecting failed
        std::function<void(PacketBlock messages)> OnBinary;
        std::function<bool()> CanReceive = [] { return true; };  ///< reading pauses while this returns false
    };
    /// Starts to connect and returns at once.
    static std::shared_ptr<TcpClient> Connect(const Endpoint& server, Callbacks callbacks);

    virtual ~TcpClient() = default;
    virtual void SendMsg(uint16_t id, std::string_view body) = 0;
    virtual void Close() = 0;
};

/// Blocks until the network thread has no work and no attempt to connect is in progress. For tests in which game time
/// runs faster than real time.
void waitUntilNetworkIdle();

}  // namespace Tcp
