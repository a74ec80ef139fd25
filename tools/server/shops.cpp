#include "server/features.h"

namespace server {
namespace {

void buyGift(AccountContext& turn, const msg::cGiftBuy& request, msg::sGiftBuy& reply) {
    msg::pGift& gift =
        requireRecord(turn.account.mutable_shop()->mutable_gifts(), &msg::pGift::id, request.id(), eResult::NotFoundItem);
    require(gift.time() > turn.now && gift.num() > 0, eResult::Fail);
    pay(turn, gift.cost());
    gift.set_num(gift.num() - 1);
    *reply.mutable_items() = grant(turn, gift.reward());
    countPurchase(turn);
}

/// A row of type 1 is an advertisement that was watched, all others are purchases.
void buyPower(AccountContext& turn, const msg::cPowerBuy& request, msg::sPowerBuy& reply) {
    constexpr int32_t Power = 60, MostADay = 5;
    const auto row = turn.tables.powers.GetConfigItem(request.id());
    require(bool(row), eResult::NotFoundItem);
    const int place = row->type == 1 ? 0 : 1;
    const int32_t used = turn.account.powershop().num(place);
    require(used < MostADay, eResult::Fail);
    pay(turn, parseItems(row->cost));
    turn.account.mutable_powershop()->set_num(place, used + 1);
    *reply.mutable_items() = grant(turn, singleItem(PowerItem, Power));
}

/// `count` mana stones for their worth of mana air.
void buyManaAir(AccountContext& turn, const msg::cManaAirBuy& request, msg::sManaAirBuy& reply) {
    constexpr int32_t AirForStone = 100;
    pay(turn, multiplyCounts(singleItem(ManaStoneItem, 1), request.count()));
    *reply.mutable_items() = grant(turn, singleItem(ManaAirItem, AirForStone * request.count()));
}

/// An offer of the shop that lasts, with its place in the profile for the days that are left.
struct Card {
    int32_t offer;
    void (msg::sPlayer::*setDays)(int32_t);
};
constexpr Card Cards[] = {
    {11, &msg::sPlayer::set_smallmonthcard}, {12, &msg::sPlayer::set_bigmonthcard}, {13, &msg::sPlayer::set_signcard}};
const Card* cardOf(int32_t offer) {
    const Card* found = std::ranges::find(Cards, offer, &Card::offer);
    return found == std::end(Cards) ? nullptr : found;
}

/// What a card gives comes by letter, on every day on which he holds it.
void settleCards(AccountContext& turn) {
    for (msg::pPay& pay : *turn.account.mutable_shop()->mutable_pays()) {
        const Card* card = cardOf(pay.id());
        if (!card) continue;
        const int64_t left = std::max<int64_t>(pay.time() - turn.now, 0);
        if (left == 0) pay.clear_time();
        (turn.account.mutable_player()->*card->setDays)(static_cast<int32_t>((left + Day - 1) / Day));
        if (left > 0 && turn.newDay) mailPurchaseGift(turn, parseItems(turn.tables.shop.GetConfigItem(pay.id())->reward));
    }
}

/// Gifts last so long from the moment on which the player first sees them; those with `refresh` come again then.
void settleShop(AccountContext& turn) {
    auto& shop = *turn.account.mutable_shop();
    syncWithOffers(shop.mutable_gifts(), turn.tables.offers.gifts(), [&](msg::pGift& gift, const msg::pGift* before) {
        const bool goesOn = before && (before->time() > turn.now || gift.refresh() == 0);
        gift.set_time(goesOn ? before->time() : turn.now + gift.time());
        if (goesOn) gift.set_num(before->num());
    });
    for (const auto row : turn.tables.shop.rows())
        if (!findRecord(shop.pays(), &msg::pPay::id, row->id)) shop.add_pays()->set_id(row->id);
    settleCards(turn);
    if (turn.newDay || turn.account.powershop().num_size() < 2) {
        turn.account.mutable_powershop()->clear_num();
        for (int i = 0; i < 2; ++i) turn.account.mutable_powershop()->add_num(0);
    }
}

void addShopRules(RequestHandlers& rules) {
    rules.add(messageID::CgiftBuy, buyGift);
    rules.add(messageID::CpowerBuy, buyPower);
    rules.add(messageID::CmanaAirBuy, buyManaAir);
}

/// Other goods of the store's own choice, each with its full count.
void restock(AccountContext& turn, msg::pStore& store) {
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

msg::pStore& requireStore(AccountContext& turn, int32_t id) {
    return requireRecord(turn.account.mutable_stores()->mutable_stores(), &msg::pStore::storeid, id);
}

msg::pStore& requireUnlockedStore(AccountContext& turn, int32_t id) {
    msg::pStore& store = requireStore(turn, id);
    require(turn.account.player().lv() >= turn.tables.stores.GetConfigItem(id)->unlock, eResult::LvLimit);
    return store;
}

/// `itemID` names the offer by its own id; `buyCount` tells how often it can still be bought.
void buy(AccountContext& turn, const msg::cStoreBuy& request, msg::sStoreBuy& reply) {
    msg::pStoreItem& offer = requireRecord(requireUnlockedStore(turn, request.storeid()).mutable_items(), &msg::pStoreItem::id,
                                      request.itemid(), eResult::NotFoundItem);
    require(offer.buycount() > 0, eResult::Fail);
    pay(turn, offer.price());
    offer.set_buycount(offer.buycount() - 1);
    *reply.mutable_items() = grant(turn, offer.items());
    countPurchase(turn);
}

/// Every tenth refresh is free.
void refresh(AccountContext& turn, const msg::cStoreRefresh& request, msg::sStoreRefresh&) {
    constexpr int32_t FreeEvery = 10;
    msg::pStore& store = requireUnlockedStore(turn, request.storeid());
    require(store.todayrefresh(0) < store.todayrefresh(1), eResult::Fail);
    const int32_t made = store.totalrefresh(0) + 1;
    if (made < store.totalrefresh(1)) pay(turn, store.refreshcost());
    store.set_todayrefresh(0, store.todayrefresh(0) + 1);
    store.set_totalrefresh(0, made);
    store.set_totalrefresh(1, (made / FreeEvery + 1) * FreeEvery);
    restock(turn, store);
}

void settleStores(AccountContext& turn) {
    constexpr int32_t RefreshesADay = 5;
    removeIf(turn.account.mutable_stores()->mutable_stores(), [&](const msg::pStore& store) {
        return !findRecord(turn.tables.offers.stores(), &Store::id, store.storeid());
    });
    for (const Store& offer : turn.tables.offers.stores()) {
        auto& stores = *turn.account.mutable_stores();
        const bool isNew = !findRecord(stores.stores(), &msg::pStore::storeid, offer.id());
        if (isNew) {
            msg::pStore& store = *stores.add_stores();
            store.set_storeid(offer.id());
            store.set_autorefresh(24);  // hours, counted from midnight
            for (const int32_t count : {0, RefreshesADay}) store.add_todayrefresh(count);
            for (const int32_t count : {0, 10}) store.add_totalrefresh(count);
        }
        msg::pStore& store = requireStore(turn, offer.id());
        *store.mutable_refreshcost() = offer.refreshcost();
        if (!isNew && !turn.newDay) continue;
        store.set_todayrefresh(0, 0);
        restock(turn, store);
    }
}

void addStoreRules(RequestHandlers& rules) {
    rules.add(messageID::CstoreBuy, buy);
    rules.add(messageID::CstoreRefresh, refresh);
}
}  // namespace

int32_t countActiveCards(const Account& account) {
    const msg::sPlayer& player = account.player();
    return (player.smallmonthcard() > 0) + (player.bigmonthcard() > 0) + (player.signcard() > 0);
}

void completePurchase(AccountContext& turn, int32_t offer) {
    const auto row = turn.tables.shop.GetConfigItem(offer);
    require(bool(row), eResult::NotFoundItem);
    msg::pPay& pay = requireRecord(turn.account.mutable_shop()->mutable_pays(), &msg::pPay::id, offer);
    pay.set_first(1);
    pay.set_num(addClamped(pay.num(), 1));
    if (cardOf(offer)) {
        pay.set_time(std::max(pay.time(), turn.now) + 30 * Day);
        mailPurchaseGift(turn, parseItems(row->reward));
    } else {
        grant(turn, parseItems(row->reward));
    }
    countPurchase(turn);
}

const Feature Shop{settleShop, addShopRules};
const Feature Stores{settleStores, addStoreRules};

}  // namespace server
