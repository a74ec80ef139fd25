#include "server/features.h"

namespace server {

static msg::pMission& missionOf(AccountContext& context, int32_t uid) {
    return requireRecord(context.account.mutable_missions()->mutable_missions(), &msg::pMission::uid, uid,
                         eResult::NotFoundMission);
}

static void start(AccountContext& context, const msg::cMissionStart& request, msg::sMissionStart&) {
    msg::pMission& mission = missionOf(context, request.uid());
    require(mission.time() == 0, eResult::AlreadyStartMission);
    const auto row = context.tables.missions.GetConfigItem(mission.uid());
    require(request.roleids_size() == row->heroNumber, eResult::RoleLimit);
    for (const int32_t hero : request.roleids()) {
        require(findRecord(context.account.roles().roles(), &msg::pRole::id, hero), eResult::NotFoundRole);
        for (const msg::pMission& other : context.account.missions().missions())
            require(!std::ranges::count(other.roleids(), hero), eResult::RoleLimit);
        mission.add_roleids(hero);
    }
    mission.set_time(context.now + row->seekTime);
    countTaskProgress(context, Goal::Mission);
}

static void finish(AccountContext& context, const msg::cMissionFinish& request, msg::sMissionFinish& reply) {
    msg::pMission& mission = missionOf(context, request.uid());
    require(mission.time() > 0 && mission.time() <= context.now, eResult::Fail);
    int32_t percent = 100;  // the hero with the highest level determines the reward
    for (const msg::pRole& hero : context.account.roles().roles())
        if (std::ranges::count(mission.roleids(), hero.id()))
            percent = std::max(percent, context.tables.levels.GetConfigItem(hero.lv())->missionVar);
    mission.clear_roleids();
    mission.clear_time();
    Items found;
    if (const Reward* reward = findRecord(context.tables.offers.missions(), &Reward::id, mission.uid()))
        found = reward->items();
    for (msg::pItem& item : found) item.set_num(addClamped(int64_t{item.num()} * percent / 100, 0));
    *reply.mutable_rewards() = grant(context, found);
}

/// Adds missing missions. A mission's uid is the id of its row: each exists once and can be repeated.
static void updateMissions(AccountContext& context) {
    auto& missions = *context.account.mutable_missions();
    for (const auto row : context.tables.missions.rows())
        if (!findRecord(missions.missions(), &msg::pMission::uid, row->id)) missions.add_missions()->set_uid(row->id);
    missions.set_unlock(missions.missions_size());
}

static void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CmissionStart, start);
    handlers.add(messageID::CmissionFinish, finish);
}

const Feature Missions{updateMissions, addHandlers};

}  // namespace server
