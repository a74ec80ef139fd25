#pragma once
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>
#include <string>

#include "net/packet.h"

/// A server for one connection at a time that does exactly what a test tells it to. Every wait has a timeout of a
/// minute, which is enough on a busy machine.
class ScriptedServer {
   public:
    ScriptedServer() {
        mListener = ::socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (::bind(mListener, reinterpret_cast<sockaddr*>(&address), size) != 0 || ::listen(mListener, 64) != 0)
            throw std::runtime_error("no free port");
        ::getsockname(mListener, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
    }
    ~ScriptedServer() {
        disconnect();
        ::close(mListener);
    }
    ScriptedServer(const ScriptedServer&) = delete;
    ScriptedServer& operator=(const ScriptedServer&) = delete;

    std::string url() const { return "tcp://127.0.0.1:" + std::to_string(port); }
    bool hasPendingConnection(int milliseconds = Timeout) const { return waitFor(mListener, milliseconds); }
    void accept() {
        if (!hasPendingConnection()) throw std::runtime_error("no client connects");
        disconnect();
        mConnection = ::accept(mListener, nullptr, nullptr);
    }
    void disconnect() {
        if (mConnection >= 0) ::close(mConnection);
        mConnection = -1;
    }
    /// Closes the connection with a TCP reset, as after a restart of the server's machine.
    void reset() {
        const linger noDelay{1, 0};
        ::setsockopt(mConnection, SOL_SOCKET, SO_LINGER, &noDelay, sizeof noDelay);
        disconnect();
    }
    void send(const std::string& bytes) const { ::send(mConnection, bytes.data(), bytes.size(), MSG_NOSIGNAL); }
    bool hasData(int milliseconds) const { return waitFor(mConnection, milliseconds); }
    /// Returns `count` bytes, or fewer if the connection ends first.
    std::string read(size_t count) const {
        std::string bytes(count, '\0');
        size_t size = 0;
        while (size < count && waitFor(mConnection, Timeout)) {
            const ssize_t received = ::recv(mConnection, bytes.data() + size, count - size, 0);
            if (received <= 0) break;
            size += static_cast<size_t>(received);
        }
        bytes.resize(size);
        return bytes;
    }

    uint16_t port = 0;

   private:
    static constexpr int Timeout = 60'000;
    static bool waitFor(int socket, int milliseconds) {
        pollfd request{socket, POLLIN, 0};
        return ::poll(&request, 1, milliseconds) > 0;
    }
    int mListener = -1, mConnection = -1;
};
