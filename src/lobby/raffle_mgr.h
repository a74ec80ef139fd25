#pragma once
#include <deque>
#include <string>

#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pItem;
class pRaffleShow;
class pSuitRaffle;
class sRaffleInfo;
class sRaffleShowJoin;
class sRaffleShowUpdate;
class sRaffleUpdate;
class sSuitRaffle;
class sSuitRaffleUpdate;
}  // namespace msg

/// An entry in the public list of raffle winners.
struct RaffleLuckInfo : Object {
    int64_t mTime = 0;
    std::string mName;
    std::shared_ptr<msg::pItem> mItem;
    void InitData(const NonNullPtr<msg::pRaffleShow>& data);
};

/// The pool of entries that were removed from the list of winners. Reuses the oldest first.
class RaffleLuckPoolMgr : public SingletonBase<RaffleLuckPoolMgr> {
   public:
    NonNullPtr<RaffleLuckInfo> Spawn(const NonNullPtr<msg::pRaffleShow>& data);
    void Despawn(const NonNullPtr<RaffleLuckInfo>& entry) { mPoolList.push_back(entry); }

   private:
    std::deque<NonNullPtr<RaffleLuckInfo>> mPoolList;
};

/// The raffles: their counters and times, and the public list of winners. Kinds of raffles: normal; "up", with a special
/// prize that the player chooses; "step", where each draw of the day has its own price; "suit", for sets of equipment.
class RaffleMgr : public SingletonBase<RaffleMgr> {
   public:
    // initial values, replaced by the first message of the server
    int64_t mStepTime = 1;                   ///< when the step raffle starts again, in seconds of the server's clock
    int32_t mStepStage = 2;                  ///< next draw of the step raffle, a row of `StepConfig`
    int32_t mNormalCount = 3, mUpCount = 4;  ///< draws until a special prize is certain
    int64_t mUpTime = 5;                     ///< when the up raffle starts again
    ListOf<msg::pItem> mUpItems;             ///< special prize of the up raffle, chosen by the player
    std::vector<NonNullPtr<msg::pSuitRaffle>> mSuitRaffleLst;
    std::vector<NonNullPtr<RaffleLuckInfo>> mRaffleShowLst;  ///< newest first

    void InitData(const NonNullPtr<msg::sRaffleInfo>& info);
    void Update(const NonNullPtr<msg::sRaffleUpdate>& update);
    void InitRaffleShow(const NonNullPtr<msg::sRaffleShowJoin>& join);
    void UpdateRaffleShow(const NonNullPtr<msg::sRaffleShowUpdate>& update);
    void InitSuitData(const NonNullPtr<msg::sSuitRaffle>& suits);
    void UpdateSuitData(const NonNullPtr<msg::sSuitRaffleUpdate>& update);
    std::shared_ptr<msg::pSuitRaffle> GetSuitRaffle(int32_t suitId) const;

   private:
    template <class Message>
    void applyMessage(const NonNullPtr<Message>& message);
};
