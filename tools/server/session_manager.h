#pragma once
#include <chrono>
#include <map>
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
    /// Returns false once the client has closed the connection, although requests that it sent before may still be unread.
    virtual bool isOpen() = 0;
};

/// Holds all accounts and their sessions, and passes each request to its handler. Independent of sockets. Not thread-safe:
/// GameServer calls it on its own thread.
class SessionManager {
   public:
    SessionManager(const std::string& tables, const std::string& accounts, bool testCommands);

    void receive(ClientConnection& client, messageID id, std::string_view body);
    void onDisconnected(ClientConnection& client);  ///< may be called several times for one connection
    /// Updates the accounts of connected players and deletes those whose deletion is due. Call it once a second.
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
    struct SentReply {
        std::string request, reply;
    };
    struct Session {
        std::string file;  ///< name of the account's file, without its folder and extension
        Account account;
        Account pushedState;                 ///< the account as its client knows it
        ClientConnection* client = nullptr;  ///< null while the player is offline
        Clock::time_point pushesBegin;       ///< after a sign-in, see `followSignIn`
        Clock::time_point repetitionsEnd;    ///< until then, the client may repeat requests from before a reconnect
        std::map<messageID, SentReply> sentReplies;  ///< the last reply to each of the RepeatableRequests
        bool isSubscribedToPrizes = false;
    };

    void handleRequest(ClientConnection& client, messageID id, std::string_view body);
    void signIn(ClientConnection& client, std::string_view body);
    std::string runHandler(Session& session, AccountContext& context, messageID id, std::string_view body);
    static void followSignIn(Session& session, messageID request);
    Session& openSession(const std::string& code);
    Session* findSession(const ClientConnection& client);
    AccountContext updateAccount(Session& session);  ///< brings the account up to date
    void pushChanges(Session& session);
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
};

}  // namespace server
