#pragma once
#include "foundation/singleton.h"
#include "lobby/record_pointers.h"
#include "platform/value.h"

namespace msg {
class pGift;
class pItem;
class pPay;
class sRaffleInfo;
class sRaffleUpdate;
class sShopInfo;
class sShopUpdate;
class sSignInfo;
}  // namespace msg

/// The parcels (`pGift`) and purchases of the shop, stored as the server's records.
class ShopMgr : public SingletonBase<ShopMgr> {
   public:
    OrderedMap<int32_t, NonNullPtr<msg::pGift>> mGifts;
    OrderedMap<int32_t, NonNullPtr<msg::pPay>> mPays;
    ListOf<msg::pItem> mUpItems;                // set by scripts through the two `Raffle` functions
    std::shared_ptr<msg::sSignInfo> mSignInfo;  // used by scripts only

    void InitData(const NonNullPtr<msg::sShopInfo>& info);
    void Update(const NonNullPtr<msg::sShopUpdate>& update);
    void InitRaffleData(const NonNullPtr<msg::sRaffleInfo>& info);
    void UpdateRaffleData(const NonNullPtr<msg::sRaffleUpdate>& update);
    std::vector<NonNullPtr<msg::pGift>> GetGifts() const;  ///< only those that have not expired
    std::shared_ptr<msg::pPay> GetPayById(int32_t id) const;
    std::vector<NonNullPtr<msg::pPay>> GetPays() const;
    std::vector<NonNullPtr<msg::pPay>> GetAds() const;  ///< paid by watching an advertisement; sorted by id
    bool CheckPayUnlock(int32_t id) const;
};
