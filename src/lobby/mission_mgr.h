#pragma once
#include "foundation/singleton.h"
#include "lobby/shared.h"

namespace msg {
class pMission;
class sMissionInfo;
class sMissionUpdate;
}  // namespace msg

struct MissionData : Object {
    int32_t mUid = 0;
    Shared<std::vector<int32_t>> mRoleIds;  ///< the heroes on their way
    int64_t mTime = 0;                      ///< when they are back, by the server's clock

    void Init(const Shared<msg::pMission>& mission);
    void Update(const Shared<msg::pMission>& mission) { Init(mission); }
    bool IsWait() const { return mTime <= 0 && mRoleIds->empty() && mUid > 0; }
    bool IsIng() const;
    bool isFinish() const;
};

/// Missions on which heroes are sent out for a time.
class MissionMgr : public SingletonBase<MissionMgr> {
   public:
    int32_t mUnlock = 0;
    Shared<std::vector<Shared<MissionData>>> mMissions;  ///< in the server's order

    void Init(const Shared<msg::sMissionInfo>& missionInfo);
    void Update(const Shared<msg::sMissionUpdate>& missionUpdate);
    Shared<std::vector<Shared<MissionData>>> GetMissions() const { return mMissions; }
    bool CheckHero(int32_t heroId) const;
};
