#include "server/world.h"

#include <algorithm>
#include <chrono>
#include <random>

#include "platform/log.h"
#include "server/changes.h"
#include "server/features.h"

namespace server {

template <class Message>
static void send(Peer& peer, messageID id, const Message& message) {
    peer.send(id, message.SerializeAsString());
}

World::World(const std::string& tables, const std::string& accounts, bool testCommands)
    : mTables(tables), mFiles(accounts), mTestCommands(testCommands) {
    mRandom.seed(std::random_device()());
    for (const Feature* feature : features())
        if (feature->rules) feature->rules(mRules);
    for (auto& [name, account] : mFiles.load()) {
        mLastId = std::max(mLastId, account.id());
        mPlayers[name] = Player{.file = name, .account = account, .told = account, .saved = bytesOf(account)};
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
    const std::string where = "server: request " + std::to_string(static_cast<int>(id));
    guarded(where, [&] { answer(peer, id, body); });
}

void World::answer(Peer& peer, messageID id, std::string_view body) {
    if (id == messageID::Clogin) return signIn(peer, body);
    if (id == messageID::Cheart) {
        msg::sHeart beat;
        beat.set_time(now());
        return send(peer, messageID::Sheart, beat);
    }
    Player* player = playerAt(peer);
    const Rules::Rule* rule = mRules.find(id);
    if (!player) throw InvalidOperation("it came before the sign-in");
    if (!rule) throw InvalidOperation("there is none with this number");
    Turn turn = begin(*player);
    const std::string reply = (*rule)(turn, body);
    peer.send(static_cast<messageID>(static_cast<int>(id) + 1), reply);
    if (id == messageID::Cplayer) player->ready = true;
    finish(*player);
    tellPrizes();
}

void World::signIn(Peer& peer, std::string_view body) {
    constexpr size_t MaxCode = 256;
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
        end(player, 1);
    }
    player.peer = &peer;
    player.ready = player.watching = false;

    player.account.set_language(request.language());
    Turn turn = begin(player);
    Account& account = turn.account;
    if (player.told.id() == 0) player.told = account;  // his first time: the lists will tell him everything
    const bool firstToday = account.daysignin() / Day != turn.now / Day;
    if (firstToday) {
        account.set_daysignin(turn.now);
        did(turn, Goal::SignIn);
    }
    reply.set_playerid(account.id());
    reply.set_time(turn.now);
    reply.set_regeditstate(account.registered());
    reply.set_playtime(playTime(account, turn.now));
    reply.set_isnew(!account.player().nickname().empty());
    reply.set_istoday(firstToday);
    send(peer, messageID::Slogin, reply);
    if (account.deleteat() != 0) {
        account.set_deleteat(0);
        send(peer, messageID::SdeleteCancel, msg::sDeleteCancel());
    }
    finish(player);
}

void World::lost(Peer& peer) {
    if (Player* player = playerAt(peer)) player->peer = nullptr;
}

void World::step() {
    for (auto at = mPlayers.begin(); at != mPlayers.end();) {
        Player& player = at->second;
        if (player.peer) {
            begin(player);
            finish(player);
        }
        const int64_t end = player.account.deleteat();
        if (!player.peer && end != 0 && end <= now()) {
            mFiles.remove(at->first);
            at = mPlayers.erase(at);
        } else {
            ++at;
        }
    }
}

void World::end(Player& player, int32_t reason) {
    if (!player.peer) return;
    msg::sLogout logout;
    logout.set_reason(reason);
    send(*player.peer, messageID::Slogout, logout);
    player.peer->close();  // which calls `lost`
}

void World::kick(const std::string& code, int32_t reason) { end(playerOf(code), reason); }

void World::visit(const std::string& code, const std::function<void(Account&)>& act) {
    Player& player = playerOf(code);
    begin(player);
    act(player.account);
    finish(player);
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
    if (player.file.empty()) {
        player.file = file;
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

Turn World::begin(Player& player) {
    const int64_t today = now() / Day;
    Turn turn{player.account, mTables, mRandom, now(), player.account.day() != today, *this};
    player.account.set_day(today);
    settle(turn);
    return turn;
}

void World::settle(Turn& turn) const {
    for (const Feature* feature : features())
        if (feature->settle) feature->settle(turn);
}

void World::finish(Player& player) {
    Turn turn{player.account, mTables, mRandom, now(), false, *this};
    settle(turn);  // what follows from the change belongs to the same pushes
    if (player.peer && player.ready) {
        tellChanges(player.told, player.account,
                    [&](messageID id, const auto& message) { send(*player.peer, id, message); });
        player.told = player.account;
    }
    std::string bytes = bytesOf(player.account);
    if (bytes == player.saved) return;
    mFiles.save(player.file, player.account);
    player.saved = std::move(bytes);
}

}  // namespace server
