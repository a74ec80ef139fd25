#include "lobby/shop_mgr.h"

#include "config/tables/shop.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/records.h"
#include "platform/stable_sort.h"

static constexpr Records<msg::pGift> gifts;
static constexpr Records<msg::pPay> pays;

void ShopMgr::InitData(const Shared<msg::sShopInfo>& info) {
    gifts.take(mGifts, {info, msg::sShopInfo::kGiftsFieldNumber}, Take::New);
    pays.take(mPays, {info, msg::sShopInfo::kPaysFieldNumber}, Take::New);
}

void ShopMgr::Update(const Shared<msg::sShopUpdate>& update) {
    gifts.take(mGifts, {update, msg::sShopUpdate::kGiftsFieldNumber}, Take::All);
    pays.take(mPays, {update, msg::sShopUpdate::kPaysFieldNumber}, Take::Known);
}

void ShopMgr::InitRaffleData(const Shared<msg::sRaffleInfo>& info) {
    mUpItems = {info, msg::sRaffleInfo::kUpItemsFieldNumber};
}
void ShopMgr::UpdateRaffleData(const Shared<msg::sRaffleUpdate>& update) {
    mUpItems = {update, msg::sRaffleUpdate::kUpItemsFieldNumber};
}

std::vector<Shared<msg::pGift>> ShopMgr::GetGifts() const {
    return pick(mGifts, [](const msg::pGift& gift) { return gift.time() > LobbyMessageMgr::GetInstance().mTime; });
}

std::shared_ptr<msg::pPay> ShopMgr::GetPayById(int32_t id) const { return find(mPays, id); }

std::vector<Shared<msg::pPay>> ShopMgr::GetPays() const {
    return pick(mPays, [](const msg::pPay&) { return true; });
}

std::vector<Shared<msg::pPay>> ShopMgr::GetAds() const {
    auto ads = pick(mPays, [](const msg::pPay& pay) {
        const auto row = ShopConfig::GetInstance().GetConfigItem(pay.id());
        return row && row->type == 2;
    });
    stableSort(ads, [](const auto& a, const auto& b) { return a->id() < b->id(); });
    return ads;
}

bool ShopMgr::CheckPayUnlock(int32_t id) const {
    const auto pay = GetPayById(id);
    return pay && pay->time() > 0;
}

static Define<ShopMgr> shopMgr("ShopMgr", {
    {"GetInstance", getter(&ShopMgr::GetInstance)},
    {"mGifts", &ShopMgr::mGifts},
    {"mPays", &ShopMgr::mPays},
    {"mUpItems", &ShopMgr::mUpItems},
    {"mSignInfo", &ShopMgr::mSignInfo},
    {"InitData", &ShopMgr::InitData},
    {"Update", &ShopMgr::Update},
    {"InitRaffleData", &ShopMgr::InitRaffleData},
    {"UpdateRaffleData", &ShopMgr::UpdateRaffleData},
    {"GetGifts", &ShopMgr::GetGifts},
    {"GetPayById", &ShopMgr::GetPayById},
    {"GetPays", &ShopMgr::GetPays},
    {"GetAds", &ShopMgr::GetAds},
    {"CheckPayUnlock", &ShopMgr::CheckPayUnlock},
});
