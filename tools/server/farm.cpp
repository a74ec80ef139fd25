/*
 * Lets a player grow crops: plots are unlocked, sown and harvested, and springs are raised in
 * level. The state is in the account's farm record, where a plot with id 0 is empty and its time
 * is the moment from which the plant is ripe. Requested planting and automatic replanting both go
 * through `sow`; gathering and paid ripening both go through `harvest`, which leaves the check of
 * the time to its callers. `update` has to run before the requests, since the handlers look up
 * plots and springs but do not add them.
 */
#include "server/features.h"

namespace server {
namespace {
constexpr int32_t Plots = 24;
constexpr int64_t SecondsPerWater = 600;
constexpr int32_t GrowthSpring = 2;  // its value is how much faster plants grow, in percent

// Returns null if the table has no such level. `raiseSkill` takes that as the highest level
// reached, `springValue` as a value of 0.
const SpringCfgItem* springOf(const AccountContext& context, int32_t type, int32_t level) {
    for (const auto row : context.tables.springs.rows())
        if (row->type == type && row->level == level) return row.get();
    return nullptr;
}
msg::pFarm& plotOf(AccountContext& context, int32_t index) {
    return requireRecord(context.account.mutable_farm()->mutable_farms(), &msg::pFarm::index, index);
}

void unlock(AccountContext& context, const msg::cFarmUnlock& request, msg::sFarmUnlock&) {
    require(request.indexs_size() > 0, eResult::Fail);
    for (const int32_t index : request.indexs()) {
        msg::pFarm& plot = plotOf(context, index);
        const auto row = context.tables.plots.GetConfigItem(index);
        // A plot that is listed twice fails here the second time, because the first pass has
        // already set `unlock`.
        require(plot.unlock() == 0 && row, eResult::Fail);
        pay(context, parseItems(row->cost));
        plot.set_unlock(1);
    }
}

void sow(AccountContext& context, msg::pFarm& plot, int32_t seed) {
    const auto row = context.tables.seeds.GetConfigItem(seed);
    require(bool(row), eResult::NotFoundItem);
    require(context.account.player().lv() >= row->unlock, eResult::LvLimit);
    pay(context, singleItem(seed, 1));
    pay(context, singleItem(WaterItem, row->cost));
    plot.set_id(seed);
    // A value of 25 turns 1000 seconds into 1000 * 100 / 125 = 800. The time is widened to 64 bits
    // before the multiplication, so that the product cannot overflow. Without the spring the value
    // is 0 and the time stays unchanged.
    plot.set_time(context.now + int64_t{row->time} * 100 / (100 + springValue(context, GrowthSpring, 0)));
    countTaskProgress(context, Goal::Plant);
}

void plant(AccountContext& context, const msg::cFarmPlant& request, msg::sFarmPlant&) {
    msg::pFarm& plot = plotOf(context, request.index());
    require(plot.unlock() != 0 && plot.id() == 0, eResult::Fail);
    sow(context, plot, request.id());
}

/// Harvests a plot. With `autoplant` the same seed is planted again if the player has another one and enough water.
Items harvest(AccountContext& context, msg::pFarm& plot) {
    const int32_t seed = plot.id();
    require(seed != 0, eResult::Fail);  // a request may list a plot twice
    const auto row = context.tables.seeds.GetConfigItem(seed);
    const Items crop = grant(context, singleItem(row->iconId, row->produceNumber));
    // The plot is emptied before the replanting, because `sow` writes the same two fields.
    plot.clear_id();
    plot.clear_time();
    // A shortage leaves the plot empty instead of reaching the payments in `sow`. During `ripen`
    // the water for ripening is already paid, so only the rest counts here.
    if (plot.autoplant() != 0 && countOwned(context.account, seed) > 0 && countOwned(context.account, WaterItem) >= row->cost)
        sow(context, plot, seed);
    countTaskProgress(context, Goal::Harvest);
    return crop;
}

void gain(AccountContext& context, const msg::cFarmGain& request, msg::sFarmGain& reply) {
    require(request.indexs_size() > 0, eResult::Fail);
    for (const int32_t index : request.indexs()) {
        msg::pFarm& plot = plotOf(context, index);
        // An empty plot with time 0 passes this check; `harvest` then rejects it because it has no
        // seed.
        require(plot.time() <= context.now, eResult::Fail);
        reply.mutable_rewards()->MergeFrom(harvest(context, plot));
    }
}

/// Spends water to ripen plots and harvests them. A granted request without crops means "not enough water" to clients.
void ripen(AccountContext& context, const msg::cFarmRipening& request, msg::sFarmRipening& reply) {
    require(request.index_size() > 0, eResult::Fail);
    int64_t water = 0;
    for (const int32_t index : request.index()) {
        const msg::pFarm& plot = plotOf(context, index);
        // A repeated index would add the water for its plot twice, although the plant can be
        // harvested only once.
        const bool isNamedOnce = std::ranges::count(request.index(), index) == 1;
        require(isNamedOnce && plot.id() != 0 && plot.time() > context.now, eResult::Fail);
        // Rounds up to whole units of water: 1 second left costs (1 + 599) / 600 = 1, and 601
        // seconds cost 1200 / 600 = 2.
        water += (plot.time() - context.now + SecondsPerWater - 1) / SecondsPerWater;
    }
    if (countOwned(context.account, WaterItem) < water) return;
    // The water for all plots is paid before the first harvest, so that replanting cannot use up
    // what the later plots need.
    pay(context, singleItem(WaterItem, static_cast<int32_t>(water)));
    for (const int32_t index : request.index()) reply.mutable_rewards()->MergeFrom(harvest(context, plotOf(context, index)));
}

void setAuto(AccountContext& context, const msg::cFarmAuto& request, msg::sFarmAuto&) {
    msg::pFarm& plot = plotOf(context, request.index());
    require(plot.unlock() != 0, eResult::Fail);
    // The flag takes effect at the next harvest; setting it does not sow an empty plot.
    plot.set_autoplant(request.autoplant() != 0);
}

void raiseSkill(AccountContext& context, const msg::cFarmSkillUp& request, msg::sFarmSkillUp&) {
    msg::pFarmSkill& skill =
        requireRecord(context.account.mutable_farm()->mutable_farmskills(), &msg::pFarmSkill::type, request.type());
    const SpringCfgItem* next = springOf(context, skill.type(), skill.lv() + 1);
    require(next, eResult::LvLimit);
    pay(context, parseItems(next->cost));
    skill.set_lv(next->level);
}

/// Adds missing plots and springs. Plots without a price are unlocked from the start.
void update(AccountContext& context) {
    auto& farm = *context.account.mutable_farm();
    // Plots are numbered from 1 without gaps, so their count gives the next index: an account with
    // 20 plots gets 21 to 24.
    for (int32_t index = farm.farms_size() + 1; index <= Plots; ++index) {
        const auto row = context.tables.plots.GetConfigItem(index);
        msg::pFarm& plot = *farm.add_farms();
        plot.set_index(index);
        // Only a cost that is present but empty unlocks the plot. Without a row or a cost it stays
        // locked.
        plot.set_unlock(row && row->cost && row->cost->empty());
    }
    // The first row of a type sets the starting level, because later rows of that type find the
    // record just added.
    for (const auto spring : context.tables.springs.rows()) {
        if (findRecord(farm.farmskills(), &msg::pFarmSkill::type, spring->type)) continue;
        msg::pFarmSkill& skill = *farm.add_farmskills();
        skill.set_type(spring->type);
        skill.set_lv(spring->level);
    }
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CfarmUnlock, unlock);
    handlers.add(messageID::CfarmPlant, plant);
    handlers.add(messageID::CfarmGain, gain);
    handlers.add(messageID::CfarmRipening, ripen);
    handlers.add(messageID::CfarmAuto, setAuto);
    handlers.add(messageID::CfarmSkillUp, raiseSkill);
}
}  // namespace

int32_t springValue(const AccountContext& context, int32_t type, size_t index) {
    const msg::pFarmSkill* held = findRecord(context.account.farm().farmskills(), &msg::pFarmSkill::type, type);
    const SpringCfgItem* row = held ? springOf(context, type, held->lv()) : nullptr;
    return row ? row->vars->at(index) : 0;
}

const Feature Farm{update, addHandlers};

}  // namespace server
