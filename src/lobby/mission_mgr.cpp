#include "lobby/mission_mgr.h"

#include "lobby/lobby_message_mgr.h"
#include "lobby/records.h"

static constexpr Records<MissionData, msg::pMission> records{
    &MissionData::Init, &MissionData::Update, [](const msg::pMission& mission) { return mission.uid(); }};

void MissionData::Init(const Shared<msg::pMission>& mission) {
    mUid = mission->uid();
    mRoleIds = numbersOf(mission->roleids());
    mTime = mission->time();
}

bool MissionData::IsIng() const { return mTime > LobbyMessageMgr::GetInstance().mTime; }
bool MissionData::isFinish() const { return mTime > 0 && !IsIng(); }

/// Missions go by their place in the server's list.
static void takeInOrder(std::vector<Shared<MissionData>>& held, const MessageList& missions) {
    size_t place = 0;
    for (const auto& mission : recordsOf<msg::pMission>(missions)) records.take(held, place++, mission, Take::All);
}

void MissionMgr::Init(const Shared<msg::sMissionInfo>& missionInfo) {
    mUnlock = missionInfo->unlock();
    mMissions->clear();
    takeInOrder(*mMissions, {missionInfo, msg::sMissionInfo::kMissionsFieldNumber});
}

void MissionMgr::Update(const Shared<msg::sMissionUpdate>& missionUpdate) {
    mUnlock = missionUpdate->unlock();
    takeInOrder(*mMissions, {missionUpdate, msg::sMissionUpdate::kMissionsFieldNumber});
}

bool MissionMgr::CheckHero(int32_t heroId) const {
    return std::any_of(mMissions->begin(), mMissions->end(), [&](const Shared<MissionData>& mission) {
        return std::count(mission->mRoleIds->begin(), mission->mRoleIds->end(), heroId) > 0;
    });
}

static Define<MissionData> missionData("MissionData", {
    {"mUid", &MissionData::mUid},
    {"mRoleIds", &MissionData::mRoleIds},
    {"mTime", &MissionData::mTime},
    {"Init", &MissionData::Init},
    {"Update", &MissionData::Update},
    {"IsWait", &MissionData::IsWait},
    {"IsIng", &MissionData::IsIng},
    {"isFinish", &MissionData::isFinish},
});
static Define<MissionMgr> missionMgr("MissionMgr", {
    {"GetInstance", getter(&MissionMgr::GetInstance)},
    {"mUnlock", &MissionMgr::mUnlock},
    {"mMissions", &MissionMgr::mMissions},
    {"Init", &MissionMgr::Init},
    {"Update", &MissionMgr::Update},
    {"GetMissions", &MissionMgr::GetMissions},
    {"CheckHero", &MissionMgr::CheckHero},
});
