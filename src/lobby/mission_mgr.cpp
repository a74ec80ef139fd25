/*
 * Tracks the missions and the heroes sent on them. Both messages of the server end in
 * `mergeByIndex`, which fills `mMissions` by position; `Init` empties the list before that,
 * `Update` does not. Whether a mission is under way or finished is not stored but derived from
 * `mTime` and the server's time in `LobbyMessageMgr`, so it can change without a message about
 * missions.
 */
#include "lobby/mission_mgr.h"

#include "lobby/lobby_message_mgr.h"
#include "lobby/record_merger.h"

static constexpr RecordMerger<MissionData, msg::pMission> recordMerger{
    &MissionData::Init, &MissionData::Update, [](const msg::pMission& mission) { return mission.uid(); }};

void MissionData::Init(const NonNullPtr<msg::pMission>& mission) {
    mUid = mission->uid();
    mRoleIds = copyNumbers(mission->roleids());
    mTime = mission->time();
}

// With an `mTime` of 500, a mission is under way while the server's time is 499 and finished from
// 500 on. With an `mTime` of 0 it is not finished, however late it is.
bool MissionData::IsIng() const { return mTime > LobbyMessageMgr::GetInstance().mTime; }
bool MissionData::isFinish() const { return mTime > 0 && !IsIng(); }

/// Merges missions by their position in the server's list.
static void mergeByIndex(std::vector<NonNullPtr<MissionData>>& held, const MessageList& missions) {
    size_t index = 0;
    for (const auto& mission : recordsOf<msg::pMission>(missions)) recordMerger.merge(held, index++, mission);
}

void MissionMgr::Init(const NonNullPtr<msg::sMissionInfo>& missionInfo) {
    mUnlock = missionInfo->unlock();
    // Empties the vector itself instead of replacing it, so a pointer obtained from `GetMissions`
    // shows the new list.
    mMissions->clear();
    mergeByIndex(*mMissions, {missionInfo, msg::sMissionInfo::kMissionsFieldNumber});
}

void MissionMgr::Update(const NonNullPtr<msg::sMissionUpdate>& missionUpdate) {
    mUnlock = missionUpdate->unlock();
    mergeByIndex(*mMissions, {missionUpdate, msg::sMissionUpdate::kMissionsFieldNumber});
}

// Does not look at the time, so the heroes of a finished mission count until the server sends it
// without them.
bool MissionMgr::CheckHero(int32_t heroId) const {
    return std::any_of(mMissions->begin(), mMissions->end(), [&](const NonNullPtr<MissionData>& mission) {
        return std::count(mission->mRoleIds->begin(), mission->mRoleIds->end(), heroId) > 0;
    });
}

static ClassBinding<MissionData> missionData("MissionData", {
    {"mUid", &MissionData::mUid},
    {"mRoleIds", &MissionData::mRoleIds},
    {"mTime", &MissionData::mTime},
    {"Init", &MissionData::Init},
    {"Update", &MissionData::Update},
    {"IsWait", &MissionData::IsWait},
    {"IsIng", &MissionData::IsIng},
    {"isFinish", &MissionData::isFinish},
});
static ClassBinding<MissionMgr> missionMgr("MissionMgr", {
    {"GetInstance", property(&MissionMgr::GetInstance)},
    {"mUnlock", &MissionMgr::mUnlock},
    {"mMissions", &MissionMgr::mMissions},
    {"Init", &MissionMgr::Init},
    {"Update", &MissionMgr::Update},
    {"GetMissions", &MissionMgr::GetMissions},
    {"CheckHero", &MissionMgr::CheckHero},
});
