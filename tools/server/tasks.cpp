#include "server/features.h"

namespace server {
namespace {

template <class Record>
int32_t countIf(const Records<Record>& records, const std::function<bool(const Record&)>& wanted) {
    return static_cast<int32_t>(std::ranges::count_if(records, wanted));
}
template <class Record>
int32_t best(const Records<Record>& records, const std::function<int32_t(const Record&)>& value) {
    int32_t most = 0;
    for (const Record& record : records) most = std::max(most, value(record));
    return most;
}

/// How far a goal is that the account itself tells; `done` for those that are counted.
int32_t progress(const Account& account, const Goal& goal, const Records<msg::pTask>& list, int32_t done) {
    const auto& heroes = account.roles().roles();
    const auto strength = [](const Items& items) { return best<msg::pItem>(items, &msg::pItem::lv); };
    switch (goal.deed()) {
        case Goal::Level: return best<msg::pRole>(heroes, &msg::pRole::lv);
        case Goal::Heroes: return heroes.size();
        case Goal::Worn: return best<msg::pRole>(heroes, &msg::pRole::equips_size);
        case Goal::Passed: return hasClearedDungeon(account, goal.of());
        case Goal::Plots: return countIf<msg::pFarm>(account.farm().farms(), &msg::pFarm::unlock);
        case Goal::Furnace: return best<msg::pFurnace>(account.alchemy().furnaces(), &msg::pFurnace::lv);
        case Goal::Relics: return account.relics().relics_size();
        case Goal::Strength: return std::max(strength(account.bag().items()),
                            best<msg::pRole>(heroes, [&](const msg::pRole& hero) { return strength(hero.equips()); }));
        case Goal::Acupoints: return best<msg::pRole>(heroes, [](const msg::pRole& hero) {
                return hero.acupoints_size() - static_cast<int32_t>(std::ranges::count(hero.acupoints(), 0));
            });
        case Goal::Tasks: return countIf<msg::pTask>(list, [](const msg::pTask& task) { return task.state() == Taken; });
        default: return done;
    }
}

void advance(msg::pTask& task, int32_t current) {
    if (task.state() != Running) return;
    task.set_current(std::min(current, task.total()));
    if (task.current() == task.total()) task.set_state(Complete);
}

void count(Records<msg::pTask>* tasks, const Records<Goal>& goals, Goal::Deed deed, int32_t times) {
    for (msg::pTask& task : *tasks)
        if (const Goal* goal = findRecord(goals, &Goal::task, task.id()); goal && goal->deed() == deed)
            advance(task, addClamped(task.current(), times));
}

void getReward(AccountContext& turn, const msg::cTaskGetReward& request, msg::sTaskGetReward& reply) {
    auto& tasks = *turn.account.mutable_tasks();
    const bool daily = findRecord(tasks.dailytasks(), &msg::pTask::id, request.id());
    auto* list = daily ? tasks.mutable_dailytasks() : tasks.mutable_onetimetasks();
    *reply.mutable_items() = claimTask(turn, requireRecord(list, &msg::pTask::id, request.id()));
}

void settle(AccountContext& turn) {
    auto& tasks = *turn.account.mutable_tasks();
    if (turn.newDay)
        for (msg::pTask& task : *tasks.mutable_dailytasks()) {
            task.clear_state();
            task.clear_current();
        }
    Records<Goal> daily, once;
    for (const Goal& goal : turn.tables.offers.tasks())
        *(turn.tables.tasks.GetConfigItem(goal.task())->type == 0 ? daily : once).Add() = goal;
    updateTasks(turn, tasks.mutable_dailytasks(), daily);
    updateTasks(turn, tasks.mutable_onetimetasks(), once);
}
}  // namespace

void countTaskProgress(AccountContext& turn, Goal::Deed deed, int32_t times) {
    const Offers& offers = turn.tables.offers;
    count(turn.account.mutable_tasks()->mutable_dailytasks(), offers.tasks(), deed, times);
    count(turn.account.mutable_tasks()->mutable_onetimetasks(), offers.tasks(), deed, times);
    count(turn.account.mutable_seven()->mutable_tasks(), offers.seventasks(), deed, times);
}

Items claimTask(AccountContext& turn, msg::pTask& task) {
    require(task.state() == Complete, eResult::Fail);
    task.set_state(Taken);
    return grant(turn, task.reward());
}

void updateTasks(const AccountContext& turn, Records<msg::pTask>* tasks, const Records<Goal>& goals) {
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
        advance((*tasks)[i], progress(turn.account, goals[i], *tasks, (*tasks)[i].current()));
}

const Feature Tasks{settle, [](RequestHandlers& rules) { rules.add(messageID::CtaskGetReward, getReward); }};

}  // namespace server
