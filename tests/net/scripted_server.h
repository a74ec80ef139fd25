#pragma once
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <stdexcept>
#include <string>

#include "net/packet.h"

/// A server for one connection at a time that does exactly what a test tells it. Every wait ends after a minute,
/// which is long enough for the busiest machine.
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
    bool hasPendingConnection(int milliseconds = Longest) const { return waitFor(mListener, milliseconds); }
    void accept() {
        if (!hasPendingConnection()) throw std::runtime_error("nobody connects");
        disconnect();
        mLine = ::accept(mListener, nullptr, nullptr);
    }
    void disconnect() {
        if (mLine >= 0) ::close(mLine);
        mLine = -1;
    }
    /// Closes as a machine does that was switched off and on again.
    void reset() {
        const linger atOnce{1, 0};
        ::setsockopt(mLine, SOL_SOCKET, SO_LINGER, &atOnce, sizeof atOnce);
        disconnect();
    }
    void send(const std::string& bytes) const { ::send(mLine, bytes.data(), bytes.size(), MSG_NOSIGNAL); }
    bool hasData(int milliseconds) const { return waitFor(mLine, milliseconds); }
    /// So many bytes, or fewer when the line ends.
    std::string read(size_t count) const {
        std::string bytes(count, '\0');
        size_t got = 0;
        while (got < count && waitFor(mLine, Longest)) {
            const ssize_t more = ::recv(mLine, bytes.data() + got, count - got, 0);
            if (more <= 0) break;
            got += static_cast<size_t>(more);
        }
        bytes.resize(got);
        return bytes;
    }

    uint16_t port = 0;

   private:
    static constexpr int Longest = 60'000;
    static bool waitFor(int socket, int milliseconds) {
        pollfd what{socket, POLLIN, 0};
        return ::poll(&what, 1, milliseconds) > 0;
    }
    int mListener = -1, mLine = -1;
};
