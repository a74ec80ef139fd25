#include "config/cell_parser.h"
#include "platform/files/json.h"
#include "server/features.h"

namespace server {
namespace {
// States of a dungeon and of its rewards: numbers of the protocol.
enum Status { Locked, Open, Cleared };
enum RewardState { NotEarned, Claimable = 2, Claimed };

msg::pDungeon& dungeonOf(AccountContext& context, int32_t id) {
    return requireRecord(context.account.mutable_dungeons()->mutable_dungeons(), &msg::pDungeon::id, id);
}

/// Chooses the item that each boss of the run drops, from those that are pickups on maps.
void rollBossLoot(AccountContext& context, int32_t bosses, Run& run) {
    std::vector<int32_t> items;
    for (const auto prop : context.tables.props.rows())
        if (context.tables.items.GetConfigItem(prop->itemId)) items.push_back(prop->itemId);
    for (int32_t i = 0; i < bosses && !items.empty(); ++i)
        run.add_loot(items[context.random.between(0, static_cast<int32_t>(items.size()) - 1)]);
}

void start(AccountContext& context, const msg::cDungeonStart& request, msg::sDungeonStart& reply) {
    const msg::pDungeon& dungeon = dungeonOf(context, request.id());
    require(dungeon.status() != Locked, eResult::DungeonLimit);
    const auto map = context.tables.maps.GetConfigItem(dungeon.id());
    Run& run = *context.account.mutable_run();
    const bool isPaid = run.map() == map->id && !run.has_end();  // the client could not enter, or was killed in the dungeon
    if (!isPaid) {
        pay(context, singleItem(PowerItem, map->cost));
        countTaskProgress(context, Goal::Dungeon);
    }
    run.Clear();
    run.set_map(map->id);
    rollBossLoot(context, map->bossnum, run);
    *reply.mutable_bossloot() = run.loot();
    const int32_t school = context.tables.heroes.GetConfigItem(context.account.player().roleid())->schtype;
    for (const auto skill : context.tables.skills.rows()) {
        const bool isDashUpgrade = skill->initial && !skill->skillpool;  // one without a school is for all heroes
        if (!isDashUpgrade || skill->sect == 0 || skill->sect == school) reply.add_skills(skill->id);
    }
}

void recordFastestRun(AccountContext& context, const msg::cDungeonEnd& report) {
    const msg::pRole& hero = *findRecord(context.account.roles().roles(), &msg::pRole::id, context.account.player().roleid());
    Win* win = nullptr;
    for (Win& old : *context.account.mutable_wins())
        if (old.map() == report.id()) win = &old;
    if (win && win->time() <= report.time()) return;
    if (!win) win = context.account.add_wins();
    win->set_map(report.id());
    win->set_time(report.time());
    msg::pWinRole& role = *win->mutable_role();
    role.set_id(hero.id());
    role.set_lv(hero.lv());
    role.set_battlelv(report.role().lv());
    *role.mutable_attrs() = hero.attrs();
    *role.mutable_equips() = hero.equips();
    *role.mutable_skills() = report.allskills();
}

/// Adds the tasks that made progress in the run to the reply, with their progress before and after it.
void addTasks(AccountContext& context, const msg::sTaskInfo& before, msg::sDungeonEnd& reply) {
    const auto add = [&](const Records<msg::pTask>& old, const Records<msg::pTask>& now) {
        for (const msg::pTask& task : now) {
            const int32_t from = findRecord(old, &msg::pTask::id, task.id())->current();
            if (task.current() == from) continue;
            msg::pDungeonTask& shown = *reply.add_tasks();
            shown.set_id(task.id());
            shown.set_type(context.tables.tasks.GetConfigItem(task.id())->type);
            for (const int32_t current : {from, task.current()}) shown.add_current(current);
            shown.set_total(task.total());
            *shown.mutable_reward() = task.reward();
        }
    };
    Tasks.update(context);
    add(before.dailytasks(), context.account.tasks().dailytasks());
    add(before.onetimetasks(), context.account.tasks().onetimetasks());
}

/// Returns the ids of the bosses of a map. A cell that cannot be read has none: the content builder reports it, and the player
/// keeps the other rewards of the run.
std::vector<int32_t> bossesOf(const MapCfgItem& map) {
    std::vector<int32_t> bosses;
    try {
        column::Objects phases;
        if (map.bossmonsters) parseCell(*map.bossmonsters, phases);
        for (const Value& phase : phases ? *phases : Args())
            for (const Value& id : listOf(phase)) bosses.push_back(toInt(numberOf(id)));
    } catch (const std::exception&) {}
    return bosses;
}

/// Returns how many of the bosses that the client reports as killed are bosses of this map.
int32_t countKilledBosses(const MapCfgItem& map, const msg::cDungeonEnd& report) {
    std::vector<int32_t> bosses = bossesOf(map);
    int32_t killed = 0;
    for (const int32_t id : report.killbosses())
        if (const auto boss = std::ranges::find(bosses, id); boss != bosses.end()) {
            bosses.erase(boss);
            ++killed;
        }
    return killed;
}

/// Ends a run and grants its rewards. The client simulates the battle, so its report is trusted, but only up to what the map
/// contains. A report that is repeated after a lost connection gets the first reply again.
void end(AccountContext& context, const msg::cDungeonEnd& report, msg::sDungeonEnd& reply) {
    constexpr int32_t HeroExpPerBoss = 50, CoinsPerBoss = 150, MaxRelics = 50, MaxKills = 2000;
    constexpr int32_t MaxCoinsWithoutBoss = 100;  // one for each kill
    Run& run = *context.account.mutable_run();
    require(run.map() != 0 && run.map() == report.id(), eResult::Fail);
    if (run.has_end()) {
        reply = run.end();
        return;
    }
    require(report.time() >= 0, eResult::Fail);
    const msg::sTaskInfo tasks = context.account.tasks();
    msg::pDungeon& dungeon = dungeonOf(context, report.id());
    const auto map = context.tables.maps.GetConfigItem(report.id());
    const auto bosses = std::min(countKilledBosses(*map, report), run.loot_size());
    const bool won = bosses > 0 && bosses == run.loot_size();
    for (int i = 0; i < std::min(bosses, dungeon.rewards_size()); ++i)
        if (dungeon.rewards(i) == NotEarned) dungeon.set_rewards(i, Claimable);
    if (won) {
        dungeon.set_status(Cleared);
        recordFastestRun(context, report);
    }

    int64_t kills = std::max(report.killextra(), 0);
    for (const msg::pDungeonSkill& skill : report.skills()) kills += std::max(skill.kill(), 0);

    Items loot;
    for (int i = 0; i < bosses; ++i) *loot.Add() = makeItem(run.loot(i), 1);
    *loot.Add() = makeItem(RelicItem, std::clamp(report.relic(), 0, MaxRelics));
    const int32_t rewardFactor = map->cost > 0 ? map->id : 0;  // free dungeons, which are for training, give only the loot
    const auto coins = bosses > 0 ? CoinsPerBoss * bosses : static_cast<int32_t>(std::min<int64_t>(kills, MaxCoinsWithoutBoss));
    if (coins * rewardFactor > 0) *loot.Add() = makeItem(ManaAirItem, coins * rewardFactor);
    *reply.mutable_items() = grant(context, loot);

    msg::pRole& hero =
        requireRecord(context.account.mutable_roles()->mutable_roles(), &msg::pRole::id, context.account.player().roleid());
    hero.set_exp(addClamped(hero.exp(), HeroExpPerBoss * rewardFactor * bosses));
    const int32_t exp = map->rewardGet * bosses / std::max(run.loot_size(), 1);
    reply.add_lv(context.account.player().lv());
    gainExp(context, exp);
    reply.add_lv(context.account.player().lv());
    for (const int32_t value : {exp, context.account.player().exp()}) reply.add_exp(value);
    countTaskProgress(context, Goal::Kill, static_cast<int32_t>(std::min<int64_t>(kills, MaxKills)));
    countTaskProgress(context, Goal::Boss, bosses);
    addTasks(context, tasks, reply);
    *run.mutable_end() = reply;
}

/// Revives the hero, as often as the hero's attribute `rebirth` allows, and once more for an advertisement.
void revive(AccountContext& context, const msg::cDungeonRebirth& request, msg::sDungeonRebirth&) {
    constexpr int32_t ByAdvertisement = 1;
    Run& run = *context.account.mutable_run();
    require(run.map() != 0 && !run.has_end(), eResult::Fail);
    if (request.type() == ByAdvertisement) {
        require(!run.revivedbyad(), eResult::NoRebirth);
        run.set_revivedbyad(true);
        return;
    }
    require(run.revived() < heroAttribute(context, msg::rebirth), eResult::NoRebirth);
    run.set_revived(run.revived() + 1);
}

void reroll(AccountContext& context, const msg::cDungeonRefresh&, msg::sDungeonRefresh&) {
    Run& run = *context.account.mutable_run();
    require(run.map() != 0 && !run.has_end() && run.rerolled() < heroAttribute(context, msg::reroll), eResult::Fail);
    run.set_rerolled(run.rerolled() + 1);
}

Items claimBossReward(AccountContext& context, msg::pDungeon& dungeon, int index) {
    const auto map = context.tables.maps.GetConfigItem(dungeon.id());
    const column::Objects* rewards[] = {&map->reward1, &map->reward2, &map->reward3};
    dungeon.set_rewards(index, Claimed);
    return grant(context, parseItems(*rewards[index]));
}

/// Claims the reward of one boss. `reward` counts from 1.
void claimReward(AccountContext& context, const msg::cDungeonGetReward& request, msg::sDungeonGetReward& reply) {
    msg::pDungeon& dungeon = dungeonOf(context, request.id());
    const int32_t index = request.reward() - 1;
    require(index >= 0 && index < dungeon.rewards_size() && dungeon.rewards(index) == Claimable, eResult::Fail);
    *reply.mutable_items() = claimBossReward(context, dungeon, index);
}

void claimAllRewards(AccountContext& context, const msg::cDungeonGetAllReward&, msg::sDungeonGetAllReward& reply) {
    for (msg::pDungeon& dungeon : *context.account.mutable_dungeons()->mutable_dungeons())
        for (int index = 0; index < dungeon.rewards_size(); ++index)
            if (dungeon.rewards(index) == Claimable) reply.mutable_items()->MergeFrom(claimBossReward(context, dungeon, index));
    require(reply.items_size() > 0, eResult::Fail);
}

/// Gives the account a record for each dungeon, in the order of the table.
void addMissingDungeons(AccountContext& context) {
    Records<msg::pDungeon> all;
    for (const auto map : context.tables.maps.rows()) {
        msg::pDungeon& dungeon = *all.Add();
        dungeon.set_id(map->id);
        for (int i = 0; i < 3; ++i) dungeon.add_rewards(NotEarned);
    }
    const auto copyOld = [](msg::pDungeon& dungeon, const msg::pDungeon* before) {
        if (before) dungeon = *before;
    };
    syncWithOffers(context.account.mutable_dungeons()->mutable_dungeons(), all, copyOld);
}

/// Unlocks dungeons: the first one at once, each other one when the one before it is cleared. Dungeons that cost nothing are for
/// training: they are unlocked together with the second one, and those behind them do not wait for them.
void update(AccountContext& context) {
    addMissingDungeons(context);
    auto& dungeons = *context.account.mutable_dungeons()->mutable_dungeons();
    const bool hasClearedFirst = !dungeons.empty() && dungeons[0].status() == Cleared;
    bool isNext = true;  // all dungeons before this one are cleared
    for (msg::pDungeon& dungeon : dungeons) {
        const bool isTraining = context.tables.maps.GetConfigItem(dungeon.id())->cost == 0;
        if ((isNext || (isTraining && hasClearedFirst)) && dungeon.status() == Locked) dungeon.set_status(Open);
        if (dungeon.status() == Open && (isNext || !isTraining)) context.account.mutable_player()->set_mapid(dungeon.id());
        if (!isTraining) isNext = dungeon.status() == Cleared;
    }
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CdungeonStart, start);
    handlers.add(messageID::CdungeonEnd, end);
    handlers.add(messageID::CdungeonRebirth, revive);
    handlers.add(messageID::CdungeonRefresh, reroll);
    handlers.add(messageID::CdungeonGetReward, claimReward);
    handlers.add(messageID::CdungeonGetAllReward, claimAllRewards);
}
}  // namespace

bool hasClearedDungeon(const Account& account, int32_t dungeon) {
    const msg::pDungeon* held = findRecord(account.dungeons().dungeons(), &msg::pDungeon::id, dungeon);
    return held && held->status() == Cleared;
}

void unlockDungeon(AccountContext& context, int32_t dungeon) {
    require(bool(context.tables.maps.GetConfigItem(dungeon)), eResult::Fail);
    for (msg::pDungeon& before : *context.account.mutable_dungeons()->mutable_dungeons()) {
        if (before.id() == dungeon) return;
        before.set_status(Cleared);
    }
}

const Feature Dungeons{update, addHandlers};

}  // namespace server
