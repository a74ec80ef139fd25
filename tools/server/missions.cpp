#include "server/features.h"

namespace server {

static msg::pMission& missionOf(AccountContext& turn, int32_t uid) {
    return requireRecord(turn.account.mutable_missions()->mutable_missions(), &msg::pMission::uid, uid,
                    eResult::NotFoundMission);
}

static void start(AccountContext& turn, const msg::cMissionStart& request, msg::sMissionStart&) {
    msg::pMission& mission = missionOf(turn, request.uid());
    require(mission.time() == 0, eResult::AlreadyStartMission);
    const auto row = turn.tables.missions.GetConfigItem(mission.uid());
    require(request.roleids_size() == row->heroNumber, eResult::RoleLimit);
    for (const int32_t hero : request.roleids()) {
        require(findRecord(turn.account.roles().roles(), &msg::pRole::id, hero), eResult::NotFoundRole);
        for (const msg::pMission& other : turn.account.missions().missions())
            require(!std::ranges::count(other.roleids(), hero), eResult::RoleLimit);
        mission.add_roleids(hero);
    }
    mission.set_time(turn.now + row->seekTime);
    countTaskProgress(turn, Goal::Mission);
}

static void finish(AccountContext& turn, const msg::cMissionFinish& request, msg::sMissionFinish& reply) {
    msg::pMission& mission = missionOf(turn, request.uid());
    require(mission.time() > 0 && mission.time() <= turn.now, eResult::Fail);
    int32_t percent = 100;  // the best hero decides what they bring home
    for (const msg::pRole& hero : turn.account.roles().roles())
        if (std::ranges::count(mission.roleids(), hero.id()))
            percent = std::max(percent, turn.tables.levels.GetConfigItem(hero.lv())->missionVar);
    mission.clear_roleids();
    mission.clear_time();
    Items found;
    if (const Reward* reward = findRecord(turn.tables.offers.missions(), &Reward::id, mission.uid()))
        found = reward->items();
    for (msg::pItem& item : found) item.set_num(addClamped(int64_t{item.num()} * percent / 100, 0));
    *reply.mutable_rewards() = grant(turn, found);
}

/// A mission's uid is its row's id: each stands there once and can be started again and again.
static void settleMissions(AccountContext& turn) {
    auto& missions = *turn.account.mutable_missions();
    for (const auto row : turn.tables.missions.rows())
        if (!findRecord(missions.missions(), &msg::pMission::uid, row->id)) missions.add_missions()->set_uid(row->id);
    missions.set_unlock(missions.missions_size());
}

static void addRules(RequestHandlers& rules) {
    rules.add(messageID::CmissionStart, start);
    rules.add(messageID::CmissionFinish, finish);
}

const Feature Missions{settleMissions, addRules};

}  // namespace server
