// Two features: the shop sells limited gifts, stamina and offers for money; stores sell a changing choice of goods.
#include "server/features.h"

namespace server {
namespace {

void buyGift(AccountContext& context, const msg::cGiftBuy& request, msg::sGiftBuy& reply) {
    msg::pGift& gift =
        requireRecord(context.account.mutable_shop()->mutable_gifts(), &msg::pGift::id, request.id(), eResult::NotFoundItem);
    require(gift.time() > context.now && gift.num() > 0, eResult::Fail);
    pay(context, gift.cost());
    gift.set_num(gift.num() - 1);
    *reply.mutable_items() = grant(context, gift.reward());
    countPurchase(context);
}

/// Sells stamina. Rows of type 1 are paid by watching an advertisement, all others with items.
void buyPower(AccountContext& context, const msg::cPowerBuy& request, msg::sPowerBuy& reply) {
    constexpr int32_t Power = 60, MaxPerDay = 5;
    const auto row = context.tables.powers.GetConfigItem(request.id());
    require(bool(row), eResult::NotFoundItem);
    const int index = row->type == 1 ? 0 : 1;
    const int32_t used = context.account.powershop().num(index);
    require(used < MaxPerDay, eResult::Fail);
    pay(context, parseItems(row->cost));
    context.account.mutable_powershop()->set_num(index, used + 1);
    *reply.mutable_items() = grant(context, singleItem(PowerItem, Power));
    if (row->type != 1) countPurchase(context);
}

/// Exchanges `count` spirit stones for coins.
void buyManaAir(AccountContext& context, const msg::cManaAirBuy& request, msg::sManaAirBuy& reply) {
    constexpr int32_t AirPerStone = 100;
    pay(context, multiplyCounts(singleItem(ManaStoneItem, 1), request.count()));
    *reply.mutable_items() = grant(context, singleItem(ManaAirItem, AirPerStone * request.count()));
    countPurchase(context);
}

/// A card: an offer of the shop that is active for some days.
struct Card {
    int32_t offer;                           ///< id in `ShopConfig`
    void (msg::sPlayer::*setDays)(int32_t);  ///< sets the remaining days in the profile
};
constexpr Card Cards[] = {
    {11, &msg::sPlayer::set_smallmonthcard}, {12, &msg::sPlayer::set_bigmonthcard}, {13, &msg::sPlayer::set_signcard}};
const Card* cardOf(int32_t offer) {
    const Card* found = std::ranges::find(Cards, offer, &Card::offer);
    return found == std::end(Cards) ? nullptr : found;
}

/// Updates the remaining days of the cards, and mails the daily reward of each active one.
void updateCards(AccountContext& context) {
    for (msg::pPay& pay : *context.account.mutable_shop()->mutable_pays()) {
        const Card* card = cardOf(pay.id());
        if (!card) continue;
        const int64_t left = std::max<int64_t>(pay.time() - context.now, 0);
        if (left == 0) pay.clear_time();
        (context.account.mutable_player()->*card->setDays)(static_cast<int32_t>((left + Day - 1) / Day));
        if (left > 0 && context.newDay)
            mailPurchaseGift(context, parseItems(context.tables.shop.GetConfigItem(pay.id())->reward));
    }
}

/// A gift is available for `time` seconds from when the player first sees it. Gifts with `refresh` are then offered again.
void updateShop(AccountContext& context) {
    auto& shop = *context.account.mutable_shop();
    syncWithOffers(shop.mutable_gifts(), context.tables.offers.gifts(), [&](msg::pGift& gift, const msg::pGift* before) {
        const bool isContinued = before && (before->time() > context.now || gift.refresh() == 0);
        gift.set_time(isContinued ? before->time() : context.now + gift.time());
        if (isContinued) gift.set_num(before->num());
    });
    for (const auto row : context.tables.shop.rows())
        if (!findRecord(shop.pays(), &msg::pPay::id, row->id)) shop.add_pays()->set_id(row->id);
    updateCards(context);
    if (context.newDay || context.account.powershop().num_size() < 2) {
        context.account.mutable_powershop()->clear_num();
        for (int i = 0; i < 2; ++i) context.account.mutable_powershop()->add_num(0);
    }
}

void addShopHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CgiftBuy, buyGift);
    handlers.add(messageID::CpowerBuy, buyPower);
    handlers.add(messageID::CmanaAirBuy, buyManaAir);
}

/// Fills the store with a random choice of its goods.
void restock(AccountContext& context, msg::pStore& store) {
    const Store& offer = *findRecord(context.tables.offers.stores(), &Store::id, store.storeid());
    std::vector<const msg::pStoreItem*> goods;
    for (const msg::pStoreItem& item : offer.goods()) goods.push_back(&item);
    store.clear_items();
    while (!goods.empty() && store.items_size() < offer.shown()) {
        const int32_t at = context.random.between(0, static_cast<int32_t>(goods.size()) - 1);
        *store.add_items() = *goods[at];
        goods.erase(goods.begin() + at);
    }
}

msg::pStore& requireStore(AccountContext& context, int32_t id) {
    return requireRecord(context.account.mutable_stores()->mutable_stores(), &msg::pStore::storeid, id);
}

msg::pStore& requireUnlockedStore(AccountContext& context, int32_t id) {
    msg::pStore& store = requireStore(context, id);
    require(context.account.player().lv() >= context.tables.stores.GetConfigItem(id)->unlock, eResult::LvLimit);
    return store;
}

/// Sells an offer of a store. `itemID` is the id of the offer, not of an item; `buyCount` is how often it can still be bought.
void buy(AccountContext& context, const msg::cStoreBuy& request, msg::sStoreBuy& reply) {
    msg::pStoreItem& offer = requireRecord(requireUnlockedStore(context, request.storeid()).mutable_items(), &msg::pStoreItem::id,
                                           request.itemid(), eResult::NotFoundItem);
    require(offer.buycount() > 0, eResult::Fail);
    pay(context, offer.price());
    offer.set_buycount(offer.buycount() - 1);
    *reply.mutable_items() = grant(context, offer.items());
    countPurchase(context);
}

constexpr int32_t FreeRefresh = 10;  // every tenth refresh of a store is free

/// Restocks a store on request.
void refresh(AccountContext& context, const msg::cStoreRefresh& request, msg::sStoreRefresh&) {
    msg::pStore& store = requireUnlockedStore(context, request.storeid());
    require(store.todayrefresh(0) < store.todayrefresh(1), eResult::Fail);
    const int32_t count = store.totalrefresh(0) + 1;
    if (count < store.totalrefresh(1)) pay(context, store.refreshcost());
    store.set_todayrefresh(0, store.todayrefresh(0) + 1);
    store.set_totalrefresh(0, count);
    store.set_totalrefresh(1, (count / FreeRefresh + 1) * FreeRefresh);
    restock(context, store);
}

void updateStores(AccountContext& context) {
    constexpr int32_t RefreshesPerDay = 5;
    removeIf(context.account.mutable_stores()->mutable_stores(), [&](const msg::pStore& store) {
        return !findRecord(context.tables.offers.stores(), &Store::id, store.storeid());
    });
    for (const Store& offer : context.tables.offers.stores()) {
        auto& stores = *context.account.mutable_stores();
        const bool isNew = !findRecord(stores.stores(), &msg::pStore::storeid, offer.id());
        if (isNew) {
            msg::pStore& store = *stores.add_stores();
            store.set_storeid(offer.id());
            store.set_autorefresh(24);  // hours after midnight
            for (const int32_t count : {0, RefreshesPerDay}) store.add_todayrefresh(count);
            for (const int32_t count : {0, FreeRefresh}) store.add_totalrefresh(count);
        }
        msg::pStore& store = requireStore(context, offer.id());
        *store.mutable_refreshcost() = offer.refreshcost();
        if (!isNew && !context.newDay) continue;
        store.set_todayrefresh(0, 0);
        restock(context, store);
    }
}

void addStoreHandlers(RequestHandlers& handlers) {
    handlers.add(messageID::CstoreBuy, buy);
    handlers.add(messageID::CstoreRefresh, refresh);
}
}  // namespace

int32_t countActiveCards(const Account& account) {
    const msg::sPlayer& player = account.player();
    return (player.smallmonthcard() > 0) + (player.bigmonthcard() > 0) + (player.signcard() > 0);
}

void completePurchase(AccountContext& context, int32_t offer) {
    const auto row = context.tables.shop.GetConfigItem(offer);
    require(bool(row), eResult::NotFoundItem);
    msg::pPay& pay = requireRecord(context.account.mutable_shop()->mutable_pays(), &msg::pPay::id, offer);
    pay.set_first(1);
    pay.set_num(addClamped(pay.num(), 1));
    if (cardOf(offer)) {
        pay.set_time(std::max(pay.time(), context.now) + 30 * Day);
        mailPurchaseGift(context, parseItems(row->reward));
    } else {
        grant(context, parseItems(row->reward));
    }
    countPurchase(context);
}

const Feature Shop{updateShop, addShopHandlers};
const Feature Stores{updateStores, addStoreHandlers};

}  // namespace server
