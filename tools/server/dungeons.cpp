#include "config/cell_parser.h"
#include "platform/files/json.h"
#include "server/features.h"

namespace server {
namespace {
// States of a dungeon and of its rewards, as clients know them.
enum Status { Closed, Open, Cleared };
enum RewardState { Waiting, Claimable = 2, Claimed };

msg::pDungeon& dungeonOf(AccountContext& turn, int32_t id) {
    return requireRecord(turn.account.mutable_dungeons()->mutable_dungeons(), &msg::pDungeon::id, id);
}

/// What the map's bosses drop: items that lie on maps as props.
void rollBossLoot(AccountContext& turn, int32_t bosses, Run& run) {
    std::vector<int32_t> items;
    for (const auto prop : turn.tables.props.rows())
        if (turn.tables.items.GetConfigItem(prop->itemId)) items.push_back(prop->itemId);
    for (int32_t i = 0; i < bosses && !items.empty(); ++i)
        run.add_loot(items[turn.random.between(0, static_cast<int32_t>(items.size()) - 1)]);
}

void start(AccountContext& turn, const msg::cDungeonStart& request, msg::sDungeonStart& reply) {
    const msg::pDungeon& dungeon = dungeonOf(turn, request.id());
    require(dungeon.status() != Closed, eResult::DungeonLimit);
    const auto map = turn.tables.maps.GetConfigItem(dungeon.id());
    pay(turn, singleItem(PowerItem, map->cost));
    Run& run = *turn.account.mutable_run();
    run.Clear();
    run.set_map(map->id);
    rollBossLoot(turn, map->bossnum, run);
    *reply.mutable_bossloot() = run.loot();
    for (const auto skill : turn.tables.skills.rows()) reply.add_skills(skill->id);
    countTaskProgress(turn, Goal::Dungeon);
}

void recordFastestRun(AccountContext& turn, const msg::cDungeonEnd& report) {
    const msg::pRole& hero = *findRecord(turn.account.roles().roles(), &msg::pRole::id, turn.account.player().roleid());
    Win* win = nullptr;
    for (Win& old : *turn.account.mutable_wins())
        if (old.map() == report.id()) win = &old;
    if (win && win->time() <= report.time()) return;
    if (!win) win = turn.account.add_wins();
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

/// The tasks that the run brought on, with their progress before and after it.
void addTasks(AccountContext& turn, const msg::sTaskInfo& before, msg::sDungeonEnd& reply) {
    const auto add = [&](const Records<msg::pTask>& old, const Records<msg::pTask>& now) {
        for (const msg::pTask& task : now) {
            const int32_t from = findRecord(old, &msg::pTask::id, task.id())->current();
            if (task.current() == from) continue;
            msg::pDungeonTask& shown = *reply.add_tasks();
            shown.set_id(task.id());
            shown.set_type(turn.tables.tasks.GetConfigItem(task.id())->type);
            for (const int32_t current : {from, task.current()}) shown.add_current(current);
            shown.set_total(task.total());
            *shown.mutable_reward() = task.reward();
        }
    };
    Tasks.update(turn);
    add(before.dailytasks(), turn.account.tasks().dailytasks());
    add(before.onetimetasks(), turn.account.tasks().onetimetasks());
}

/// The bosses that fell, as far as the map has them.
int32_t countKilledBosses(const MapCfgItem& map, const msg::cDungeonEnd& report) {
    column::Objects phases;
    if (map.bossmonsters) parseCell(*map.bossmonsters, phases);
    std::vector<int32_t> there;
    for (const Value& phase : phases ? *phases : Args())
        for (const Value& id : listOf(phase)) there.push_back(toInt(numberOf(id)));
    int32_t fallen = 0;
    for (const int32_t id : report.killbosses())
        if (const auto boss = std::ranges::find(there, id); boss != there.end()) {
            there.erase(boss);
            ++fallen;
        }
    return fallen;
}

/// The client fought the battle, so its word counts, but never for more than the map holds. A second report of the same
/// run, sent again after a lost line, gets the first one's answer.
void end(AccountContext& turn, const msg::cDungeonEnd& report, msg::sDungeonEnd& reply) {
    constexpr int32_t CultivationForBoss = 50, CoinsForBoss = 150, MostRelics = 50, MostKills = 2000;
    constexpr int32_t MostCoins = 100;  // for those who fell before the first boss, one each
    Run& run = *turn.account.mutable_run();
    require(run.map() != 0 && run.map() == report.id(), eResult::Fail);
    if (run.has_end()) {
        reply = run.end();
        return;
    }
    require(report.time() >= 0, eResult::Fail);
    const msg::sTaskInfo tasks = turn.account.tasks();
    msg::pDungeon& dungeon = dungeonOf(turn, report.id());
    const auto map = turn.tables.maps.GetConfigItem(report.id());
    const auto bosses = std::min(countKilledBosses(*map, report), run.loot_size());
    const bool won = bosses > 0 && bosses == run.loot_size();
    for (int i = 0; i < std::min(bosses, dungeon.rewards_size()); ++i)
        if (dungeon.rewards(i) == Waiting) dungeon.set_rewards(i, Claimable);
    if (won) {
        dungeon.set_status(Cleared);
        recordFastestRun(turn, report);
    }

    int64_t kills = std::max(report.killextra(), 0);
    for (const msg::pDungeonSkill& skill : report.skills()) kills += std::max(skill.kill(), 0);

    Items loot;
    for (int i = 0; i < bosses; ++i) *loot.Add() = makeItem(run.loot(i), 1);
    *loot.Add() = makeItem(RelicItem, std::clamp(report.relic(), 0, MostRelics));
    const int32_t rewardFactor = map->cost > 0 ? map->id : 0;  // who trains for nothing takes home what he finds, and no more
    const auto coins = bosses > 0 ? CoinsForBoss * bosses : static_cast<int32_t>(std::min<int64_t>(kills, MostCoins));
    if (coins * rewardFactor > 0) *loot.Add() = makeItem(ManaAirItem, coins * rewardFactor);
    *reply.mutable_items() = grant(turn, loot);

    msg::pRole& hero =
        requireRecord(turn.account.mutable_roles()->mutable_roles(), &msg::pRole::id, turn.account.player().roleid());
    hero.set_exp(addClamped(hero.exp(), CultivationForBoss * rewardFactor * bosses));
    const int32_t exp = map->rewardGet * bosses / std::max(run.loot_size(), 1);
    reply.add_lv(turn.account.player().lv());
    gainExp(turn, exp);
    reply.add_lv(turn.account.player().lv());
    for (const int32_t value : {exp, turn.account.player().exp()}) reply.add_exp(value);
    countTaskProgress(turn, Goal::Kill, static_cast<int32_t>(std::min<int64_t>(kills, MostKills)));
    countTaskProgress(turn, Goal::Boss, bosses);
    addTasks(turn, tasks, reply);
    *run.mutable_end() = reply;
}

/// As often as the hero's attributes allow, and once more for an advertisement.
void revive(AccountContext& turn, const msg::cDungeonRebirth& request, msg::sDungeonRebirth&) {
    constexpr int32_t ForAdvertisement = 1;
    Run& run = *turn.account.mutable_run();
    require(run.map() != 0 && !run.has_end(), eResult::Fail);
    if (request.type() == ForAdvertisement) {
        require(!run.revivedbyad(), eResult::NoRebirth);
        run.set_revivedbyad(true);
        return;
    }
    require(run.revived() < heroAttribute(turn, msg::rebirth), eResult::NoRebirth);
    run.set_revived(run.revived() + 1);
}

void reroll(AccountContext& turn, const msg::cDungeonRefresh&, msg::sDungeonRefresh&) {
    Run& run = *turn.account.mutable_run();
    require(run.map() != 0 && !run.has_end() && run.rerolled() < heroAttribute(turn, msg::reroll), eResult::Fail);
    run.set_rerolled(run.rerolled() + 1);
}

Items claimBossReward(AccountContext& turn, msg::pDungeon& dungeon, int place) {
    const auto map = turn.tables.maps.GetConfigItem(dungeon.id());
    const column::Objects* rewards[] = {&map->reward1, &map->reward2, &map->reward3};
    dungeon.set_rewards(place, Claimed);
    return grant(turn, parseItems(*rewards[place]));
}

/// Rewards are numbered from 1.
void getReward(AccountContext& turn, const msg::cDungeonGetReward& request, msg::sDungeonGetReward& reply) {
    msg::pDungeon& dungeon = dungeonOf(turn, request.id());
    const int32_t place = request.reward() - 1;
    require(place >= 0 && place < dungeon.rewards_size() && dungeon.rewards(place) == Claimable, eResult::Fail);
    *reply.mutable_items() = claimBossReward(turn, dungeon, place);
}

void getAllRewards(AccountContext& turn, const msg::cDungeonGetAllReward&, msg::sDungeonGetAllReward& reply) {
    for (msg::pDungeon& dungeon : *turn.account.mutable_dungeons()->mutable_dungeons())
        for (int place = 0; place < dungeon.rewards_size(); ++place)
            if (dungeon.rewards(place) == Claimable) reply.mutable_items()->MergeFrom(claimBossReward(turn, dungeon, place));
    require(reply.items_size() > 0, eResult::Fail);
}

/// The first dungeon is open, each other one once that before it is passed; those that cost nothing, where one trains, with the second.
void settle(AccountContext& turn) {
    auto& dungeons = *turn.account.mutable_dungeons();
    for (const auto map : turn.tables.maps.rows()) {
        if (findRecord(dungeons.dungeons(), &msg::pDungeon::id, map->id)) continue;
        msg::pDungeon& dungeon = *dungeons.add_dungeons();
        dungeon.set_id(map->id);
        for (int i = 0; i < 3; ++i) dungeon.add_rewards(Waiting);
    }
    const auto isFree = [&](const msg::pDungeon& dungeon) { return turn.tables.maps.GetConfigItem(dungeon.id())->cost == 0; };
    const bool hasBegun = dungeons.dungeons_size() > 0 && dungeons.dungeons(0).status() == Cleared;
    bool open = true;
    for (msg::pDungeon& dungeon : *dungeons.mutable_dungeons()) {
        const bool trains = isFree(dungeon);
        if ((open || (trains && hasBegun)) && dungeon.status() == Closed) dungeon.set_status(Open);
        if (dungeon.status() == Open && (open || !trains)) turn.account.mutable_player()->set_mapid(dungeon.id());
        open = dungeon.status() == Cleared;
    }
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CdungeonStart, start);
    rules.add(messageID::CdungeonEnd, end);
    rules.add(messageID::CdungeonRebirth, revive);
    rules.add(messageID::CdungeonRefresh, reroll);
    rules.add(messageID::CdungeonGetReward, getReward);
    rules.add(messageID::CdungeonGetAllReward, getAllRewards);
}
}  // namespace

bool hasClearedDungeon(const Account& account, int32_t dungeon) {
    const msg::pDungeon* held = findRecord(account.dungeons().dungeons(), &msg::pDungeon::id, dungeon);
    return held && held->status() == Cleared;
}

void unlockDungeon(AccountContext& turn, int32_t dungeon) {
    require(bool(turn.tables.maps.GetConfigItem(dungeon)), eResult::Fail);
    for (msg::pDungeon& before : *turn.account.mutable_dungeons()->mutable_dungeons()) {
        if (before.id() == dungeon) return;
        before.set_status(Cleared);
    }
}

const Feature Dungeons{settle, addRules};

}  // namespace server
