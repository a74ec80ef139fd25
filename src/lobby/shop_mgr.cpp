/*
 * Stores the gifts and purchases of the shop by id, together with the current raffle items, and
 * filters them for the callers. The first message adds records and later ones replace them, while
 * entries that a message leaves out stay. Expiry and table type are tested when a list is
 * requested, so the maps also hold records that the lists omit.
 */
#include "lobby/shop_mgr.h"

#include "config/tables/shop.h"
#include "lobby/lobby_message_mgr.h"
#include "lobby/record_merger.h"
#include "platform/stable_sort.h"

// An update swaps the stored pointer instead of changing the record, so a caller that kept the
// former record does not see new values.
static constexpr RecordMerger<msg::pGift> giftMerger;
static constexpr RecordMerger<msg::pPay> payMerger;

void ShopMgr::InitData(const NonNullPtr<msg::sShopInfo>& info) {
    giftMerger.merge(mGifts, {info, msg::sShopInfo::kGiftsFieldNumber}, MergeMode::AddNew);
    payMerger.merge(mPays, {info, msg::sShopInfo::kPaysFieldNumber}, MergeMode::AddNew);
}

// A gift can first appear in an update, but a purchase cannot: one whose id is not yet held is
// dropped.
void ShopMgr::Update(const NonNullPtr<msg::sShopUpdate>& update) {
    giftMerger.merge(mGifts, {update, msg::sShopUpdate::kGiftsFieldNumber}, MergeMode::AddOrUpdate);
    payMerger.merge(mPays, {update, msg::sShopUpdate::kPaysFieldNumber}, MergeMode::UpdateExisting);
}

void ShopMgr::InitRaffleData(const NonNullPtr<msg::sRaffleInfo>& info) {
    mUpItems = {info, msg::sRaffleInfo::kUpItemsFieldNumber};
}
// Replaces the whole list, even with an empty one; nothing is merged.
void ShopMgr::UpdateRaffleData(const NonNullPtr<msg::sRaffleUpdate>& update) {
    mUpItems = {update, msg::sRaffleUpdate::kUpItemsFieldNumber};
}

// A gift whose time equals `mTime` is already left out.
std::vector<NonNullPtr<msg::pGift>> ShopMgr::GetGifts() const {
    return filterRecords(mGifts, [](const msg::pGift& gift) { return gift.time() > LobbyMessageMgr::GetInstance().mTime; });
}

std::shared_ptr<msg::pPay> ShopMgr::GetPayById(int32_t id) const { return find(mPays, id); }

std::vector<NonNullPtr<msg::pPay>> ShopMgr::GetPays() const { return valuesOf(mPays); }

// Purchases without a row in the shop table are left out, as their type is unknown.
std::vector<NonNullPtr<msg::pPay>> ShopMgr::GetAds() const {
    auto ads = filterRecords(mPays, [](const msg::pPay& pay) {
        const auto row = ShopConfig::GetInstance().GetConfigItem(pay.id());
        return row && row->type == 2;
    });
    stableSort(ads, [](const auto& a, const auto& b) { return a->id() < b->id(); });
    return ads;
}

// False both for an unknown id and for a time of 0.
bool ShopMgr::CheckPayUnlock(int32_t id) const {
    const auto pay = GetPayById(id);
    return pay && pay->time() > 0;
}

static ClassBinding<ShopMgr> shopMgr("ShopMgr", {
    {"GetInstance", property(&ShopMgr::GetInstance)},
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
