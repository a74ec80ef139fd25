#include "server/features.h"

namespace server {
namespace {
constexpr int32_t ManaFurnace = 2, DoubleFurnace = 4;  // furnaces with a part of their own

const FurnaceLvCfgItem* levelRow(const AccountContext& turn, int32_t furnace, int32_t level) {
    for (const auto row : turn.tables.furnaceLevels.rows())
        if (row->type == furnace && row->level == level) return row.get();
    return nullptr;
}

/// The level rows of the furnaces that the player has opened, by furnace.
std::map<int32_t, const FurnaceLvCfgItem*> openFurnaces(const AccountContext& turn) {
    std::map<int32_t, const FurnaceLvCfgItem*> rows;
    for (const msg::pFurnace& furnace : turn.account.alchemy().furnaces())
        if (hasClearedDungeon(turn.account, turn.tables.furnaces.GetConfigItem(furnace.id())->dungeon))
            if (const auto* row = levelRow(turn, furnace.id(), furnace.lv())) rows[furnace.id()] = row;
    return rows;
}

Items applyDiscount(Items price, int32_t percent) {
    for (msg::pItem& item : price)
        if (item.id() == ManaAirItem) item.set_num(item.num() - item.num() * percent / 100);
    return price;
}

/// How likely each of the recipe's products is: by its own weight and what the furnaces add for its quality.
std::vector<int64_t> weightsOf(const AccountContext& turn, const AlchemyCfgItem& recipe,
                               const std::map<int32_t, const FurnaceLvCfgItem*>& furnaces) {
    std::vector<int64_t> weights(recipe.produceWeight->begin(), recipe.produceWeight->end());
    weights.resize(recipe.produceId->size());
    for (size_t i = 0; i < weights.size(); ++i) {
        const int32_t quality = turn.tables.items.GetConfigItem((*recipe.produceId)[i])->quality;
        for (const auto& [id, row] : furnaces) weights[i] += row->percent->at(quality);
    }
    return weights;
}

void make(AccountContext& turn, const msg::cAlchemyMake& request, msg::sAlchemyMake& reply) {
    constexpr int32_t MostAtOnce = 99;
    const auto recipe = turn.tables.recipes.GetConfigItem(request.id());
    require(bool(recipe), eResult::NotFoundItem);
    require(recipe->dungeon < 1 || hasClearedDungeon(turn.account, recipe->dungeon), eResult::DungeonLimit);
    require(request.num() >= 1 && request.num() <= MostAtOnce, eResult::Fail);
    const auto open = openFurnaces(turn);
    const int32_t saved = open.contains(ManaFurnace) ? open.at(ManaFurnace)->manaCostDown : 0;
    pay(turn, multiplyCounts(applyDiscount(parseItems(recipe->meterial), saved), request.num()));
    int32_t extraChance = 0;  // percent
    if (request.useextra()) {
        pay(turn, multiplyCounts(parseItems(recipe->optionMeterial), request.num()));
        for (const int32_t chance : *recipe->percentMeterial) extraChance += chance;
    }

    const auto base = turn.tables.furnaceLevels.GetConfigItem(1);
    const int32_t doubleChance =
        (base ? base->doublePercet : 0) + (open.contains(DoubleFurnace) ? open.at(DoubleFurnace)->doublePercet : 0);
    const auto weights = weightsOf(turn, *recipe, open);
    Items made, extra;
    for (int32_t i = 0; i < request.num(); ++i) {
        *made.Add() = makeItem((*recipe->produceId)[weightedRandom(turn.random, weights)], 1);
        for (const int32_t chance : {doubleChance, extraChance})
            if (turn.random.between(1, 100) <= chance) *extra.Add() = made[i];
    }
    *reply.mutable_items() = grant(turn, mergeItems(made));
    *reply.mutable_extra() = grant(turn, mergeItems(extra));
    countTaskProgress(turn, Goal::Alchemy, request.num());
}

void levelUp(AccountContext& turn, const msg::cAlchemyFurnaceLvUp& request, msg::sAlchemyFurnaceLvUp&) {
    msg::pFurnace& furnace =
        requireRecord(turn.account.mutable_alchemy()->mutable_furnaces(), &msg::pFurnace::id, request.id());
    require(hasClearedDungeon(turn.account, turn.tables.furnaces.GetConfigItem(furnace.id())->dungeon), eResult::DungeonLimit);
    const FurnaceLvCfgItem* next = levelRow(turn, furnace.id(), furnace.lv() + 1);
    require(next, eResult::LvLimit);
    pay(turn, parseItems(next->costMeterial));
    furnace.set_lv(next->level);
}

void settle(AccountContext& turn) {
    auto& alchemy = *turn.account.mutable_alchemy();
    for (const auto row : turn.tables.furnaces.rows()) {
        if (row->dungeon < 1 || findRecord(alchemy.furnaces(), &msg::pFurnace::id, row->id)) continue;
        msg::pFurnace& furnace = *alchemy.add_furnaces();
        furnace.set_id(row->id);
        furnace.set_lv(1);
    }
}

void addRules(RequestHandlers& rules) {
    rules.add(messageID::CalchemyMake, make);
    rules.add(messageID::CalchemyFurnaceLvUp, levelUp);
}
}  // namespace

const Feature Alchemy{settle, addRules};

}  // namespace server
