#pragma once
#include <deque>
#include <string>

#include "foundation/singleton.h"
#include "lobby/shared.h"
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
    void InitData(const Shared<msg::pRaffleShow>& data);
};

/// Entries that left the list wait here for the next winners, the longest first.
class RaffleLuckPoolMgr : public SingletonBase<RaffleLuckPoolMgr> {
   public:
    Shared<RaffleLuckInfo> Spawn(const Shared<msg::pRaffleShow>& data);
    void Despawn(const Shared<RaffleLuckInfo>& entry) { mPoolList.push_back(entry); }

   private:
    std::deque<Shared<RaffleLuckInfo>> mPoolList;
};

class RaffleMgr : public SingletonBase<RaffleMgr> {
   public:
    // these stand until the server's first word
    int64_t mStepTime = 1;
    int32_t mStepStage = 2, mNormalCount = 3, mUpCount = 4;
    int64_t mUpTime = 5;
    ListOf<msg::pItem> mUpItems;
    std::vector<Shared<msg::pSuitRaffle>> mSuitRaffleLst;
    std::vector<Shared<RaffleLuckInfo>> mRaffleShowLst;  ///< the latest winners first

    void InitData(const Shared<msg::sRaffleInfo>& info);
    void Update(const Shared<msg::sRaffleUpdate>& update);
    void InitRaffleShow(const Shared<msg::sRaffleShowJoin>& join);
    void UpdateRaffleShow(const Shared<msg::sRaffleShowUpdate>& update);
    void InitSuitData(const Shared<msg::sSuitRaffle>& suits);
    void UpdateSuitData(const Shared<msg::sSuitRaffleUpdate>& update);
    std::shared_ptr<msg::pSuitRaffle> GetSuitRaffle(int32_t suitId) const;

   private:
    template <class Message>
    void take(const Shared<Message>& message);
};
