#include "server/features.h"

namespace server {

/// Claims the reward of the task `id`, or with id 0 the main reward `stage`, which counts from 1.
static void claimReward(AccountContext& context, const msg::cSevenGetReward& request, msg::sSevenGetReward& reply) {
    msg::sSevenInfo& seven = *context.account.mutable_seven();
    require(context.now < seven.endtime(), eResult::Fail);
    if (request.id() != 0) {
        msg::pTask& task = requireRecord(seven.mutable_tasks(), &msg::pTask::id, request.id());
        require(context.tables.sevenTasks.GetConfigItem(task.id())->type <= seven.day(), eResult::Fail);
        *reply.mutable_items() = claimTask(context, task);
        seven.set_maincurrent(seven.maincurrent() + 1);
        return;
    }
    const int32_t index = request.stage() - 1;
    require(index >= 0 && index < seven.mainstate_size() && seven.mainstate(index) == Complete, eResult::Fail);
    seven.set_mainstate(index, Claimed);
    Items reward;
    *reward.Add() = seven.mainreward(index);
    *reply.mutable_items() = grant(context, reward);
}

static void updateSeven(AccountContext& context) {
    msg::sSevenInfo& seven = *context.account.mutable_seven();
    context.account.set_created(std::min(context.account.created(), context.now));  // later if the clock was ahead
    const int64_t first = context.account.created() / Day;
    seven.set_day(static_cast<int32_t>(context.now / Day - first + 1));
    seven.set_endtime((first + 7) * Day);
    Records<Goal> goals = context.tables.offers.seventasks();
    for (Goal& goal : goals)
        tryRun("NewPlayerTaskConfig, row " + std::to_string(goal.task()) + ", column reward", [&] {
            *goal.mutable_reward() = parseItems(context.tables.sevenTasks.GetConfigItem(goal.task())->reward);
        });
    updateTasks(context, seven.mutable_tasks(), goals);
    seven.clear_mainreward();
    for (int i = 0; i < context.tables.offers.sevenstages_size(); ++i) {
        const Stage& stage = context.tables.offers.sevenstages(i);
        if (i == seven.mainstate_size()) seven.add_mainstate(Running);
        *seven.add_mainreward() = stage.reward();
        if (seven.mainstate(i) == Running && seven.maincurrent() >= stage.tasks()) seven.set_mainstate(i, Complete);
    }
}

const Feature SevenDays{updateSeven, [](RequestHandlers& handlers) { handlers.add(messageID::CsevenGetReward, claimReward); }};

}  // namespace server
