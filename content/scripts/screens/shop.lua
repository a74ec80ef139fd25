-- The shop: stores with changing offers, parcels for a limited time, supplies, and gifts for visits and purchases.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local ServerTime = require "lib.server_time"
local subscribe = require "lib.subscribe"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local Shop = Page:new{title = "shop", refreshesEverySecond = true,
                      events = {"UpdateShop", "UpdateStoreData", "UpdatePowerShopInfo"}}
local Stores, Parcels, Supplies, Offers = 3, 4, 5, 6  -- tabs; 1 to 3 are stores
local CoinsForStone, StaminaAtOnce, PurchasesADay = 100, 60, 5
local NotYet, Claimed = 0, 2  -- states of a gift

function Shop:tabs()
    local tabs = {}
    for store = 1, Stores do tabs[store] = Text.byId(49100 + store) end
    return List.concat(tabs, {Text.get("parcels"), Text.get("supplies"),
                              {label = Text.get("offers"), dot = self:hasGift()}})
end

--- Updates how often the player can still buy stamina today.
local function updatePurchases() Server.sendMessage("PowerShopInfo", {}) end

function Shop:onOpen(tab)
    Page.onOpen(self, tab)
    updatePurchases()
end

--- Requests the gifts. The program does not store them, so this page does, also for the lobby's badge.
function Shop:requestOffers()
    Server.sendMessage("PayActivityList", {}, function(offers)
        self.offers = offers or self.offers  -- nil without a reply
        Screen.refreshTop()
    end)
end

subscribe("OpenLoginUI", function() Shop.offers = nil end)  -- another player may sign in
Server.onMessage("PayActivityUpdate", function()
    if SceneMgr.GetInstance.mCurState == ESCENESTATE.LOBBY then Shop:requestOffers() end  -- otherwise the lobby requests them
end)
subscribe("UpdateSign", function()  -- a new day may have begun
    if Shop.ui then updatePurchases() end
end)

function Shop:showEntries(goods)
    Widgets.fillList(self.lists:GetChild("list"), goods, function(cell, offer)
        local item = Widgets.itemFields(offer.item)
        cell:Fill{cell = item, quality = item.quality, title = offer.name, effect = offer.text}
        if offer.about then cell:Fill{about = offer.about} end
        Widgets.fillButton(cell:GetChild("buy"), offer.action)
    end, {item = self.tab <= Stores and "ui://features/OfferCellWithText" or "ui://features/OfferCell",
          layout = "grid", gap = 16})
end

function Shop:rows(tab)
    if tab == Parcels then return List.map(ShopMgr.GetInstance:GetGifts(), Shop.parcelRow) end
    if tab == Supplies then return self:supplyRows() end
    if tab == Offers then return self:giftRows() end
    local store = Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    return store and Shop.storeRows(store) or {}
end

-- ------------------------------------------------------------------ stores

function Shop.storeRows(store)
    local level = StoreConfig.GetInstance:GetConfigItem(store.mId).unlock
    local isClosed = level > PlayerDataMgr.GetInstance.mFortLv
    return List.map(store.mItems, function(offer)
        local item = Price.fromRecords(offer.items)[1]
        if offer.discount > 0 then item.tag = ("-%d%%"):format(offer.discount) end
        return {
            item = item, name = Items.name(item.id), text = Text.get("left", offer.buyCount), about = Items.description(item.id),
            action = {text = Text.get("buy"), price = Price.fromRecords(offer.price),
                      request = {"NpcStoreBuy", store.mId, offer.id},
                      onSuccess = function(reply) Dialogs.rewards(reply.items) end,
                      reason = isClosed and Text.get("from_account_level", level) or offer.buyCount < 1 and Text.get("sold_out")},
        }
    end)
end

function Shop:footer(tab)
    local store = tab <= Stores and Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    if not store then return end
    local isFree = store.mNextTimes <= 1  -- 1: the next restock is free
    return {text = Text.get("refreshes", store.mResidueTimes),
            actions = {{text = Text.get("new_goods"), price = not isFree and Price.fromRecords(store.refreshCost),
                        request = {"NpcStoreRefresh", store.mId},
                        reason = store.mResidueTimes < 1 and Text.get("tomorrow")}}}
end

function Shop.parcelRow(gift)
    return {item = {icon = Items.iconById(gift.icon), quality = 3, tag = Text.time(ServerTime.secondsUntil(gift.time))},
            name = Text.byId(gift.name),
            text = Price.toText(Price.fromRecords(gift.reward)),
            action = {text = Text.get("buy"), price = Price.fromRecords(gift.cost), request = {"GiftBuy", gift.id},
                      reason = gift.num < 1 and Text.get("sold_out")}}
end

-- ------------------------------------------------------------------ supplies

--- Shows an advertisement. Watching it to the end counts as a purchase.
local function watch(id)
    local Watched = 1
    AdsMgr.GetInstance:ShowRewardVideo(function(result)
        if result == Watched then Server.request("PowerBuy", {id}, updatePurchases) end
    end)
end

function Shop:supplyRows()
    local player = PlayerDataMgr.GetInstance
    local rows = List.map(PowerConfig.GetInstance.mCfgDict, function(row)
        local isAdvert = row.type == 1
        if isAdvert and AdsMgr.GetInstance.appKey == "" then return end  -- advertising is disabled
        local left = PurchasesADay - (isAdvert and player.mPowerShopAdTimes or player.mPowerShopBuyTimes)
        return {item = {id = Items.Stamina, count = StaminaAtOnce}, name = Items.name(Items.Stamina),
                text = Text.get("times_today", left),
                action = {text = Text.get(isAdvert and "watch" or "buy"), price = Price.fromCell(row.cost),
                          reason = left < 1 and Text.get("tomorrow"),
                          request = {"PowerBuy", row.id}, onSuccess = updatePurchases,
                          onClick = isAdvert and function() watch(row.id) end}}
    end)
    for _, stones in ipairs{1, 10, 50} do
        rows[#rows + 1] = {item = {id = Items.Coins, count = CoinsForStone * stones}, name = Items.name(Items.Coins),
                           text = Text.get("exchange"),
                           action = {text = Text.get("buy"), price = {{id = Items.Stones, count = stones}},
                                     request = {"ExchangeMana", stones}}}
    end
    return rows
end

-- ------------------------------------------------------------------ gifts for visits and purchases

--- Returns the row of a gift. `text` says what it is for.
local function giftRow(text, items, action)
    local reward = Price.fromRecords(items)
    action.text = Text.get("claim")
    return {item = reward[1], name = Items.name(reward[1].id), text = text, action = action}
end

function Shop:giftRows()
    if not self.offers then return {} end
    local function taken(reply) Dialogs.rewards(reply.items) end
    local rows = {}
    for _, offer in pairs(self.offers.activites1) do
        for day, items in ipairs(ServerTime.secondsUntil(offer.time) > 0 and {offer.day1, offer.day2, offer.day3} or {}) do
            local state = offer.state[day - 1]
            rows[#rows + 1] = giftRow(Text.get("day", day), items, {
                reason = state == NotYet and Text.get("not_earned"), finishedText = state == Claimed and Text.get("done"),
                message = {"PayActivity1Get", {id = offer.id, day = day}}, onSuccess = taken})
        end
    end
    for _, offer in pairs(self.offers.activites2) do  -- the gift for the first purchase arrives by mail
        if ServerTime.secondsUntil(offer.time) > 0 then
            rows[#rows + 1] = giftRow(Text.get("first_purchase"), offer.reward, {reason = Text.get("missing_purchases", 1)})
        end
    end
    for _, offer in pairs(self.offers.activites3) do
        rows[#rows + 1] = giftRow(Text.get("thanks"), offer.reward, {
            finishedText = offer.isGet ~= 0 and Text.get("done"),
            reason = offer.payCount > 0 and Text.get("missing_purchases", offer.payCount),
            message = {"PayActivity3Get", {id = offer.id}}, onSuccess = taken})
    end
    return rows
end

function Shop:hasGift()
    return List.findIndex(self:giftRows(), function(row) return Widgets.isEnabled(row.action) end) ~= nil
end

return Shop
