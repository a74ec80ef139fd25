#include "server/session_manager.h"

#include <algorithm>
#include <random>
#include <utility>

#include "net/request.h"
#include "platform/log.h"
#include "server/account_diff.h"
#include "server/features.h"
#include "server/unknown_ids.h"

namespace server {

/// Requests that clients repeat when the connection was lost before the reply arrived. They get the first reply again, so that
/// the player does not pay or receive anything twice. The handlers of other requests recognise a repetition themselves.
constexpr messageID RepeatableRequests[] = {messageID::CdungeonRebirth, messageID::CdungeonRefresh, messageID::CpowerBuy,
                                            messageID::CsignReGet};
/// Requests that are not refused while accounts cannot be saved, because that would end the battle or lose its rewards. The
/// connection is closed instead: the client reconnects and repeats them.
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
    client.send(replyTo(id), list ? (*list)(session->account) : runHandler(*session, context, id, body));
    followSignIn(*session, id);
    pushChanges(*session);
    pushPrizes();
}

/// Runs the request's handler and returns the reply's body. Restores the account if the request is refused or fails.
std::string SessionManager::runHandler(Session& session, AccountContext& context, messageID id, std::string_view body) {
    const bool mayBeRepeated = Clock::now() < session.repetitionsEnd;
    const auto last = session.sentReplies.find(id);
    if (mayBeRepeated && last != session.sentReplies.end() && last->second.request == body)
        return session.sentReplies.extract(last).mapped().reply;

    const RequestHandlers::Handler& handler = *mHandlers.handler(id);
    const Account before = session.account;
    eResult result = eResult::Fail;
    try {
        std::string reply = handler.run(context, body);
        updateFeatures(context);
        mFiles.save(session.file, session.account);  // before the reply is sent
        if (!mayBeRepeated && std::ranges::count(RepeatableRequests, id) > 0)
            session.sentReplies[id] = {std::string(body), reply};
        return reply;
    } catch (const Refused& refused) {
        result = refused.result;
    } catch (const std::exception& error) {
        logErrorThrottled(std::string("server: request handler failed: ") + error.what());
        if (dynamic_cast<const IoError*>(&error) && std::ranges::count(RequestsThatWait, id) > 0) {
            session.account = before;
            session.client->close();
            throw;
        }
    }
    session.account = before;
    return handler.refusal(result);
}

/// Pushes begin with the first request after the profile, or a second later. A client that has just started requests the guide
/// list and all others, and needs only what changes afterwards. A client that has reconnected gets what it has missed.
void SessionManager::followSignIn(Session& session, messageID request) {
    const auto now = Clock::now();
    if (now >= session.pushesBegin) return;
    if (request == messageID::Cplayer) {
        session.pushesBegin = session.repetitionsEnd = now + std::chrono::seconds(1);
    } else if (session.pushesBegin != Clock::time_point::max()) {
        session.pushesBegin = now;
        if (request != messageID::CguideList) return;
        session.repetitionsEnd = now;
        session.pushedState = session.account;
    }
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
    }
    session.client = &client;
    session.pushesBegin = session.repetitionsEnd = Clock::time_point::max();
    session.isSubscribedToPrizes = false;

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
    tryRun("server: sign-in", [&] { mFiles.save(session.file, account); });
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
    for (auto& [name, session] : mSessions) {
        if (!session.client) continue;
        tryRun("server: account update", [&] {
            updateAccount(session);
            mFiles.save(name, session.account);
            pushChanges(session);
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
    Session& session = openSession(code);
    AccountContext context = updateAccount(session);
    change(session.account);
    updateFeatures(context);
    mFiles.save(session.file, session.account);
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
    mLastId = std::max(mLastId, session.account.id());
    removeUnknownIds(session.account, mTables, "server: account " + std::to_string(session.account.id()));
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

/// A client closes a connection without replies, for example while the disk is busy. It gets the changes when it has reconnected.
void SessionManager::pushChanges(Session& session) {
    if (!session.client || !session.client->isOpen() || Clock::now() < session.pushesBegin) return;
    pushAccountChanges(session.pushedState, session.account,
                       [&](messageID id, const auto& message) { send(*session.client, id, message); });
    session.pushedState = session.account;
}

}  // namespace server
