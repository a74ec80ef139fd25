#include "server/world.h"

#include <algorithm>
#include <random>
#include <utility>

#include "platform/log.h"
#include "platform/message.h"
#include "server/changes.h"
#include "server/features.h"
#include "server/unknown.h"

namespace server {

/// What clients ask again when their line broke before the answer came. Nobody pays or gets twice for that.
constexpr messageID Repeated[] = {messageID::CcreateName,     messageID::CdungeonEnd, messageID::CdungeonRebirth,
                                  messageID::CdungeonRefresh, messageID::CpowerBuy,   messageID::CsignReGet};

template <class Message>
static void send(Peer& peer, messageID id, const Message& message) {
    peer.send(id, message.SerializeAsString());
}

static void settle(Turn& turn) {
    for (const Feature* feature : features())
        if (feature->settle) feature->settle(turn);
}

World::World(const std::string& tables, const std::string& accounts, bool testCommands)
    : mTables(tables), mFiles(accounts), mTestCommands(testCommands) {
    mRandom.seed(std::random_device()());
    for (const Feature* feature : features())
        if (feature->rules) feature->rules(mRules);
    for (const std::string& name : mFiles.names()) {
        mPlayers[name].file = name;
        if (!read(mPlayers[name])) mPlayers.erase(name);
    }
}

int64_t World::now() const {
    const auto since = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::seconds>(since).count() + mClockAhead;
}

void World::moveClock(int64_t seconds) {
    mClockAhead += seconds;
    step();
}

void World::receive(Peer& peer, messageID id, std::string_view body) {
    const std::string where = "server: request " + enumText(id);
    guarded(where, [&] { answer(peer, id, body); });
}

void World::answer(Peer& peer, messageID id, std::string_view body) {
    if (id == messageID::Clogin) return signIn(peer, body);
    if (id == messageID::Cheart) {
        msg::sHeart beat;
        beat.set_time(now());
        return send(peer, messageID::Sheart, beat);
    }
    const Rules::List* list = mRules.list(id);
    Player* player = playerAt(peer);
    if (!list && !mRules.rule(id)) {
        if (!player) peer.close();  // whoever this is, it is no client of the game
        throw InvalidOperation("there is no rule for it");
    }
    if (!player) throw InvalidOperation("it came before the sign-in");
    Turn turn = begin(*player);
    peer.send(static_cast<messageID>(static_cast<int>(id) + 1),
              list ? (*list)(player->account) : play(*player, turn, id, body));
    advance(*player, id);
    tell(*player);
    tellPrizes();
}

/// Gives the reply's body. A request that is refused or fails has changed nothing.
std::string World::play(Player& player, Turn& turn, messageID id, std::string_view body) {
    constexpr auto LongestBreak = std::chrono::seconds(30);
    const auto last = player.answers.find(id);
    if (last != player.answers.end() && hasJustComeBack(player) && last->second.request == body &&
        Clock::now() - last->second.given < LongestBreak)
        return player.answers.extract(last).mapped().reply;

    const Rules::Rule& rule = *mRules.rule(id);
    const Account before = player.account;
    eResult result = eResult::Fail;
    try {
        std::string reply = rule.play(turn, body);
        settle(turn);  // what follows from the change goes out with it
        keep(player);  // before anybody hears of it
        if (std::ranges::count(Repeated, id) > 0) player.answers[id] = {std::string(body), reply, Clock::now()};
        return reply;
    } catch (const Refused& refused) {
        result = refused.result;
    } catch (const std::exception& error) {
        logRepeating(std::string("server: a rule failed: ") + error.what());
    }
    player.account = before;
    return rule.refuse(result);
}

/// Only a client that starts anew asks for the guides still to do, right after the profile.
void World::advance(Player& player, messageID request) {
    if (player.stage == Stage::SignedIn && request == messageID::Cplayer) {
        player.stage = Stage::HasProfile;
        player.profileSent = Clock::now();
    } else if (player.stage == Stage::HasProfile) {
        player.isNewClient = request == messageID::CguideList;
        if (player.isNewClient) {
            player.told = player.toldAtMark = player.toldBefore = player.account;
            player.mayKnowMore = false;
        }
        player.stage = Stage::Informed;
    }
}

bool World::hasJustComeBack(const Player& player) {
    return !player.isNewClient && Clock::now() - player.profileSent < std::chrono::seconds(1);
}

void World::signIn(Peer& peer, std::string_view body) {
    constexpr size_t MaxCode = 256;
    constexpr int32_t Elsewhere = 2;  // why a session ends, as clients say it
    msg::cLogin request;
    msg::sLogin reply;
    // A client that has nothing to sign in with sends "@".
    if (!request.ParseFromArray(body.data(), static_cast<int>(body.size())) || request.code().empty() ||
        request.code() == "@" || request.code().size() > MaxCode) {
        reply.set_result(static_cast<int>(eResult::Fail));
        return send(peer, messageID::Slogin, reply);
    }
    Player& player = playerOf(request.code());
    if (player.peer != &peer) {
        lost(peer);
        end(player, Elsewhere);
    }
    player.peer = &peer;
    player.stage = Stage::SignedIn;
    player.isNewClient = false;
    player.profileSent = {};
    player.told = player.toldAtMark = player.toldBefore;
    player.mayKnowMore = true;
    player.watching = false;

    player.account.set_language(request.language());  // before a new player's first letters are written
    Turn turn = begin(player);
    Account& account = turn.account;
    const bool firstToday = account.daysignin() / Day != turn.now / Day;
    if (firstToday) {
        account.set_daysignin(turn.now);
        did(turn, Goal::SignIn);
    }
    const bool wasLeaving = account.deleteat() != 0;
    account.set_deleteat(0);
    guarded("server: a sign-in", [&] { keep(player); });
    reply.set_playerid(account.id());
    reply.set_time(turn.now);
    reply.set_regeditstate(account.registered());
    reply.set_playtime(playTime(account, turn.now));
    reply.set_isnew(!account.player().nickname().empty());
    reply.set_istoday(firstToday);
    send(peer, messageID::Slogin, reply);
    if (wasLeaving) send(peer, messageID::SdeleteCancel, msg::sDeleteCancel());
}

void World::lost(Peer& peer) {
    if (Player* player = playerAt(peer)) player->peer = nullptr;
}

void World::step() {
    constexpr auto TimeForLists = std::chrono::milliseconds(100);
    const bool newSecond = now() != std::exchange(mLastStep, now());
    for (auto& [name, player] : mPlayers) {
        const bool asksNoMore = player.stage == Stage::HasProfile && Clock::now() - player.profileSent > TimeForLists;
        if (!player.peer || !(newSecond || asksNoMore)) continue;
        guarded("server: time passes", [&] {
            if (asksNoMore) player.stage = Stage::Informed;
            begin(player);
            keep(player);
            tell(player);
            setMark(player);
        });
    }
    std::erase_if(mPlayers, [&](const auto& entry) {
        const auto& [name, player] = entry;
        const int64_t end = player.account.deleteat();
        if (player.peer || end == 0 || end > now()) return false;
        mFiles.remove(name);
        return true;
    });
}

/// The client closes the line when it reads this. If the server did, the client might see the end first, and come back.
void World::end(Player& player, int32_t reason) {
    if (!player.peer) return;
    msg::sLogout logout;
    logout.set_reason(reason);
    send(*std::exchange(player.peer, nullptr), messageID::Slogout, logout);
}

void World::kick(const std::string& code, int32_t reason) {
    const auto found = mPlayers.find(mFiles.nameFor(code));
    if (found != mPlayers.end()) end(found->second, reason);
}

void World::visit(const std::string& code, const std::function<void(Account&)>& act) {
    Player& player = playerOf(code);
    Turn turn = begin(player);
    act(player.account);
    settle(turn);
    keep(player);
    tell(player);
}

bool World::nameTaken(const std::string& nickName) const {
    return std::ranges::any_of(
        mPlayers, [&](const auto& player) { return player.second.account.player().nickname() == nickName; });
}

void World::forEach(const std::function<void(const Account&)>& visitor) const {
    for (const auto& [name, player] : mPlayers) visitor(player.account);
}

void World::watchPrizes(const Account& account, bool watching) {
    for (auto& [name, player] : mPlayers)
        if (&player.account == &account) player.watching = watching;
}

void World::showPrizes(const Turn& turn, const Items& items) {
    constexpr int32_t ShownQuality = 3;
    for (const msg::pItem& item : items) {
        if (item.quality() < ShownQuality) continue;
        msg::pRaffleShow& prize = *mNews.add_shows();
        prize.set_time(turn.now);
        prize.set_nickname(turn.account.player().nickname());
        *prize.mutable_item() = item;
    }
}

void World::tellPrizes() {
    constexpr int MostShown = 20;
    if (mNews.shows_size() == 0) return;
    for (const auto& [name, player] : mPlayers)
        if (player.peer && player.watching) send(*player.peer, messageID::SraffleShowUpdate, mNews);
    mNews.mutable_shows()->MergeFrom(mPrizes);
    mPrizes = std::move(*mNews.mutable_shows());
    if (mPrizes.size() > MostShown) mPrizes.DeleteSubrange(MostShown, mPrizes.size() - MostShown);
    mNews.Clear();
}

World::Player& World::playerOf(const std::string& code) {
    const std::string file = mFiles.nameFor(code);
    Player& player = mPlayers[file];
    if (!player.file.empty()) return player;
    player.file = file;
    if (!read(player)) {
        player.account.set_id(++mLastId);
        player.account.set_created(now());
    }
    return player;
}

World::Player* World::playerAt(const Peer& peer) {
    for (auto& [name, player] : mPlayers)
        if (player.peer == &peer) return &player;
    return nullptr;
}

/// Takes over a file that somebody else wrote; false when there is none.
bool World::read(Player& player) {
    auto account = mFiles.readChanged(player.file);
    if (!account) return false;
    player.account = *std::move(account);
    player.saved.clear();
    mLastId = std::max(mLastId, player.account.id());
    dropUnknown(player.account, mTables, "server: player " + std::to_string(player.account.id()));
    return true;
}

/// Brings the account up to the present.
Turn World::begin(Player& player) {
    read(player);
    const int64_t today = now() / Day;
    Turn turn{player.account, mTables, mRandom, now(), player.account.day() != today, *this};
    player.account.set_day(today);
    settle(turn);
    turn.newDay = false;
    return turn;
}

void World::keep(Player& player) {
    std::string bytes = bytesOf(player.account);
    if (bytes == player.saved && mFiles.has(player.file)) return;
    mFiles.save(player.file, player.account);
    player.saved = std::move(bytes);
}

void World::tell(Player& player) {
    if (!player.peer || player.stage != Stage::Informed) return;
    tellChanges(player.told, player.account, std::exchange(player.mayKnowMore, false),
                [&](messageID id, const auto& message) { send(*player.peer, id, message); });
    player.told = player.account;
}

void World::setMark(Player& player) {
    if (Clock::now() - player.mark < std::chrono::seconds(10)) return;
    player.mark = Clock::now();
    player.toldBefore = std::exchange(player.toldAtMark, player.told);
}

}  // namespace server
