#include "server/features.h"

namespace server {

/// `id` names a task; with id 0, `stage` names one of the main rewards, from 1 on.
static void getReward(Turn& turn, const msg::cSevenGetReward& request, msg::sSevenGetReward& reply) {
    msg::sSevenInfo& seven = *turn.account.mutable_seven();
    require(turn.now < seven.endtime(), eResult::Fail);
    if (request.id() != 0) {
        msg::pTask& task = recordOf(seven.mutable_tasks(), &msg::pTask::id, request.id());
        require(turn.tables.sevenTasks.GetConfigItem(task.id())->type <= seven.day(), eResult::Fail);
        *reply.mutable_items() = claim(turn, task);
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

static void settleSeven(Turn& turn) {
    msg::sSevenInfo& seven = *turn.account.mutable_seven();
    const int64_t first = turn.account.created() / Day;
    seven.set_day(static_cast<int32_t>(turn.now / Day - first + 1));
    seven.set_endtime((first + 7) * Day);
    for (const Goal& goal : turn.tables.offers.seventasks())
        settleTask(turn, seven.mutable_tasks(), goal, itemsOf(turn.tables.sevenTasks.GetConfigItem(goal.task())->reward));
    for (int i = 0; i < turn.tables.offers.sevenstages_size(); ++i) {
        const Stage& stage = turn.tables.offers.sevenstages(i);
        if (i == seven.mainreward_size()) {
            *seven.add_mainreward() = stage.reward();
            seven.add_mainstate(Running);
        }
        if (seven.mainstate(i) == Running && seven.maincurrent() >= stage.tasks()) seven.set_mainstate(i, Complete);
    }
}

const Feature Seven{settleSeven, [](Rules& rules) { rules.on(messageID::CsevenGetReward, getReward); }};

}  // namespace server
