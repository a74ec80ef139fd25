#include "server/features.h"

namespace server {
namespace {

void buyGift(Turn& turn, const msg::cGiftBuy& request, msg::sGiftBuy& reply) {
    msg::pGift& gift = recordOf(turn.account.mutable_shop()->mutable_gifts(), &msg::pGift::id, request.id(),
                                eResult::NotFoundItem);
    require(gift.time() > turn.now && gift.num() > 0, eResult::Fail);
    pay(turn, gift.cost());
    gift.set_num(gift.num() - 1);
    *reply.mutable_items() = grant(turn, gift.reward());
    countPurchase(turn);
}

/// A row of type 1 is an advertisement that was watched, all others are purchases.
void buyPower(Turn& turn, const msg::cPowerBuy& request, msg::sPowerBuy& reply) {
    constexpr int32_t Power = 40, MostADay = 5;
    const auto row = turn.tables.powers.GetConfigItem(request.id());
    require(row.get(), eResult::NotFoundItem);
    const int place = row->type == 1 ? 0 : 1;
    const int32_t used = turn.account.powershop().num(place);
    require(used < MostADay, eResult::LvLimit);
    pay(turn, itemsOf(row->cost));
    turn.account.mutable_powershop()->set_num(place, used + 1);
    *reply.mutable_items() = grant(turn, priceOf(PowerItem, Power));
}

/// `count` mana stones for their worth of mana air.
void buyManaAir(Turn& turn, const msg::cManaAirBuy& request, msg::sManaAirBuy& reply) {
    constexpr int32_t AirForStone = 100;
    pay(turn, timesItems(priceOf(ManaStoneItem, 1), request.count()));
    *reply.mutable_items() = grant(turn, priceOf(ManaAirItem, AirForStone * request.count()));
}

/// Offers last so long from the moment on which the player first sees them; those with `refresh` come again then.
void settleShop(Turn& turn) {
    auto& shop = *turn.account.mutable_shop();
    for (const msg::pGift& offer : turn.tables.offers.gifts()) {
        const bool isNew = !findRecord(shop.gifts(), &msg::pGift::id, offer.id());
        msg::pGift& gift = isNew ? *shop.add_gifts() : recordOf(shop.mutable_gifts(), &msg::pGift::id, offer.id());
        if (!isNew && (gift.time() > turn.now || gift.refresh() == 0)) continue;
        gift = offer;
        gift.set_time(turn.now + offer.time());
    }
    for (const auto& [id, row] : turn.tables.shop.mCfgDict)
        if (!findRecord(shop.pays(), &msg::pPay::id, id)) shop.add_pays()->set_id(id);
    if (turn.newDay || turn.account.powershop().num_size() < 2) {
        turn.account.mutable_powershop()->clear_num();
        for (int i = 0; i < 2; ++i) turn.account.mutable_powershop()->add_num(0);
    }
}

void addShopRules(Rules& rules) {
    rules.on(messageID::CgiftBuy, buyGift);
    rules.on(messageID::CpowerBuy, buyPower);
    rules.on(messageID::CmanaAirBuy, buyManaAir);
}

/// Other goods of the store's own choice, each with its full count.
void stock(Turn& turn, msg::pStore& store) {
    const Store& offer = *findRecord(turn.tables.offers.stores(), &Store::id, store.storeid());
    std::vector<const msg::pStoreItem*> goods;
    for (const msg::pStoreItem& item : offer.goods()) goods.push_back(&item);
    store.clear_items();
    while (!goods.empty() && store.items_size() < offer.shown()) {
        const int32_t at = turn.random.between(0, static_cast<int32_t>(goods.size()) - 1);
        *store.add_items() = *goods[at];
        goods.erase(goods.begin() + at);
    }
}

msg::pStore& storeOf(Turn& turn, int32_t id) {
    return recordOf(turn.account.mutable_stores()->mutable_stores(), &msg::pStore::storeid, id);
}

/// `itemID` names the offer by its own id; `buyCount` tells how often it can still be bought.
void buy(Turn& turn, const msg::cStoreBuy& request, msg::sStoreBuy& reply) {
    msg::pStore& store = storeOf(turn, request.storeid());
    require(turn.account.player().lv() >= turn.tables.stores.GetConfigItem(store.storeid())->unlock, eResult::LvLimit);
    msg::pStoreItem& offer = recordOf(store.mutable_items(), &msg::pStoreItem::id, request.itemid(), eResult::NotFoundItem);
    require(offer.buycount() > 0, eResult::Fail);
    pay(turn, offer.price());
    offer.set_buycount(offer.buycount() - 1);
    *reply.mutable_items() = grant(turn, offer.items());
    countPurchase(turn);
}

/// Every tenth refresh is free.
void refresh(Turn& turn, const msg::cStoreRefresh& request, msg::sStoreRefresh&) {
    constexpr int32_t FreeEvery = 10;
    msg::pStore& store = storeOf(turn, request.storeid());
    require(store.todayrefresh(0) < store.todayrefresh(1), eResult::LvLimit);
    const int32_t made = store.totalrefresh(0) + 1;
    if (made < store.totalrefresh(1)) pay(turn, store.refreshcost());
    store.set_todayrefresh(0, store.todayrefresh(0) + 1);
    store.set_totalrefresh(0, made);
    store.set_totalrefresh(1, (made / FreeEvery + 1) * FreeEvery);
    stock(turn, store);
}

void settleStores(Turn& turn) {
    constexpr int32_t RefreshesADay = 5;
    for (const Store& offer : turn.tables.offers.stores()) {
        auto& stores = *turn.account.mutable_stores();
        const bool isNew = !findRecord(stores.stores(), &msg::pStore::storeid, offer.id());
        if (isNew) {
            msg::pStore& store = *stores.add_stores();
            store.set_storeid(offer.id());
            store.set_autorefresh(24);  // hours, counted from midnight
            for (const int32_t count : {0, RefreshesADay}) store.add_todayrefresh(count);
            for (const int32_t count : {0, 10}) store.add_totalrefresh(count);
            *store.mutable_refreshcost() = offer.refreshcost();
        }
        if (!isNew && !turn.newDay) continue;
        msg::pStore& store = storeOf(turn, offer.id());
        store.set_todayrefresh(0, 0);
        stock(turn, store);
    }
}

void addStoreRules(Rules& rules) {
    rules.on(messageID::CstoreBuy, buy);
    rules.on(messageID::CstoreRefresh, refresh);
}
}  // namespace

const Feature Shop{settleShop, addShopRules};
const Feature Stores{settleStores, addStoreRules};

}  // namespace server
