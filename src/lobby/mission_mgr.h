#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"

namespace msg {
class pMission;
class sMissionInfo;
class sMissionUpdate;
}  // namespace msg

/// A mission and the heroes who are sent on it.
struct MissionData : Object {
    int32_t mUid = 0;
    NonNullPtr<std::vector<int32_t>> mRoleIds;  ///< ids of the heroes
    int64_t mTime = 0;                          ///< when the heroes return, in seconds of the server's clock

    void Init(const NonNullPtr<msg::pMission>& mission);
    void Update(const NonNullPtr<msg::pMission>& mission) { Init(mission); }
    bool IsWait() const { return mTime <= 0 && mRoleIds->empty() && mUid > 0; }
    bool IsIng() const;
    bool isFinish() const;
};

/// The missions on which the player can send heroes.
class MissionMgr : public SingletonBase<MissionMgr> {
   public:
    int32_t mUnlock = 0;                                         ///< number of unlocked missions
    NonNullPtr<std::vector<NonNullPtr<MissionData>>> mMissions;  ///< in the server's order

    void Init(const NonNullPtr<msg::sMissionInfo>& missionInfo);
    void Update(const NonNullPtr<msg::sMissionUpdate>& missionUpdate);
    NonNullPtr<std::vector<NonNullPtr<MissionData>>> GetMissions() const { return mMissions; }
    bool CheckHero(int32_t heroId) const;  ///< whether the hero is on a mission
};
