#pragma once
#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace server {
class Account;
}

/// A game server for one machine: it speaks the real protocol on a loopback port, from a thread of its own, and keeps
/// its players in a folder. The functions may be called from any thread and take effect before they return.
class GameServer {
   public:
    struct Options {
        uint16_t port = 0;          ///< 0 takes a free one
        bool testCommands = false;  ///< players may give themselves items by the test request
        std::chrono::milliseconds idleTimeout = std::chrono::minutes(1);  ///< a line without a sign of life ends
        double requestBurst = 500;  ///< requests that a client may send at once; more are a flood
    };
    /// `tables` holds the game's tables as plain text, `accounts` the players' files.
    GameServer(const std::string& tables, const std::string& accounts, const Options& options);
    GameServer(const std::string& tables, const std::string& accounts) : GameServer(tables, accounts, Options()) {}
    ~GameServer();

    uint16_t port() const;
    int64_t time() const;  ///< seconds since 1970
    void advanceClock(int64_t seconds);
    /// Answers all that has come by now.
    void processPending();
    /// Breaks every line, as a lost network does.
    void closeConnections();
    /// Ends the session of the player with this login code, if he is here.
    void kick(const std::string& code, int32_t reason = 1);
    /// Reads or changes the account with this login code, which is made if there is none. What changed goes to the
    /// player like any other push.
    void editAccount(const std::string& code, const std::function<void(server::Account&)>& act);

   private:
    struct Impl;
    std::unique_ptr<Impl> mHost;
};
