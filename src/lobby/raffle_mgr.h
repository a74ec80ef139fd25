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

/// Who won what, for the list that all players see.
struct RaffleLuckInfo : Object {
    int64_t mTime = 0;
    std::string mName;
    std::shared_ptr<msg::pItem> mItem;
    void InitData(const NonNullPtr<msg::pRaffleShow>& data);
};

/// Entries that left the list wait here for the next winners, the longest first.
class RaffleLuckPoolMgr : public SingletonBase<RaffleLuckPoolMgr> {
   public:
    NonNullPtr<RaffleLuckInfo> Spawn(const NonNullPtr<msg::pRaffleShow>& data);
    void Despawn(const NonNullPtr<RaffleLuckInfo>& entry) { mPoolList.push_back(entry); }

   private:
    std::deque<NonNullPtr<RaffleLuckInfo>> mPoolList;
};

class RaffleMgr : public SingletonBase<RaffleMgr> {
   public:
    // these stand until the server's first word
    int64_t mStepTime = 1;
    int32_t mStepStage = 2, mNormalCount = 3, mUpCount = 4;
    int64_t mUpTime = 5;
    ListOf<msg::pItem> mUpItems;
    std::vector<NonNullPtr<msg::pSuitRaffle>> mSuitRaffleLst;
    std::vector<NonNullPtr<RaffleLuckInfo>> mRaffleShowLst;  ///< the latest winners first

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
