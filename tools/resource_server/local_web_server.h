#pragma once
#include <httplib.h>

#include <string>
#include <thread>

#include "platform/error.h"

/// An HTTP server on a loopback port, with a thread of its own until it is destroyed. Add the handlers before `start`.
class LocalWebServer : public httplib::Server {
   public:
    LocalWebServer() { set_keep_alive_max_count(1); }  // an idle connection would delay the end of the server
    ~LocalWebServer() override {
        if (!mThread.joinable()) return;
        while (!is_running()) std::this_thread::yield();  // stop() has no effect before
        stop();
        mThread.join();
    }
    /// Returns the port. Port 0 uses a free one. Throws an IoError if the port is in use.
    int start(int port = 0) {
        const int bound = port ? (bind_to_port("127.0.0.1", port) ? port : -1) : bind_to_any_port("127.0.0.1");
        if (bound <= 0) throw IoError("port " + std::to_string(port) + " is in use");
        mThread = std::thread([this] { listen_after_bind(); });
        return bound;
    }

   private:
    std::thread mThread;
};
