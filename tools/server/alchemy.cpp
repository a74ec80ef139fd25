#include "server/features.h"

namespace server {
namespace {
constexpr int32_t DiscountFurnace = 2, DoubleFurnace = 4;  // furnaces with a special effect

const FurnaceLvCfgItem* levelRow(const AccountContext& context, int32_t furnace, int32_t level) {
    for (const auto row : context.tables.furnaceLevels.rows())
        if (row->type == furnace && row->level == level) return row.get();
    return nullptr;
}

/// Returns the rows of the unlocked furnaces at their level, by furnace id.
std::map<int32_t, const FurnaceLvCfgItem*> openFurnaces(const AccountContext& context) {
    std::map<int32_t, const FurnaceLvCfgItem*> rows;
    for (const msg::pFurnace& furnace : context.account.alchemy().furnaces())
        if (hasClearedDungeon(context.account, context.tables.furnaces.GetConfigItem(furnace.id())->dungeon))
            if (const auto* row = levelRow(context, furnace.id(), furnace.lv())) rows[furnace.id()] = row;
    return rows;
}

Items applyDiscount(Items price, int32_t percent) {
    for (msg::pItem& item : price)
        if (item.id() == ManaAirItem) item.set_num(item.num() - item.num() * percent / 100);
    return price;
}

/// Returns the weights of the recipe's products. Furnaces add to the weight of each quality.
std::vector<int64_t> weightsOf(const AccountContext& context, const AlchemyCfgItem& recipe,
                               const std::map<int32_t, const FurnaceLvCfgItem*>& furnaces) {
    std::vector<int64_t> weights(recipe.produceWeight->begin(), recipe.produceWeight->end());
    weights.resize(recipe.produceId->size());
    for (size_t i = 0; i < weights.size(); ++i) {
        const int32_t quality = context.tables.items.GetConfigItem((*recipe.produceId)[i])->quality;
        for (const auto& [id, row] : furnaces) weights[i] += row->percent->at(quality);
    }
    return weights;
}

void make(AccountContext& context, const msg::cAlchemyMake& request, msg::sAlchemyMake& reply) {
    constexpr int32_t MaxCount = 99;
    const auto recipe = context.tables.recipes.GetConfigItem(request.id());
    require(bool(recipe), eResult::NotFoundItem);
    require(recipe->dungeon < 1 || hasClearedDungeon(context.account, recipe->dungeon), eResult::DungeonLimit);
    require(request.num() >= 1 && request.num() <= MaxCount, eResult::Fail);
    const auto open = openFurnaces(context);
    const int32_t discount = open.contains(DiscountFurnace) ? open.at(DiscountFurnace)->manaCostDown : 0;
    pay(context, multiplyCounts(applyDiscount(parseItems(recipe->meterial), discount), request.num()));
    int32_t extraChance = 0;  // percent
    if (request.useextra()) {
        pay(context, multiplyCounts(parseItems(recipe->optionMeterial), request.num()));
        for (const int32_t chance : *recipe->percentMeterial) extraChance += chance;
    }

    const auto base = context.tables.furnaceLevels.GetConfigItem(1);  // row 1 applies even if no furnace is unlocked
    const int32_t doubleChance =
        (base ? base->doublePercet : 0) + (open.contains(DoubleFurnace) ? open.at(DoubleFurnace)->doublePercet : 0);
    const auto weights = weightsOf(context, *recipe, open);
    Items products, extraProducts;
    for (int32_t i = 0; i < request.num(); ++i) {
        *products.Add() = makeItem((*recipe->produceId)[weightedRandom(context.random, weights)], 1);
        for (const int32_t chance : {doubleChance, extraChance})
            if (context.random.between(1, 100) <= chance) *extraProducts.Add() = products[i];
    }
    *reply.mutable_items() = grant(context, mergeItems(products));
    *reply.mutable_extra() = grant(context, mergeItems(extraProducts));
    countTaskProgress(context, Goal::Alchemy, request.num());
}

void levelUp(AccountContext& context, const msg::cAlchemyFurnaceLvUp& request, msg::sAlchemyFurnaceLvUp&) {
    msg::pFurnace& furnace =
        requireRecord(context.account.mutable_alchemy()->mutable_furnaces(), &msg::pFurnace::id, request.id());
    const auto row = context.tables.furnaces.GetConfigItem(furnace.id());
    require(hasClearedDungeon(context.account, row->dungeon), eResult::DungeonLimit);
    const FurnaceLvCfgItem* next = levelRow(context, furnace.id(), furnace.lv() + 1);
    require(next, eResult::LvLimit);
    pay(context, parseItems(next->costMeterial));
    furnace.set_lv(next->level);
}

void update(AccountContext& context) {
    auto& alchemy = *context.account.mutable_alchemy();
    for (const auto row : context.tables.furnaces.rows()) {
        if (row->dungeon < 1 || findRecord(alchemy.furnaces(), &msg::pFurnace::id, row->id)) continue;
        msg::pFurnace& furnace = *alchemy.add_furnaces();
        furnace.set_id(row->id);
        furnace.set_lv(1);
    }
}

void addHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CalchemyMake, make);
    handlers.add(messageID::CalchemyFurnaceLvUp, levelUp);
}
}  // namespace

const Feature Alchemy{update, addHandlers};

}  // namespace server
