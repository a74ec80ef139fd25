#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace server {
class Account;
}

/// A game server for development and tests. It speaks the real protocol on a loopback port and stores the accounts in a folder.
/// The server runs on its own thread; the functions can be called from any thread and take effect before they return.
class GameServer {
   public:
    struct Options {
        uint16_t port = 0;          ///< 0 uses a free port
        bool testCommands = false;  ///< allows the request TestAdd, with which players give themselves items
    };
    /// `tables` is the folder of the game's tables, `accounts` that of the account files.
    GameServer(const std::string& tables, const std::string& accounts, const Options& options);
    GameServer(const std::string& tables, const std::string& accounts) : GameServer(tables, accounts, Options()) {}
    ~GameServer();

    uint16_t port() const;
    int64_t time() const;  ///< server time, seconds since 1970
    void advanceClock(int64_t seconds);
    /// Handles all data that has arrived by now.
    void processPending();
    /// Closes all connections, as if the network had failed.
    void closeConnections();
    /// Ends the session of the account with this login code, if it has one. Reason 2 means a sign-in on another device.
    void kick(const std::string& code, int32_t reason);
    /// Reads or changes the account with this login code, which is created if there is none. Its client receives the changes.
    void editAccount(const std::string& code, const std::function<void(server::Account&)>& edit);

   private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};
