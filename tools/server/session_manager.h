#pragma once
#include <chrono>
#include <map>
#include <string>

#include "server/accounts.h"
#include "server/items.h"
#include "server/request_handlers.h"

namespace server {

/// The other end of a player's line.
class ClientConnection {
   public:
    virtual ~ClientConnection() = default;
    virtual void send(messageID id, std::string_view body) = 0;
    virtual void close() = 0;  ///< once everything sent has left
};

/// Everybody's accounts, who of them is here, and the way of each request to its rule. Knows no sockets; one thread.
class SessionManager {
   public:
    SessionManager(const std::string& tables, const std::string& accounts, bool testCommands);

    void receive(ClientConnection& peer, messageID id, std::string_view body);
    void onDisconnected(ClientConnection& peer);  ///< the line is gone; calling it again does nothing
    void update();            ///< time has passed; ten times a second

    int64_t now() const;
    void advanceClock(int64_t seconds);
    void kick(const std::string& code, int32_t reason);
    void editAccount(const std::string& code, const std::function<void(Account&)>& act);

    bool testCommands() const { return mTestCommands; }
    bool nameTaken(const std::string& nickName) const;
    void forEach(const std::function<void(const Account&)>& editAccount) const;

    /// The latest good prizes of all players, the newest first, and who is told of new ones.
    const Records<msg::pRaffleShow>& prizes() const { return mPrizes; }
    void addPrizes(const AccountContext& turn, const Items& items);
    void setPrizeSubscription(const Account& account, bool isSubscribedToPrizes);

   private:
    using Clock = std::chrono::steady_clock;
    /// How far a player's client is. Pushes begin once it has the profile, and once it is clear whether it is a new
    /// client or one that came back: the first asks for all lists by itself, the second has missed what changed
    /// meanwhile.
    enum class Stage { SignedIn, HasProfile, Synced };
    struct Session {
        std::string file;
        Account account;
        Account pushedState;  ///< what his client was told of it
        /// What was told at the last two marks, which are ten seconds apart. The last things before a line breaks may
        /// not have arrived, but a client whose line is dead for so long has closed it.
        Account lastSnapshot, olderSnapshot;
        Clock::time_point snapshotTime;
        ClientConnection* peer = nullptr;
        Stage stage = Stage::SignedIn;
        Clock::time_point profileSent;
        bool isNewClient = false;
        bool clientMayBeAhead = false;  ///< than `told`, until he hears the first news after his return
        struct Answer {
            std::string request, reply;
            Clock::time_point given;
        };
        std::map<messageID, Answer> answers;  ///< the last ones that may be asked for again
        bool isSubscribedToPrizes = false;
        std::string savedBytes;  ///< the account as its file has it
    };

    void handleRequest(ClientConnection& peer, messageID id, std::string_view body);
    void signIn(ClientConnection& peer, std::string_view body);
    std::string runHandler(Session& player, AccountContext& turn, messageID id, std::string_view body);
    void updateStage(Session& player, messageID request);
    static bool hasJustReconnected(const Session& player);
    Session& openSession(const std::string& code);
    Session* findSession(const ClientConnection& peer);
    AccountContext updateAccount(Session& player);
    void saveIfChanged(Session& player);
    void pushChanges(Session& player);
    void rotateSnapshots(Session& player);
    bool reloadIfChanged(Session& player);
    void pushPrizes();
    void endSession(Session& player, int32_t reason);

    const Tables mTables;
    AccountFiles mFiles;
    const bool mTestCommands;
    RequestHandlers mRules;
    Random mRandom;
    std::map<std::string, Session> mPlayers;  ///< by the name of the file
    Records<msg::pRaffleShow> mPrizes;
    msg::sRaffleShowUpdate mNewPrizes;  ///< prizes that nobody was told of yet
    int64_t mLastId = 0, mClockAhead = 0, mLastStep = 0;
};

}  // namespace server
