#include "server/features.h"

namespace server {
namespace {

template <class Record>
int32_t countIf(const Records<Record>& records, const std::function<bool(const Record&)>& wanted) {
    return static_cast<int32_t>(std::ranges::count_if(records, wanted));
}
template <class Record>
int32_t highest(const Records<Record>& records, const std::function<int32_t(const Record&)>& value) {
    int32_t max = 0;
    for (const Record& record : records) max = std::max(max, value(record));
    return max;
}

/// Computes the progress of goals that depend on the account. Returns `counted` for the others.
int32_t progress(const Account& account, const Goal& goal, const Records<msg::pTask>& list, int32_t counted) {
    const auto& heroes = account.roles().roles();
    const auto highestLevel = [](const Items& items) { return highest<msg::pItem>(items, &msg::pItem::lv); };
    switch (goal.type()) {
        case Goal::Level: return highest<msg::pRole>(heroes, &msg::pRole::lv);
        case Goal::Heroes: return heroes.size();
        case Goal::Worn: return highest<msg::pRole>(heroes, &msg::pRole::equips_size);
        case Goal::Passed: return hasClearedDungeon(account, goal.dungeon());
        case Goal::Plots: return countIf<msg::pFarm>(account.farm().farms(), &msg::pFarm::unlock);
        case Goal::Furnace: return highest<msg::pFurnace>(account.alchemy().furnaces(), &msg::pFurnace::lv);
        case Goal::Relics: return account.relics().relics_size();
        case Goal::Strength: return std::max(highestLevel(account.bag().items()),
                            highest<msg::pRole>(heroes, [&](const msg::pRole& hero) { return highestLevel(hero.equips()); }));
        case Goal::Acupoints: return highest<msg::pRole>(heroes, [](const msg::pRole& hero) {
                return hero.acupoints_size() - static_cast<int32_t>(std::ranges::count(hero.acupoints(), 0));
            });
        case Goal::Tasks: return countIf<msg::pTask>(list, [](const msg::pTask& task) { return task.state() == Claimed; });
        default: return counted;
    }
}

void advance(msg::pTask& task, int32_t current) {
    if (task.state() != Running) return;
    task.set_current(std::min(current, task.total()));
    if (task.current() == task.total()) task.set_state(Complete);
}

void count(Records<msg::pTask>* tasks, const Records<Goal>& goals, Goal::Type type, int32_t times) {
    for (msg::pTask& task : *tasks)
        if (const Goal* goal = findRecord(goals, &Goal::task, task.id()); goal && goal->type() == type)
            advance(task, addClamped(task.current(), times));
}

void claimReward(AccountContext& context, const msg::cTaskGetReward& request, msg::sTaskGetReward& reply) {
    auto& tasks = *context.account.mutable_tasks();
    const bool daily = findRecord(tasks.dailytasks(), &msg::pTask::id, request.id());
    auto* list = daily ? tasks.mutable_dailytasks() : tasks.mutable_onetimetasks();
    *reply.mutable_items() = claimTask(context, requireRecord(list, &msg::pTask::id, request.id()));
}

void update(AccountContext& context) {
    auto& tasks = *context.account.mutable_tasks();
    if (context.newDay)
        for (msg::pTask& task : *tasks.mutable_dailytasks()) {
            task.clear_state();
            task.clear_current();
        }
    Records<Goal> daily, once;
    for (const Goal& goal : context.tables.offers.tasks())
        *(context.tables.tasks.GetConfigItem(goal.task())->type == 0 ? daily : once).Add() = goal;
    updateTasks(context, tasks.mutable_dailytasks(), daily);
    updateTasks(context, tasks.mutable_onetimetasks(), once);
}
}  // namespace

void countTaskProgress(AccountContext& context, Goal::Type type, int32_t times) {
    const Offers& offers = context.tables.offers;
    count(context.account.mutable_tasks()->mutable_dailytasks(), offers.tasks(), type, times);
    count(context.account.mutable_tasks()->mutable_onetimetasks(), offers.tasks(), type, times);
    count(context.account.mutable_seven()->mutable_tasks(), offers.seventasks(), type, times);
}

Items claimTask(AccountContext& context, msg::pTask& task) {
    require(task.state() == Complete, eResult::Fail);
    task.set_state(Claimed);
    return grant(context, task.reward());
}

void updateTasks(const AccountContext& context, Records<msg::pTask>* tasks, const Records<Goal>& goals) {
    Records<msg::pTask> offers;
    for (const Goal& goal : goals) {
        msg::pTask& task = *offers.Add();
        task.set_id(goal.task());
        task.set_total(goal.total());
        *task.mutable_reward() = goal.reward();
    }
    syncWithOffers(tasks, offers, [](msg::pTask& task, const msg::pTask* before) {
        if (!before) return;
        task.set_state(before->state());
        task.set_current(before->current());
    });
    for (int i = 0; i < goals.size(); ++i)
        advance((*tasks)[i], progress(context.account, goals[i], *tasks, (*tasks)[i].current()));
}

const Feature Tasks{update, [](RequestHandlers& handlers) { handlers.add(messageID::CtaskGetReward, claimReward); }};

}  // namespace server
