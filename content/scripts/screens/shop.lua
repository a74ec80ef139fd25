-- Stores with changing goods, parcels for a limited time, supplies, and what comes with purchases.
local Clock = require "lib.clock"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Notice = require "lib.notice"
local Page = require "lib.page"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"

local Shop = Page:new{title = "shop", events = {"UpdateShop", "UpdateStoreData", "UpdatePowerShopInfo"}}
local Stores, Parcels, Supplies, Offers = 3, 4, 5, 6  -- tabs; the first three are stores
local Coins, Stones, Stamina = 2, 1, 5
local CoinsForStone, StaminaAtOnce, PurchasesADay = 100, 60, 5
local Later, Done = 0, 2  -- states of a gift

function Shop:tabs()
    local tabs = {}
    for store = 1, Stores do tabs[store] = Text.of(49100 + store) end
    return List.join(tabs, {Text.say("parcels"), Text.say("supplies"),
                            {label = Text.say("offers"), dot = self:hasGift()}})
end

function Shop:open(tab)
    Page.open(self, tab)
    Server.send("PowerShopInfo", {}, function() end)
    Server.listen("PayActivityUpdate", function()
        if self.ui then self:askForOffers() end
    end)
end

--- No part of the program keeps these, so the page does, from the moment on in which the lobby opens.
function Shop:askForOffers()
    Server.send("PayActivityList", {}, function(offers)
        self.offers = offers
        Screen.refreshSeen()
    end)
end

function Shop:showThings(goods)
    Kit.list(self.lists:GetChild("list"), goods, function(cell, offer)
        local item = Kit.item(offer.item)
        cell:Fill{cell = item, quality = item.quality, title = offer.name, effect = offer.text}
        if offer.about then cell:Fill{about = offer.about} end
        Kit.button(cell:GetChild("buy"), offer.action)
    end, {item = self.tab <= Stores and "ui://halls/Ware" or "ui://halls/Goods", layout = "grid", gap = 16})
end

function Shop:rows(tab)
    if tab == Parcels then return List.of(ShopMgr.GetInstance:GetGifts(), Shop.parcel) end
    if tab == Supplies then return self:supplies() end
    if tab == Offers then return self:gifts() end
    local store = Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    return store and Shop.store(store) or {}
end

-- ------------------------------------------------------------------ stores

function Shop.store(store)
    local level = StoreConfig.GetInstance:GetConfigItem(store.mId).unlock
    local isClosed = level > PlayerDataMgr.GetInstance.mFortLv
    return List.of(store.mItems, function(offer)
        local item = Price.ofItems(offer.items)[1]
        if offer.discount > 0 then item.tag = ("-%d%%"):format(offer.discount) end
        return {
            item = item, name = Items.name(item.id), text = Text.say("left", offer.buyCount), about = Items.about(item.id),
            action = {text = Text.say("buy"), price = Price.ofItems(offer.price),
                      ask = {"NpcStoreBuy", store.mId, offer.id},
                      done = function(reply) Notice.reward(reply.items) end,
                      reason = isClosed and Text.say("from_fort_level", level) or offer.buyCount < 1 and Text.say("sold_out")},
        }
    end)
end

function Shop:foot(tab)
    local store = tab <= Stores and Game.StoreDataMgr.GetInstance:GetStoreData(tab)
    if not store then return end
    local isFree = store.mNextTimes <= 1
    return {text = Text.say("refreshes", store.mResidueTimes),
            actions = {{text = Text.say("new_goods"), price = not isFree and Price.ofItems(store.refreshCost),
                        ask = {"NpcStoreRefresh", store.mId},
                        reason = store.mResidueTimes < 1 and Text.say("tomorrow")}}}
end

function Shop.parcel(gift)
    return {item = {icon = Items.picture(gift.icon), quality = 3, tag = Text.time(Clock.left(gift.time))},
            name = Text.of(gift.name),
            text = Price.text(Price.ofItems(gift.reward)),
            action = {text = Text.say("buy"), price = Price.ofItems(gift.cost), ask = {"GiftBuy", gift.id},
                      reason = gift.num < 1 and Text.say("sold_out")}}
end

-- ------------------------------------------------------------------ supplies

--- An advertisement that was watched to the end counts as a purchase.
local function watch(id)
    local Watched = 1
    AdsMgr.GetInstance:ShowRewardVideo(function(result)
        if result == Watched then Server.ask("PowerBuy", {id}, function() end) end
    end)
end

function Shop:supplies()
    local player = PlayerDataMgr.GetInstance
    local function bought() Server.send("PowerShopInfo", {}, function() end) end
    local rows = List.of(PowerConfig.GetInstance.mCfgDict, function(row)
        local isAdvert = row.type == 1
        if isAdvert and AdsMgr.GetInstance.appKey == "" then return end  -- this game has none
        local left = PurchasesADay - (isAdvert and player.mPowerShopAdTimes or player.mPowerShopBuyTimes)
        return {item = {id = Stamina, count = StaminaAtOnce}, name = Items.name(Stamina),
                text = Text.say("times_today", left),
                action = {text = Text.say(isAdvert and "watch" or "buy"), price = Price.ofTable(row.cost),
                          reason = left < 1 and Text.say("tomorrow"),
                          ask = {"PowerBuy", row.id}, done = bought,
                          act = isAdvert and function() watch(row.id) end}}
    end)
    for _, stones in ipairs{1, 10, 50} do
        rows[#rows + 1] = {item = {id = Coins, count = CoinsForStone * stones}, name = Items.name(Coins),
                           text = Text.say("exchange"),
                           action = {text = Text.say("buy"), price = {{id = Stones, count = stones}},
                                     ask = {"ExchangeMana", stones}}}
    end
    return rows
end

-- ------------------------------------------------------------------ gifts that come with visits and purchases

--- A gift, and what it is for.
local function gift(text, items, action)
    local reward = Price.ofItems(items)
    action.text = Text.say("claim")
    return {item = reward[1], name = Items.name(reward[1].id), text = text, action = action}
end

function Shop:gifts()
    if not self.offers then return {} end
    local function taken(reply) Notice.reward(reply.items) end
    local rows = {}
    for _, offer in pairs(self.offers.activites1) do
        for day, items in ipairs(Clock.left(offer.time) > 0 and {offer.day1, offer.day2, offer.day3} or {}) do
            local state = offer.state[day - 1]
            rows[#rows + 1] = gift(Text.say("day", day), items, {
                reason = state == Later and Text.say("not_earned"), over = state == Done and Text.say("done"),
                send = {"PayActivity1Get", {id = offer.id, day = day}}, done = taken})
        end
    end
    for _, offer in pairs(self.offers.activites2) do  -- it comes by letter
        if Clock.left(offer.time) > 0 then
            rows[#rows + 1] = gift(Text.say("first_purchase"), offer.reward, {reason = Text.say("purchases", 1)})
        end
    end
    for _, offer in pairs(self.offers.activites3) do
        rows[#rows + 1] = gift(Text.say("thanks"), offer.reward, {
            over = offer.isGet ~= 0 and Text.say("done"),
            reason = offer.payCount > 0 and Text.say("purchases", offer.payCount),
            send = {"PayActivity3Get", {id = offer.id}}, done = taken})
    end
    return rows
end

function Shop:hasGift()
    return List.find(self:gifts(), function(row) return Kit.isOpen(row.action) end) ~= nil
end

return Shop
