#include "server/features.h"

namespace server {
namespace {
constexpr int32_t Plots = 24;
constexpr int64_t SecondsForWater = 600;
constexpr int32_t Warmth = 2;  // the spring that lets plants grow faster, in percent

const SpringCfgItem* springOf(const AccountContext& turn, int32_t type, int32_t level) {
    for (const auto row : turn.tables.springs.rows())
        if (row->type == type && row->level == level) return row.get();
    return nullptr;
}
msg::pFarm& plotOf(AccountContext& turn, int32_t index) {
    return requireRecord(turn.account.mutable_farm()->mutable_farms(), &msg::pFarm::index, index);
}

void unlock(AccountContext& turn, const msg::cFarmUnlock& request, msg::sFarmUnlock&) {
    require(request.indexs_size() > 0, eResult::Fail);
    for (const int32_t index : request.indexs()) {
        msg::pFarm& plot = plotOf(turn, index);
        const auto row = turn.tables.plots.GetConfigItem(index);
        require(plot.unlock() == 0 && row, eResult::Fail);
        pay(turn, parseItems(row->cost));
        plot.set_unlock(1);
    }
}

void sow(AccountContext& turn, msg::pFarm& plot, int32_t seed) {
    const auto row = turn.tables.seeds.GetConfigItem(seed);
    require(bool(row), eResult::NotFoundItem);
    require(turn.account.player().lv() >= row->unlock, eResult::LvLimit);
    pay(turn, singleItem(seed, 1));
    pay(turn, singleItem(WaterItem, row->cost));
    plot.set_id(seed);
    plot.set_time(turn.now + int64_t{row->time} * 100 / (100 + springValue(turn, Warmth, 0)));
    countTaskProgress(turn, Goal::Plant);
}

void plant(AccountContext& turn, const msg::cFarmPlant& request, msg::sFarmPlant&) {
    msg::pFarm& plot = plotOf(turn, request.index());
    require(plot.unlock() != 0 && plot.id() == 0, eResult::Fail);
    sow(turn, plot, request.id());
}

/// A plot that plants by itself takes the same seed again while there is another one, and water for it.
Items harvest(AccountContext& turn, msg::pFarm& plot) {
    const int32_t seed = plot.id();
    require(seed != 0, eResult::Fail);  // a list may name a plot twice
    const auto row = turn.tables.seeds.GetConfigItem(seed);
    const Items crop = grant(turn, singleItem(row->iconId, row->produceNumber));
    plot.clear_id();
    plot.clear_time();
    if (plot.autoplant() != 0 && countOwned(turn.account, seed) > 0 && countOwned(turn.account, WaterItem) >= row->cost)
        sow(turn, plot, seed);
    countTaskProgress(turn, Goal::Harvest);
    return crop;
}

void gain(AccountContext& turn, const msg::cFarmGain& request, msg::sFarmGain& reply) {
    require(request.indexs_size() > 0, eResult::Fail);
    for (const int32_t index : request.indexs()) {
        msg::pFarm& plot = plotOf(turn, index);
        require(plot.time() <= turn.now, eResult::Fail);
        reply.mutable_rewards()->MergeFrom(harvest(turn, plot));
    }
}

/// Water ripens and brings the crop in. Clients read an accepted request without a crop as "not enough water".
void ripen(AccountContext& turn, const msg::cFarmRipening& request, msg::sFarmRipening& reply) {
    require(request.index_size() > 0, eResult::Fail);
    int64_t water = 0;
    for (const int32_t index : request.index()) {
        const msg::pFarm& plot = plotOf(turn, index);
        const bool isNamedOnce = std::ranges::count(request.index(), index) == 1;
        require(isNamedOnce && plot.id() != 0 && plot.time() > turn.now, eResult::Fail);
        water += (plot.time() - turn.now + SecondsForWater - 1) / SecondsForWater;
    }
    if (countOwned(turn.account, WaterItem) < water) return;
    pay(turn, singleItem(WaterItem, static_cast<int32_t>(water)));
    for (const int32_t index : request.index()) reply.mutable_rewards()->MergeFrom(harvest(turn, plotOf(turn, index)));
}

void setAuto(AccountContext& turn, const msg::cFarmAuto& request, msg::sFarmAuto&) {
    msg::pFarm& plot = plotOf(turn, request.index());
    require(plot.unlock() != 0, eResult::Fail);
    plot.set_autoplant(request.autoplant() != 0);
}

void raiseSkill(AccountContext& turn, const msg::cFarmSkillUp& request, msg::sFarmSkillUp&) {
    msg::pFarmSkill& skill =
        requireRecord(turn.account.mutable_farm()->mutable_farmskills(), &msg::pFarmSkill::type, request.type());
    const SpringCfgItem* next = springOf(turn, skill.type(), skill.lv() + 1);
    require(next, eResult::LvLimit);
    pay(turn, parseItems(next->cost));
    skill.set_lv(next->level);
}

/// Plots without a price are open from the start.
void settle(AccountContext& turn) {
    auto& farm = *turn.account.mutable_farm();
    for (int32_t index = farm.farms_size() + 1; index <= Plots; ++index) {
        const auto row = turn.tables.plots.GetConfigItem(index);
        msg::pFarm& plot = *farm.add_farms();
        plot.set_index(index);
        plot.set_unlock(row && row->cost && row->cost->empty());
    }
    for (const auto spring : turn.tables.springs.rows()) {
        if (findRecord(farm.farmskills(), &msg::pFarmSkill::type, spring->type)) continue;
        msg::pFarmSkill& skill = *farm.add_farmskills();
        skill.set_type(spring->type);
        skill.set_lv(spring->level);
    }
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CfarmUnlock, unlock);
    rules.add(messageID::CfarmPlant, plant);
    rules.add(messageID::CfarmGain, gain);
    rules.add(messageID::CfarmRipening, ripen);
    rules.add(messageID::CfarmAuto, setAuto);
    rules.add(messageID::CfarmSkillUp, raiseSkill);
}
}  // namespace

int32_t springValue(const AccountContext& turn, int32_t type, size_t place) {
    const msg::pFarmSkill* held = findRecord(turn.account.farm().farmskills(), &msg::pFarmSkill::type, type);
    const SpringCfgItem* row = held ? springOf(turn, type, held->lv()) : nullptr;
    return row ? row->vars->at(place) : 0;
}

const Feature Farm{settle, addRules};

}  // namespace server
