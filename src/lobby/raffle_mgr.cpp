/*
 * Holds the state of the raffles and the public list of winners. Counters, times and suits are
 * replaced as a whole by each message, while the list of winners usually grows at the front and is
 * trimmed at the back. Entries that `UpdateRaffleShow` removes go to `RaffleLuckPoolMgr`, from
 * which `spawn` takes them again for later winners. Events are sent after the data is in place, so
 * listeners can read the new state.
 */
#include "lobby/raffle_mgr.h"

#include "foundation/notify_mgr.h"
#include "lobby/record_merger.h"
#include "platform/text.h"

void RaffleLuckInfo::InitData(const NonNullPtr<msg::pRaffleShow>& data) {
    mTime = data->time();
    mName = toValidUtf8(data->nickname());
    // Points into the message and shares its ownership, so the item lives as long as this pointer
    // without being copied. `has_item` is asked first, because `mutable_item` would create an
    // empty item.
    mItem = data->has_item() ? std::shared_ptr<msg::pItem>(data.get(), data->mutable_item()) : nullptr;
}

NonNullPtr<RaffleLuckInfo> RaffleLuckPoolMgr::Spawn(const NonNullPtr<msg::pRaffleShow>& data) {
    NonNullPtr<RaffleLuckInfo> entry;
    if (!mPoolList.empty()) {
        // A count above 1 means that someone besides the pool holds the entry, and rewriting it
        // would change the winner they see. Such an entry leaves the pool for good, and the new
        // one from above is used instead.
        const bool isInUse = mPoolList.front().get().use_count() > 1;  // by a script
        if (!isInUse) entry = mPoolList.front();
        mPoolList.pop_front();
    }
    // Overwrites all fields, so nothing of the former winner remains in a reused entry.
    entry->InitData(data);
    return entry;
}

template <class Message>
void RaffleMgr::applyMessage(const NonNullPtr<Message>& message) {
    mStepTime = message->steptime();
    mStepStage = message->stepstage();
    mNormalCount = message->normalcount();
    mUpCount = message->upcount();
    mUpTime = message->uptime();
    mUpItems = {message, Message::kUpItemsFieldNumber};
}
void RaffleMgr::InitData(const NonNullPtr<msg::sRaffleInfo>& info) { applyMessage(info); }
void RaffleMgr::Update(const NonNullPtr<msg::sRaffleUpdate>& update) { applyMessage(update); }

static std::vector<NonNullPtr<RaffleLuckInfo>> spawn(const MessageList& shows) {
    std::vector<NonNullPtr<RaffleLuckInfo>> entries;
    for (const auto& show : recordsOf<msg::pRaffleShow>(shows))
        entries.push_back(RaffleLuckPoolMgr::GetInstance().Spawn(show));
    return entries;
}

void RaffleMgr::InitRaffleShow(const NonNullPtr<msg::sRaffleShowJoin>& join) {
    Log::d("InitRaffleShow Count=", join->shows_size());
    mRaffleShowLst = spawn({join, msg::sRaffleShowJoin::kShowsFieldNumber});
    NotifyMgr::GetInstance().SendMsg(GameEvent::RaffleShowUpdate);
}

void RaffleMgr::UpdateRaffleShow(const NonNullPtr<msg::sRaffleShowUpdate>& update) {
    constexpr size_t MaxEntries = 20;  // a push of at least this many entries replaces the list, whatever its length
    const bool replaces = static_cast<size_t>(update->shows_size()) >= MaxEntries;
    if (replaces) {
        for (const auto& entry : mRaffleShowLst) RaffleLuckPoolMgr::GetInstance().Despawn(entry);
        // While the list still holds the entries, the pool takes them for being in use. It has to
        // let go of them before `spawn` runs, or none could be reused.
        mRaffleShowLst.clear();
    }
    const auto latest = spawn({update, msg::sRaffleShowUpdate::kShowsFieldNumber});
    mRaffleShowLst.insert(mRaffleShowLst.begin(), latest.begin(), latest.end());
    // With 18 entries held and 5 new ones, 3 are removed from the back. A push of 25 stays whole.
    while (!replaces && mRaffleShowLst.size() > MaxEntries) {
        RaffleLuckPoolMgr::GetInstance().Despawn(mRaffleShowLst.back());
        mRaffleShowLst.pop_back();
    }
    NotifyMgr::GetInstance().SendMsg(GameEvent::RaffleShowUpdate);
}

void RaffleMgr::InitSuitData(const NonNullPtr<msg::sSuitRaffle>& suits) {
    Log::d("Init RaffleSuitData Count=", suits->suits_size());
    mSuitRaffleLst = recordsOf<msg::pSuitRaffle>({suits, msg::sSuitRaffle::kSuitsFieldNumber});
}

void RaffleMgr::UpdateSuitData(const NonNullPtr<msg::sSuitRaffleUpdate>& update) {
    const auto suits = recordsOf<msg::pSuitRaffle>({update, msg::sSuitRaffleUpdate::kSuitsFieldNumber});
    // Has to come before the assignment, because `GetSuitRaffle` searches the list that is still
    // held. If that has suits 1 and 2 and the message 1, 2, 3 and 4, the event carries 3, the
    // first new one. An empty message empties the list and sends `RaffleSuitUpdate`.
    const size_t added = findIndex(suits, [&](const msg::pSuitRaffle& suit) { return !GetSuitRaffle(suit.suitid()); });
    mSuitRaffleLst = suits;
    if (added < suits.size())
        NotifyMgr::GetInstance().SendMsg(GameEvent::RaffleSuitNew, {suits[added]->suitid()});
    else
        NotifyMgr::GetInstance().SendMsg(GameEvent::RaffleSuitUpdate);
}

// Null if no suit has this id, by which `UpdateSuitData` recognises a new suit.
std::shared_ptr<msg::pSuitRaffle> RaffleMgr::GetSuitRaffle(int32_t suitId) const {
    const size_t index = findIndex(mSuitRaffleLst, [&](const msg::pSuitRaffle& suit) { return suit.suitid() == suitId; });
    return index < mSuitRaffleLst.size() ? mSuitRaffleLst[index].get() : nullptr;
}

static ClassBinding<RaffleLuckInfo> raffleLuckInfo("RaffleLuckInfo", {
    {"mTime", &RaffleLuckInfo::mTime},
    {"mName", &RaffleLuckInfo::mName},
    {"mItem", &RaffleLuckInfo::mItem},
    {"InitData", &RaffleLuckInfo::InitData},
});
static ClassBinding<RaffleLuckPoolMgr> raffleLuckPoolMgr("RaffleLuckPoolMgr", {
    {"GetInstance", property(&RaffleLuckPoolMgr::GetInstance)},
    {"Spawn", &RaffleLuckPoolMgr::Spawn},
    {"Despawn", &RaffleLuckPoolMgr::Despawn},
});
static ClassBinding<RaffleMgr> raffleMgr("RaffleMgr", {
    {"GetInstance", property(&RaffleMgr::GetInstance)},
    {"mStepTime", &RaffleMgr::mStepTime},
    {"mStepStage", &RaffleMgr::mStepStage},
    {"mNormalCount", &RaffleMgr::mNormalCount},
    {"mUpCount", &RaffleMgr::mUpCount},
    {"mUpTime", &RaffleMgr::mUpTime},
    {"mUpItems", &RaffleMgr::mUpItems},
    {"mSuitRaffleLst", &RaffleMgr::mSuitRaffleLst},
    {"mRaffleShowLst", &RaffleMgr::mRaffleShowLst},
    {"InitData", &RaffleMgr::InitData},
    {"Update", &RaffleMgr::Update},
    {"InitRaffleShow", &RaffleMgr::InitRaffleShow},
    {"UpdateRaffleShow", &RaffleMgr::UpdateRaffleShow},
    {"InitSuitData", &RaffleMgr::InitSuitData},
    {"UpdateSuitData", &RaffleMgr::UpdateSuitData},
    {"GetSuitRaffle", &RaffleMgr::GetSuitRaffle},
});
