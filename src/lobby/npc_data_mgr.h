#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

struct NpcCfgItem;
namespace msg {
class pNpc;
class sNpcList;
class sNpcUpdate;
}  // namespace msg

/// An NPC of the town.
struct NpcData : Object {
    int32_t mId = 0, mTaskID = 0, mLocation = 0;
    NullableRecordPtr<NpcCfgItem> mCfg;

    void InitData(const NonNullPtr<msg::pNpc>& npc);
    void Update(const NonNullPtr<msg::pNpc>& npc);
};

/// The NPCs of the town, each with its task for the player.
class NpcDataMgr : public SingletonBase<NpcDataMgr> {
   public:
    void InitData(const NonNullPtr<msg::sNpcList>& list);
    void Update(const NonNullPtr<msg::sNpcUpdate>& update);
    std::vector<NonNullPtr<NpcData>> GetNpcDatas() const;
    std::vector<NonNullPtr<NpcData>> GetHouseNpc(int32_t location) const;

   private:
    OrderedMap<int32_t, NonNullPtr<NpcData>> mNpcDatas;
};
