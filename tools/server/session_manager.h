#pragma once
#include <chrono>
#include <map>
#include <optional>
#include <string>

#include "server/accounts.h"
#include "server/items.h"
#include "server/request_handlers.h"

namespace server {

/// The connection to a client. GameServer implements it with a socket, tests without one.
class ClientConnection {
   public:
    virtual ~ClientConnection() = default;
    virtual void send(messageID id, std::string_view body) = 0;
    virtual void close() = 0;  ///< closes the connection after everything sent has been written
};

/// Holds all accounts and their sessions, and passes each request to its handler. Independent of sockets. Not thread-safe:
/// GameServer calls it on its own thread.
class SessionManager {
   public:
    SessionManager(const std::string& tables, const std::string& accounts, bool testCommands);

    void receive(ClientConnection& client, messageID id, std::string_view body);
    void onDisconnected(ClientConnection& client);  ///< may be called several times for one connection
    /// Updates the accounts of connected players and deletes those whose deletion is due. Call it ten times a second.
    void update();

    int64_t now() const;  ///< server time, seconds since 1970
    void advanceClock(int64_t seconds);
    /// Ends the session of the account with this login code, if it has one.
    void kick(const std::string& code, int32_t reason);
    /// Changes the account with this login code, which is created if there is none, and pushes the changes to its client.
    void editAccount(const std::string& code, const std::function<void(Account&)>& change);

    bool testCommands() const { return mTestCommands; }
    bool isNameTaken(const std::string& nickName) const;
    void forEach(const std::function<void(const Account&)>& visit) const;

    /// The latest valuable prizes that players won, newest first. Subscribed clients get new ones as pushes.
    const Records<msg::pRaffleShow>& prizes() const { return mPrizes; }
    void addPrizes(const AccountContext& context, const Items& items);
    void setPrizeSubscription(const Account& account, bool isSubscribed);

   private:
    using Clock = std::chrono::steady_clock;
    /// Progress of the sign-in. Pushes begin at `Synced`, when it is known whether the client has just started, and requests
    /// all lists itself, or has reconnected, and needs the changes that it missed.
    enum class Stage { SignedIn, HasProfile, Synced };
    struct Session {
        std::string file;     ///< name of the account's file, without its folder and extension
        Account account;
        Account pushedState;  ///< the account as its client knows it
        /// Snapshots of pushedState, taken every ten seconds. The last pushes before a disconnect may be lost, so after a
        /// reconnect the older snapshot counts as what the client knows.
        Account lastSnapshot, olderSnapshot;
        Clock::time_point snapshotTime;
        ClientConnection* client = nullptr;  ///< null while the player is offline
        Stage stage = Stage::SignedIn;
        Clock::time_point profileSent;
        bool isNewClient = false;       ///< true: the client has just started; false: it has reconnected
        /// True until the first push after a reconnect: the client may then know more than pushedState.
        bool clientMayBeAhead = false;
        bool isSubscribedToPrizes = false;
        bool awaitsStorage = false;  ///< a request got no reply because the account could not be saved
        std::string savedBytes;  ///< the account as it is in its file, serialised
    };

    void handleRequest(ClientConnection& client, messageID id, std::string_view body);
    void signIn(ClientConnection& client, std::string_view body);
    std::optional<std::string> runHandler(Session& session, AccountContext& context, messageID id, std::string_view body);
    void updateStage(Session& session, messageID request);
    static bool hasJustReconnected(const Session& session);
    void rememberReply(Session& session, messageID id, std::string_view body, const std::string& reply);
    static std::optional<std::string> takeLostReply(Session& session, messageID id, std::string_view body);
    Session& openSession(const std::string& code);
    Session* findSession(const ClientConnection& client);
    AccountContext updateAccount(Session& session);  ///< brings the account up to date
    void saveIfChanged(Session& session);
    void pushChanges(Session& session);
    void rotateSnapshots(Session& session);
    bool reloadIfChanged(Session& session);
    void pushPrizes();
    void endSession(Session& session, int32_t reason);

    const Tables mTables;
    AccountFiles mFiles;
    const bool mTestCommands;
    RequestHandlers mHandlers;
    Random mRandom;
    std::map<std::string, Session> mSessions;  ///< by file name, also of players who are offline
    Records<msg::pRaffleShow> mPrizes;
    msg::sRaffleShowUpdate mNewPrizes;  ///< prizes that were not pushed yet
    int64_t mLastId = 0;      ///< highest account id
    int64_t mClockAhead = 0;  ///< seconds by which tests advanced the clock
    int64_t mLastUpdate = 0;  ///< server time of the last update
};

}  // namespace server
