#include "server/session_manager.h"

#include <algorithm>
#include <random>
#include <utility>

#include "platform/log.h"
#include "platform/message.h"
#include "server/account_diff.h"
#include "server/features.h"
#include "server/unknown_ids.h"

namespace server {

/// What clients ask again when their line broke before the answer came. Nobody pays or gets twice for that.
constexpr messageID RepeatableRequests[] = {messageID::CcreateName,     messageID::CdungeonEnd, messageID::CdungeonRebirth,
                                  messageID::CdungeonRefresh, messageID::CpowerBuy,   messageID::CsignReGet};

template <class Message>
static void send(ClientConnection& peer, messageID id, const Message& message) {
    peer.send(id, message.SerializeAsString());
}

static void settle(AccountContext& turn) {
    for (const Feature* feature : features())
        if (feature->update) feature->update(turn);
}

SessionManager::SessionManager(const std::string& tables, const std::string& accounts, bool testCommands)
    : mTables(tables), mFiles(accounts), mTestCommands(testCommands) {
    mRandom.seed(std::random_device()());
    for (const Feature* feature : features())
        if (feature->addHandlers) feature->addHandlers(mRules);
    for (const std::string& name : mFiles.names()) {
        mPlayers[name].file = name;
        if (!reloadIfChanged(mPlayers[name])) mPlayers.erase(name);
    }
}

int64_t SessionManager::now() const {
    const auto since = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::seconds>(since).count() + mClockAhead;
}

void SessionManager::advanceClock(int64_t seconds) {
    mClockAhead += seconds;
    update();
}

void SessionManager::receive(ClientConnection& peer, messageID id, std::string_view body) {
    const std::string where = "server: request " + enumText(id);
    tryRun(where, [&] { handleRequest(peer, id, body); });
}

void SessionManager::handleRequest(ClientConnection& peer, messageID id, std::string_view body) {
    if (id == messageID::Clogin) return signIn(peer, body);
    if (id == messageID::Cheart) {
        msg::sHeart beat;
        beat.set_time(now());
        return send(peer, messageID::Sheart, beat);
    }
    const RequestHandlers::List* list = mRules.list(id);
    Session* player = findSession(peer);
    if (!list && !mRules.rule(id)) {
        if (!player) peer.close();  // whoever this is, it is no client of the game
        throw InvalidOperation("there is no rule for it");
    }
    if (!player) throw InvalidOperation("it came before the sign-in");
    AccountContext turn = updateAccount(*player);
    peer.send(static_cast<messageID>(static_cast<int>(id) + 1),
              list ? (*list)(player->account) : runHandler(*player, turn, id, body));
    updateStage(*player, id);
    pushChanges(*player);
    pushPrizes();
}

/// Gives the reply's body. A request that is refused or fails has changed nothing.
std::string SessionManager::runHandler(Session& player, AccountContext& turn, messageID id, std::string_view body) {
    constexpr auto LongestBreak = std::chrono::seconds(30);
    const auto last = player.answers.find(id);
    if (last != player.answers.end() && hasJustReconnected(player) && last->second.request == body &&
        Clock::now() - last->second.given < LongestBreak)
        return player.answers.extract(last).mapped().reply;

    const RequestHandlers::Handler& rule = *mRules.rule(id);
    const Account before = player.account;
    eResult result = eResult::Fail;
    try {
        std::string reply = rule.run(turn, body);
        settle(turn);  // what follows from the change goes out with it
        saveIfChanged(player);  // before anybody hears of it
        if (std::ranges::count(RepeatableRequests, id) > 0) player.answers[id] = {std::string(body), reply, Clock::now()};
        return reply;
    } catch (const Refused& refused) {
        result = refused.result;
    } catch (const std::exception& error) {
        logErrorThrottled(std::string("server: a rule failed: ") + error.what());
    }
    player.account = before;
    return rule.refusal(result);
}

/// Only a client that starts anew asks for the guides still to do, right after the profile.
void SessionManager::updateStage(Session& player, messageID request) {
    if (player.stage == Stage::SignedIn && request == messageID::Cplayer) {
        player.stage = Stage::HasProfile;
        player.profileSent = Clock::now();
    } else if (player.stage == Stage::HasProfile) {
        player.isNewClient = request == messageID::CguideList;
        if (player.isNewClient) {
            player.pushedState = player.lastSnapshot = player.olderSnapshot = player.account;
            player.clientMayBeAhead = false;
        }
        player.stage = Stage::Synced;
    }
}

bool SessionManager::hasJustReconnected(const Session& player) {
    return !player.isNewClient && Clock::now() - player.profileSent < std::chrono::seconds(1);
}

void SessionManager::signIn(ClientConnection& peer, std::string_view body) {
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
    Session& player = openSession(request.code());
    if (player.peer != &peer) {
        onDisconnected(peer);
        endSession(player, Elsewhere);
    }
    player.peer = &peer;
    player.stage = Stage::SignedIn;
    player.isNewClient = false;
    player.profileSent = {};
    player.pushedState = player.lastSnapshot = player.olderSnapshot;
    player.clientMayBeAhead = true;
    player.isSubscribedToPrizes = false;

    player.account.set_language(request.language());  // before a new player's first letters are written
    AccountContext turn = updateAccount(player);
    Account& account = turn.account;
    const bool firstToday = account.daysignin() / Day != turn.now / Day;
    if (firstToday) {
        account.set_daysignin(turn.now);
        countTaskProgress(turn, Goal::SignIn);
    }
    const bool wasLeaving = account.deleteat() != 0;
    account.set_deleteat(0);
    tryRun("server: a sign-in", [&] { saveIfChanged(player); });
    reply.set_playerid(account.id());
    reply.set_time(turn.now);
    reply.set_regeditstate(account.registered());
    reply.set_playtime(remainingPlayTime(account, turn.now));
    reply.set_isnew(!account.player().nickname().empty());
    reply.set_istoday(firstToday);
    send(peer, messageID::Slogin, reply);
    if (wasLeaving) send(peer, messageID::SdeleteCancel, msg::sDeleteCancel());
}

void SessionManager::onDisconnected(ClientConnection& peer) {
    if (Session* player = findSession(peer)) player->peer = nullptr;
}

void SessionManager::update() {
    constexpr auto TimeForLists = std::chrono::milliseconds(100);
    const bool newSecond = now() != std::exchange(mLastStep, now());
    for (auto& [name, player] : mPlayers) {
        const bool asksNoMore = player.stage == Stage::HasProfile && Clock::now() - player.profileSent > TimeForLists;
        if (!player.peer || !(newSecond || asksNoMore)) continue;
        tryRun("server: time passes", [&] {
            if (asksNoMore) player.stage = Stage::Synced;
            updateAccount(player);
            saveIfChanged(player);
            pushChanges(player);
            rotateSnapshots(player);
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
void SessionManager::endSession(Session& player, int32_t reason) {
    if (!player.peer) return;
    msg::sLogout logout;
    logout.set_reason(reason);
    send(*std::exchange(player.peer, nullptr), messageID::Slogout, logout);
}

void SessionManager::kick(const std::string& code, int32_t reason) {
    const auto found = mPlayers.find(mFiles.nameFor(code));
    if (found != mPlayers.end()) endSession(found->second, reason);
}

void SessionManager::editAccount(const std::string& code, const std::function<void(Account&)>& act) {
    Session& player = openSession(code);
    AccountContext turn = updateAccount(player);
    act(player.account);
    settle(turn);
    saveIfChanged(player);
    pushChanges(player);
}

bool SessionManager::nameTaken(const std::string& nickName) const {
    return std::ranges::any_of(
        mPlayers, [&](const auto& player) { return player.second.account.player().nickname() == nickName; });
}

void SessionManager::forEach(const std::function<void(const Account&)>& visitor) const {
    for (const auto& [name, player] : mPlayers) visitor(player.account);
}

void SessionManager::setPrizeSubscription(const Account& account, bool watching) {
    for (auto& [name, player] : mPlayers)
        if (&player.account == &account) player.isSubscribedToPrizes = watching;
}

void SessionManager::addPrizes(const AccountContext& turn, const Items& items) {
    constexpr int32_t ShownQuality = 3;
    for (const msg::pItem& item : items) {
        if (item.quality() < ShownQuality) continue;
        msg::pRaffleShow& prize = *mNewPrizes.add_shows();
        prize.set_time(turn.now);
        prize.set_nickname(turn.account.player().nickname());
        *prize.mutable_item() = item;
    }
}

void SessionManager::pushPrizes() {
    constexpr int MostShown = 20;
    if (mNewPrizes.shows_size() == 0) return;
    for (const auto& [name, player] : mPlayers)
        if (player.peer && player.isSubscribedToPrizes) send(*player.peer, messageID::SraffleShowUpdate, mNewPrizes);
    mNewPrizes.mutable_shows()->MergeFrom(mPrizes);
    mPrizes = std::move(*mNewPrizes.mutable_shows());
    if (mPrizes.size() > MostShown) mPrizes.DeleteSubrange(MostShown, mPrizes.size() - MostShown);
    mNewPrizes.Clear();
}

SessionManager::Session& SessionManager::openSession(const std::string& code) {
    const std::string file = mFiles.nameFor(code);
    Session& player = mPlayers[file];
    if (!player.file.empty()) return player;
    player.file = file;
    if (!reloadIfChanged(player)) {
        player.account.set_id(++mLastId);
        player.account.set_created(now());
    }
    return player;
}

SessionManager::Session* SessionManager::findSession(const ClientConnection& peer) {
    for (auto& [name, player] : mPlayers)
        if (player.peer == &peer) return &player;
    return nullptr;
}

/// Takes over a file that somebody else wrote; false when there is none.
bool SessionManager::reloadIfChanged(Session& player) {
    auto account = mFiles.readChanged(player.file);
    if (!account) return false;
    player.account = *std::move(account);
    player.savedBytes.clear();
    mLastId = std::max(mLastId, player.account.id());
    removeUnknownIds(player.account, mTables, "server: player " + std::to_string(player.account.id()));
    return true;
}

/// Brings the account up to the present.
AccountContext SessionManager::updateAccount(Session& player) {
    reloadIfChanged(player);
    const int64_t today = now() / Day;
    AccountContext turn{player.account, mTables, mRandom, now(), player.account.day() != today, *this};
    player.account.set_day(today);
    settle(turn);
    turn.newDay = false;
    return turn;
}

void SessionManager::saveIfChanged(Session& player) {
    std::string bytes = deterministicBytes(player.account);
    if (bytes == player.savedBytes && mFiles.has(player.file)) return;
    mFiles.save(player.file, player.account);
    player.savedBytes = std::move(bytes);
}

void SessionManager::pushChanges(Session& player) {
    if (!player.peer || player.stage != Stage::Synced) return;
    pushAccountChanges(player.pushedState, player.account, std::exchange(player.clientMayBeAhead, false),
                [&](messageID id, const auto& message) { send(*player.peer, id, message); });
    player.pushedState = player.account;
}

void SessionManager::rotateSnapshots(Session& player) {
    if (Clock::now() - player.snapshotTime < std::chrono::seconds(10)) return;
    player.snapshotTime = Clock::now();
    player.olderSnapshot = std::exchange(player.lastSnapshot, player.pushedState);
}

}  // namespace server
