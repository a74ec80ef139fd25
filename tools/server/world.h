#pragma once
#include <chrono>
#include <map>
#include <string>

#include "server/accounts.h"
#include "server/items.h"
#include "server/rules.h"

namespace server {

/// The other end of a player's line.
class Peer {
   public:
    virtual ~Peer() = default;
    virtual void send(messageID id, std::string_view body) = 0;
    virtual void close() = 0;  ///< once everything sent has left
};

/// Everybody's accounts, who of them is here, and the way of each request to its rule. Knows no sockets; one thread.
class World {
   public:
    World(const std::string& tables, const std::string& accounts, bool testCommands);

    void receive(Peer& peer, messageID id, std::string_view body);
    void lost(Peer& peer);  ///< the line is gone; calling it again does nothing
    void step();            ///< time has passed; ten times a second

    int64_t now() const;
    void moveClock(int64_t seconds);
    void kick(const std::string& code, int32_t reason);
    void visit(const std::string& code, const std::function<void(Account&)>& act);

    bool testCommands() const { return mTestCommands; }
    bool nameTaken(const std::string& nickName) const;
    void forEach(const std::function<void(const Account&)>& visit) const;

    /// The latest good prizes of all players, the newest first, and who is told of new ones.
    const Records<msg::pRaffleShow>& prizes() const { return mPrizes; }
    void showPrizes(const Turn& turn, const Items& items);
    void watchPrizes(const Account& account, bool watching);

   private:
    using Clock = std::chrono::steady_clock;
    /// How far a player's client is. Pushes begin once it has the profile, and once it is clear whether it is a new
    /// client or one that came back: the first asks for all lists by itself, the second has missed what changed
    /// meanwhile.
    enum class Stage { SignedIn, HasProfile, Informed };
    struct Player {
        std::string file;
        Account account;
        Account told;  ///< what his client was told of it
        /// What was told at the last two marks, which are ten seconds apart. The last things before a line breaks may
        /// not have arrived, but a client whose line is dead for so long has closed it.
        Account toldAtMark, toldBefore;
        Clock::time_point mark;
        Peer* peer = nullptr;
        Stage stage = Stage::SignedIn;
        Clock::time_point profileSent;
        bool isNewClient = false;
        bool mayKnowMore = false;  ///< than `told`, until he hears the first news after his return
        struct Answer {
            std::string request, reply;
            Clock::time_point given;
        };
        std::map<messageID, Answer> answers;  ///< the last ones that may be asked for again
        bool watching = false;
        std::string saved;  ///< the account as its file has it
    };

    void answer(Peer& peer, messageID id, std::string_view body);
    void signIn(Peer& peer, std::string_view body);
    std::string play(Player& player, Turn& turn, messageID id, std::string_view body);
    void advance(Player& player, messageID request);
    static bool hasJustComeBack(const Player& player);
    Player& playerOf(const std::string& code);
    Player* playerAt(const Peer& peer);
    Turn begin(Player& player);
    void keep(Player& player);
    void tell(Player& player);
    void setMark(Player& player);
    bool read(Player& player);
    void tellPrizes();
    void end(Player& player, int32_t reason);

    const Tables mTables;
    AccountFiles mFiles;
    const bool mTestCommands;
    Rules mRules;
    Random mRandom;
    std::map<std::string, Player> mPlayers;  ///< by the name of the file
    Records<msg::pRaffleShow> mPrizes;
    msg::sRaffleShowUpdate mNews;  ///< prizes that nobody was told of yet
    int64_t mLastId = 0, mClockAhead = 0, mLastStep = 0;
};

}  // namespace server
