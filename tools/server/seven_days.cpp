#include "server/features.h"

namespace server {

/// `id` names a task; with id 0, `stage` names one of the main rewards, from 1 on.
static void getReward(AccountContext& turn, const msg::cSevenGetReward& request, msg::sSevenGetReward& reply) {
    msg::sSevenInfo& seven = *turn.account.mutable_seven();
    require(turn.now < seven.endtime(), eResult::Fail);
    if (request.id() != 0) {
        msg::pTask& task = requireRecord(seven.mutable_tasks(), &msg::pTask::id, request.id());
        require(turn.tables.sevenTasks.GetConfigItem(task.id())->type <= seven.day(), eResult::Fail);
        *reply.mutable_items() = claimTask(turn, task);
        seven.set_maincurrent(seven.maincurrent() + 1);
        return;
    }
    const int32_t place = request.stage() - 1;
    require(place >= 0 && place < seven.mainstate_size() && seven.mainstate(place) == Complete, eResult::Fail);
    seven.set_mainstate(place, Taken);
    Items reward;
    *reward.Add() = seven.mainreward(place);
    *reply.mutable_items() = grant(turn, reward);
}

static void settleSeven(AccountContext& turn) {
    msg::sSevenInfo& seven = *turn.account.mutable_seven();
    const int64_t first = turn.account.created() / Day;
    seven.set_day(static_cast<int32_t>(turn.now / Day - first + 1));
    seven.set_endtime((first + 7) * Day);
    Records<Goal> goals = turn.tables.offers.seventasks();
    for (Goal& goal : goals)
        *goal.mutable_reward() = parseItems(turn.tables.sevenTasks.GetConfigItem(goal.task())->reward);
    updateTasks(turn, seven.mutable_tasks(), goals);
    seven.clear_mainreward();
    for (int i = 0; i < turn.tables.offers.sevenstages_size(); ++i) {
        const Stage& stage = turn.tables.offers.sevenstages(i);
        if (i == seven.mainstate_size()) seven.add_mainstate(Running);
        *seven.add_mainreward() = stage.reward();
        if (seven.mainstate(i) == Running && seven.maincurrent() >= stage.tasks()) seven.set_mainstate(i, Complete);
    }
}

const Feature Seven{settleSeven, [](RequestHandlers& rules) { rules.add(messageID::CsevenGetReward, getReward); }};

}  // namespace server
