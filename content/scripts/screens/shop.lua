-- Stores with changing goods, parcels for a limited time, supplies, and what comes with purchases.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Shop = Page:new{title = "shop", events = {"UpdateShop", "UpdateStoreData", "UpdatePowerShopInfo"}}
local Stores, Parcels, Supplies, Offers = 3, 4, 5, 6  -- tabs; the first three are stores
local Stamina, Stones, PurchasesADay = 5, 1, 5

function Shop:tabs()
    local tabs = {}
    for store = 1, Stores do tabs[store] = Text.of(49100 + store) end
    return List.join(tabs, {Text.say("parcels"), Text.say("supplies"), Text.say("offers")})
end

function Shop:open(tab)
    Page.open(self, tab)
    Server.send("PowerShopInfo", {}, function() end)
    self:askForOffers()
end

--- No part of the program keeps these, so the page does.
function Shop:askForOffers()
    Server.send("PayActivityList", {}, function(offers)
        self.offers = offers
        if self.ui then self:refresh() end
    end)
end

local function goods(store)
    local closed = StoreConfig.GetInstance:GetConfigItem(store.mId).unlock > PlayerDataMgr.GetInstance.mFortLv
    return List.of(store.mItems, function(offer)
        local item = Price.ofItems(offer.items)[1]
        return {
            item = item, name = Items.name(item.id), text = Text.say("left", offer.buyCount),
            action = {text = Text.say("buy"), price = Price.ofItems(offer.price), ask = {"NpcStoreBuy", store.mId, offer.id},
                      reason = closed and Text.say("from_level", StoreConfig.GetInstance:GetConfigItem(store.mId).unlock)
                          or offer.buyCount < 1 and Text.say("sold_out") or nil,
                      done = function(reply) require("lib.notice").reward(reply.items) end},
        }
    end)
end

local function parcel(gift)
    local reward = Price.ofItems(gift.reward)
    return {item = reward[1], name = Text.of(gift.name), text = Price.text(reward),
            action = {text = Text.say("buy"), price = Price.ofItems(gift.cost), ask = {"GiftBuy", gift.id},
                      reason = gift.num < 1 and Text.say("sold_out") or nil}}
end

local function supplies()
    local rows = List.of(PowerConfig.GetInstance.mCfgDict, function(row)
        local isFree = row.type == 1  -- for watching an advertisement
        local used = PlayerDataMgr.GetInstance[isFree and "mPowerShopAdTimes" or "mPowerShopBuyTimes"]
        return {item = {id = Stamina, count = 60}, name = Items.name(Stamina), text = Text.say("times_today", PurchasesADay - used),
                action = {text = Text.say(isFree and "watch" or "buy"), price = Price.ofTable(row.cost), ask = {"PowerBuy", row.id},
                          reason = used >= PurchasesADay and Text.say("tomorrow") or isFree and Text.say("no_adverts") or nil,
                          done = function() Server.send("PowerShopInfo", {}, function() end) end}}
    end)
    for _, stones in ipairs{1, 10, 50} do
        rows[#rows + 1] = {item = {id = 2, count = 100 * stones}, name = Items.name(2), text = Text.say("exchange"),
                           action = {text = Text.say("buy"), price = {{id = Stones, count = stones}}, ask = {"ExchangeMana", stones}}}
    end
    return rows
end

function Shop:offerRows()
    if not self.offers then return {} end
    local function given(reply)
        require("lib.notice").reward(reply.items)
        self:askForOffers()
    end
    local rows = {}
    for _, offer in pairs(self.offers.activites1) do
        for day, items in ipairs{offer.day1, offer.day2, offer.day3} do
            local reasons = {[0] = Text.say("later"), [2] = Text.say("done")}
            local reward = Price.ofItems(items)
            rows[#rows + 1] = {item = reward[1], name = Text.say("gift_of_day", day), text = Price.text(reward),
                               action = {text = Text.say("claim"), reason = reasons[offer.state[day - 1]],
                                         send = {"PayActivity1Get", {id = offer.id, day = day}}, done = given}}
        end
    end
    for _, offer in pairs(self.offers.activites3) do
        local reward = Price.ofItems(offer.reward)
        rows[#rows + 1] = {item = reward[1], name = Text.say("thanks"), text = Price.text(reward),
                           action = {text = Text.say("claim"), send = {"PayActivity3Get", {id = offer.id}}, done = given,
                                     reason = offer.isGet ~= 0 and Text.say("done")
                                         or offer.payCount > 0 and Text.say("purchases", offer.payCount) or nil}}
    end
    return rows
end

function Shop:rows(tab)
    if tab == Parcels then return List.of(ShopMgr.GetInstance:GetGifts(), parcel) end
    if tab == Supplies then return supplies() end
    if tab == Offers then return self:offerRows() end
    local store = Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    return store and goods(store) or {}
end

function Shop:foot(tab)
    local store = tab <= Stores and Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    if not store then return end
    return {text = Text.say("refreshes", store.mResidueTimes),
            actions = {{text = Text.say("new_goods"), price = store.mNextTimes > 1 and Price.ofItems(store.refreshCost) or nil,
                      reason = store.mResidueTimes < 1 and Text.say("tomorrow") or nil, ask = {"NpcStoreRefresh", store.mId}}}}
end

return Shop
