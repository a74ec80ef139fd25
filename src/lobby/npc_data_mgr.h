#pragma once
#include "foundation/singleton.h"
#include "lobby/shared.h"
#include "platform/value.h"

struct NpcCfgItem;
namespace msg {
class pNpc;
class sNpcList;
class sNpcUpdate;
}  // namespace msg

struct NpcData : Object {
    int32_t mId = 0, mTaskID = 0, mLocation = 0;
    Given<NpcCfgItem> mCfg;

    void InitData(const Shared<msg::pNpc>& npc);
    void Update(const Shared<msg::pNpc>& npc);
};

/// The people of the town, with the task each has for the player.
class NpcDataMgr : public SingletonBase<NpcDataMgr> {
   public:
    void InitData(const Shared<msg::sNpcList>& list);
    void Update(const Shared<msg::sNpcUpdate>& update);
    std::vector<Shared<NpcData>> GetNpcDatas() const;
    std::vector<Shared<NpcData>> GetHouseNpc(int32_t location) const;

   private:
    OrderedMap<int32_t, Shared<NpcData>> mNpcDatas;
};
