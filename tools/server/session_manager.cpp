#include "server/session_manager.h"

#include <algorithm>
#include <random>
#include <utility>

#include "net/request.h"
#include "platform/log.h"
#include "platform/message.h"
#include "server/account_diff.h"
#include "server/features.h"
#include "server/unknown_ids.h"

namespace server {

/// Requests that are repeated when the connection was lost before the reply arrived: by the client, or by a player who wanted to
/// start a dungeon. The account keeps the last reply to each, also while the server restarts, so that the player does not pay or
/// receive anything twice. Handlers recognise other repeated requests themselves.
constexpr messageID RepeatableRequests[] = {messageID::CdungeonRebirth, messageID::CdungeonRefresh, messageID::CdungeonStart,
                                            messageID::CpowerBuy, messageID::CsignReGet};
/// Requests that get no reply while accounts cannot be saved. A refusal would end the battle or lose its rewards.
constexpr messageID RequestsThatWait[] = {messageID::CdungeonEnd, messageID::CdungeonRebirth};

template <class Message>
static void send(ClientConnection& client, messageID id, const Message& message) {
    client.send(id, message.SerializeAsString());
}

static void updateFeatures(AccountContext& context) {
    for (const Feature* feature : features())
        if (feature->update) feature->update(context);
}

SessionManager::SessionManager(const std::string& tables, const std::string& accounts, bool testCommands)
    : mTables(tables), mFiles(accounts), mTestCommands(testCommands) {
    mRandom.seed(std::random_device()());
    for (const Feature* feature : features())
        if (feature->addHandlers) feature->addHandlers(mHandlers);
    for (const std::string& name : mFiles.names()) {
        mSessions[name].file = name;
        if (!reloadIfChanged(mSessions[name])) mSessions.erase(name);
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

void SessionManager::receive(ClientConnection& client, messageID id, std::string_view body) {
    const AccountFiles::Lock lock(mFiles);
    const std::string where = "server: request " + enumText(id);
    tryRun(where, [&] { handleRequest(client, id, body); });
}

void SessionManager::handleRequest(ClientConnection& client, messageID id, std::string_view body) {
    if (id == messageID::Clogin) return signIn(client, body);
    if (id == messageID::Cheart) {
        msg::sHeart beat;
        beat.set_time(now());
        return send(client, messageID::Sheart, beat);
    }
    const RequestHandlers::List* list = mHandlers.list(id);
    Session* session = findSession(client);
    if (!list && !mHandlers.handler(id)) {
        if (!session) client.close();  // not a client of this game
        throw InvalidOperation("unknown request");
    }
    if (!session) throw InvalidOperation("request before sign-in");
    AccountContext context = updateAccount(*session);
    const auto reply = list ? std::optional((*list)(session->account)) : runHandler(*session, context, id, body);
    if (!reply) return;
    client.send(replyTo(id), *reply);
    updateStage(*session, id);
    pushChanges(*session);
    pushPrizes();
}

/// Runs the request's handler and returns the reply's body. Restores the account if the request is refused or fails. Returns
/// nothing if the client has to repeat the request later.
std::optional<std::string> SessionManager::runHandler(Session& session, AccountContext& context, messageID id,
                                                      std::string_view body) {
    if (auto lostReply = takeLostReply(session, id, body)) {
        if (id != messageID::CdungeonStart && hasJustReconnected(session)) return lostReply;
        context.isRepeated = true;
    }
    const RequestHandlers::Handler& handler = *mHandlers.handler(id);
    const Account before = session.account;
    eResult result = eResult::Fail;
    try {
        std::string reply = handler.run(context, body);
        updateFeatures(context);
        if (std::ranges::count(RepeatableRequests, id) > 0) rememberReply(session, id, body, reply);
        saveIfChanged(session);  // before the reply is sent
        return reply;
    } catch (const Refused& refused) {
        result = refused.result;
    } catch (const std::exception& error) {
        logErrorThrottled(std::string("server: request handler failed: ") + error.what());
        if (dynamic_cast<const IoError*>(&error) && std::ranges::count(RequestsThatWait, id) > 0) {
            session.account = before;
            session.awaitsStorage = true;
            session.savedBytes.clear();  // the next update tries to save again
            return std::nullopt;
        }
    }
    session.account = before;
    return handler.refusal(result);
}

void SessionManager::rememberReply(Session& session, messageID id, std::string_view body, const std::string& reply) {
    auto& replies = *session.account.mutable_sentreplies();
    removeIf(&replies, [&](const SentReply& sent) { return sent.request() == static_cast<int>(id); });
    SentReply& sent = *replies.Add();
    sent.set_request(static_cast<int>(id));
    sent.set_body(std::string(body));
    sent.set_reply(reply);
    sent.set_time(now());
}

/// Removes and returns the reply to an equal request, if the connection was lost since. A client that has just reconnected also
/// repeats what it has sent before it received its profile.
std::optional<std::string> SessionManager::takeLostReply(Session& session, messageID id, std::string_view body) {
    auto& replies = *session.account.mutable_sentreplies();
    const auto sent = std::ranges::find_if(replies, [&](const SentReply& reply) {
        return (reply.lost() || hasJustReconnected(session)) && reply.request() == static_cast<int>(id) && reply.body() == body;
    });
    if (sent == replies.end()) return std::nullopt;
    std::string reply = std::move(*sent->mutable_reply());
    replies.erase(sent);
    return reply;
}

/// Advances the sign-in. A client that has just started requests the guide list right after the profile; a client that has
/// reconnected does not.
void SessionManager::updateStage(Session& session, messageID request) {
    if (session.stage == Stage::SignedIn && request == messageID::Cplayer) {
        session.stage = Stage::HasProfile;
        session.profileSent = Clock::now();
    } else if (session.stage == Stage::HasProfile) {
        session.isNewClient = request == messageID::CguideList;
        if (session.isNewClient) {
            session.pushedState = session.lastSnapshot = session.olderSnapshot = session.account;
            session.clientMayBeAhead = false;
        }
        session.stage = Stage::Synced;
    }
}

bool SessionManager::hasJustReconnected(const Session& session) {
    return !session.isNewClient && Clock::now() - session.profileSent < std::chrono::seconds(1);
}

void SessionManager::signIn(ClientConnection& client, std::string_view body) {
    constexpr size_t MaxCode = 256;
    constexpr int32_t SignedInElsewhere = 2;  // reason of a logout in the protocol
    msg::cLogin request;
    msg::sLogin reply;
    // A client without a login code sends "@".
    if (!request.ParseFromArray(body.data(), static_cast<int>(body.size())) || request.code().empty() ||
        request.code() == "@" || request.code().size() > MaxCode) {
        reply.set_result(static_cast<int>(eResult::Fail));
        return send(client, messageID::Slogin, reply);
    }
    Session& session = openSession(request.code());
    if (session.client != &client) {
        onDisconnected(client);
        endSession(session, SignedInElsewhere);
        for (SentReply& sent : *session.account.mutable_sentreplies()) {
            sent.set_lost(true);
            sent.set_time(now());
        }
    }
    session.client = &client;
    session.stage = Stage::SignedIn;
    session.isNewClient = false;
    session.profileSent = {};
    session.pushedState = session.lastSnapshot = session.olderSnapshot;
    session.clientMayBeAhead = true;
    session.isSubscribedToPrizes = false;
    session.awaitsStorage = false;

    session.account.set_language(request.language());  // first, because a new account gets letters in this language
    AccountContext context = updateAccount(session);
    Account& account = context.account;
    const bool firstToday = account.daysignin() / Day != context.now / Day;
    if (firstToday) {
        account.set_daysignin(context.now);
        countTaskProgress(context, Goal::SignIn);
    }
    const bool wasToBeDeleted = account.deleteat() != 0;
    account.set_deleteat(0);
    tryRun("server: sign-in", [&] { saveIfChanged(session); });
    reply.set_playerid(account.id());
    reply.set_time(context.now);
    reply.set_regeditstate(account.registered());
    reply.set_playtime(remainingPlayTime(account, context.now));
    reply.set_isnew(!account.player().nickname().empty());  // 0 means new: the player still needs a nickname
    reply.set_istoday(firstToday);
    send(client, messageID::Slogin, reply);
    if (wasToBeDeleted) send(client, messageID::SdeleteCancel, msg::sDeleteCancel());
}

void SessionManager::onDisconnected(ClientConnection& client) {
    if (Session* session = findSession(client)) session->client = nullptr;
}

void SessionManager::update() {
    constexpr auto ListRequestTime = std::chrono::milliseconds(100);
    const AccountFiles::Lock lock(mFiles);
    const bool isNewSecond = now() != std::exchange(mLastUpdate, now());
    for (auto& [name, session] : mSessions) {
        // A client that has reconnected requests no lists after its profile.
        const bool hasReconnected = session.stage == Stage::HasProfile && Clock::now() - session.profileSent > ListRequestTime;
        if (!session.client || !(isNewSecond || hasReconnected)) continue;
        tryRun("server: account update", [&] {
            if (hasReconnected) session.stage = Stage::Synced;
            updateAccount(session);
            // A client notices a lost connection sooner than this, and repeats its requests right after the next sign-in.
            removeIf(session.account.mutable_sentreplies(), [&](const SentReply& sent) { return now() - sent.time() > 30; });
            saveIfChanged(session);
            pushChanges(session);
            rotateSnapshots(session);
            if (std::exchange(session.awaitsStorage, false)) session.client->close();  // the client reconnects and repeats
        });
    }
    std::erase_if(mSessions, [&](const auto& entry) {
        const auto& [name, session] = entry;
        const int64_t end = session.account.deleteat();
        if (session.client || end == 0 || end > now()) return false;
        mFiles.remove(name);
        return true;
    });
}

/// Tells the client that its session has ended. The client then closes the connection: if the server closed it, the client
/// might notice that first and reconnect.
void SessionManager::endSession(Session& session, int32_t reason) {
    if (!session.client) return;
    msg::sLogout logout;
    logout.set_reason(reason);
    send(*std::exchange(session.client, nullptr), messageID::Slogout, logout);
}

void SessionManager::kick(const std::string& code, int32_t reason) {
    const auto found = mSessions.find(mFiles.nameFor(code));
    if (found != mSessions.end()) endSession(found->second, reason);
}

void SessionManager::editAccount(const std::string& code, const std::function<void(Account&)>& change) {
    const AccountFiles::Lock lock(mFiles);
    Session& session = openSession(code);
    AccountContext context = updateAccount(session);
    change(session.account);
    updateFeatures(context);
    saveIfChanged(session);
    pushChanges(session);
}

bool SessionManager::isNameTaken(const std::string& nickName) const {
    return std::ranges::any_of(
        mSessions, [&](const auto& session) { return session.second.account.player().nickname() == nickName; });
}

void SessionManager::forEach(const std::function<void(const Account&)>& visit) const {
    for (const auto& [name, session] : mSessions) visit(session.account);
}

void SessionManager::setPrizeSubscription(const Account& account, bool isSubscribed) {
    for (auto& [name, session] : mSessions)
        if (&session.account == &account) session.isSubscribedToPrizes = isSubscribed;
}

void SessionManager::addPrizes(const AccountContext& context, const Items& items) {
    constexpr int32_t MinQuality = 3;
    for (const msg::pItem& item : items) {
        if (item.quality() < MinQuality) continue;
        msg::pRaffleShow& prize = *mNewPrizes.add_shows();
        prize.set_time(context.now);
        prize.set_nickname(context.account.player().nickname());
        *prize.mutable_item() = item;
    }
}

void SessionManager::pushPrizes() {
    constexpr int MaxPrizes = 20;
    if (mNewPrizes.shows_size() == 0) return;
    for (const auto& [name, session] : mSessions)
        if (session.client && session.isSubscribedToPrizes) send(*session.client, messageID::SraffleShowUpdate, mNewPrizes);
    mNewPrizes.mutable_shows()->MergeFrom(mPrizes);
    mPrizes = std::move(*mNewPrizes.mutable_shows());
    if (mPrizes.size() > MaxPrizes) mPrizes.DeleteSubrange(MaxPrizes, mPrizes.size() - MaxPrizes);
    mNewPrizes.Clear();
}

SessionManager::Session& SessionManager::openSession(const std::string& code) {
    const std::string file = mFiles.nameFor(code);
    Session& session = mSessions[file];
    if (!session.file.empty()) return session;
    session.file = file;
    if (!reloadIfChanged(session)) {
        session.account.set_id(++mLastId);
        session.account.set_created(now());
    }
    return session;
}

SessionManager::Session* SessionManager::findSession(const ClientConnection& client) {
    for (auto& [name, session] : mSessions)
        if (session.client == &client) return &session;
    return nullptr;
}

/// Reloads the account if its file was edited since it was read or saved. Returns false if the file is unchanged, missing or
/// damaged.
bool SessionManager::reloadIfChanged(Session& session) {
    auto account = mFiles.readChanged(session.file);
    if (!account) return false;
    session.account = *std::move(account);
    session.savedBytes.clear();
    mLastId = std::max(mLastId, session.account.id());
    const std::string bytes = deterministicBytes(session.account);
    removeUnknownIds(session.account, mTables, "server: account " + std::to_string(session.account.id()));
    if (deterministicBytes(session.account) != bytes) mFiles.keepCopy(session.file, "the tables lack some of its ids");
    return true;
}

AccountContext SessionManager::updateAccount(Session& session) {
    reloadIfChanged(session);
    const int64_t today = now() / Day;
    AccountContext context{session.account, mTables, mRandom, now(), session.account.day() != today, *this};
    session.account.set_day(today);
    updateFeatures(context);
    context.newDay = false;
    return context;
}

void SessionManager::saveIfChanged(Session& session) {
    std::string bytes = deterministicBytes(session.account);
    if (bytes == session.savedBytes && mFiles.has(session.file)) return;
    mFiles.save(session.file, session.account);
    session.savedBytes = std::move(bytes);
}

void SessionManager::pushChanges(Session& session) {
    if (!session.client || session.stage != Stage::Synced) return;
    pushAccountChanges(session.pushedState, session.account, std::exchange(session.clientMayBeAhead, false),
                       [&](messageID id, const auto& message) { send(*session.client, id, message); });
    session.pushedState = session.account;
}

void SessionManager::rotateSnapshots(Session& session) {
    if (Clock::now() - session.snapshotTime < std::chrono::seconds(10)) return;
    session.snapshotTime = Clock::now();
    session.olderSnapshot = std::exchange(session.lastSnapshot, session.pushedState);
}

}  // namespace server
