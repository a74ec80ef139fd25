-- The lobby: the way to every other screen, with a mark on those where something waits.
local Gear = require "lib.gear"
local Guide = require "lib.guide"
local Items = require "lib.items"
local News = require "lib.news"
local Places = require "lib.places"
local Screen = require "lib.screen"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Heroes = require "screens.heroes"
local Relics = require "screens.relics"
local Shop = require "screens.shop"
local Wishes = require "screens.wishes"

local Lobby = Screen:new{component = "lobby/Lobby", stage = "island", events = {
    "UpdateActor", "TaskUpdate", "UpdateSign", "UpdateSevenActivity", "UpdateMails", "FarmUpdate", "RelicUpdate",
    "GuideUpdate",
}}

-- Each place: the page behind it, the tab that it opens, and what waits there: a number, or just that something does.
local places = {
    tasks = {page = "tasks", waits = function()
        local tasks = TaskMgr.GetInstance
        return tasks:GetDaliyRewards().Count + tasks:GetOneTimeRewards().Count
    end},
    sign = {page = "sign"},
    seven = {page = "seven"},
    mail = {page = "mail"},
    alchemy = {page = "alchemy"},
    farm = {page = "farm"},
    relics = {page = "relics", waits = function() return Relics.next() ~= nil end},
    wishes = {page = "wishes", waits = function() return Wishes.isFree() end},
    heroes = {page = "heroes", waits = function()
        return Heroes:waits(Heroes.Pills) or Heroes:waits(Heroes.All)
    end},
    gear = {page = "gear", waits = function()
        local player = PlayerDataMgr.GetInstance
        return player:CheckCanEquip() or player.mCurHero ~= nil and Gear.better(player.mCurHero) ~= nil
    end},
    bag = {page = "bag"},
    meridians = {page = "heroes", tab = Heroes.Meridians, waits = function() return Heroes:waits(Heroes.Meridians) end},
    shop = {page = "shop", waits = function() return Shop:hasGift() end},
    realms = {page = "realms"},
}
-- The same for what needs no name.
local others = {
    settings = {page = "settings"},
    profile = {page = "heroes"},
    stamina = {page = "shop", tab = 5},
    coins = {page = "shop", tab = 5},
    stones = {page = "shop", tab = 6},
}

function Lobby:open()
    for _, known in ipairs{places, others} do
        for name, place in pairs(known) do
            self.ui:GetChild(name).onClick:Add(function() Places.go(place.page, place.tab) end)
        end
    end
    for name in pairs(News) do
        self.ui:GetChild("news_" .. name).onClick:Add(function() Places.go(places[name].page) end)
    end
    self.ui:GetChild("guide").onClick:Add(Guide.go)
    Shop:askForOffers()
    self:every(10, function() self:changed() end)  -- herbs get ripe and cultivation gathers while he looks on
end

local function mark(waiting)
    if type(waiting) == "number" then return {badge = waiting > 0 and Text.number(waiting) or ""} end
    return {dot = waiting}
end

function Lobby:refresh()
    local player = PlayerDataMgr.GetInstance
    local hero = player.mCurHero and player.mCurHero.mCfg  -- a server may know more heroes and animals than these tables
    local animal = HeadConfig.GetInstance:GetConfigItem(player.mHeadId)
    local needed = CityExpConfig.GetInstance:GetConfigItem(player.mFortLv)
    self.ui:Fill{
        profile = {title = player.mName, level = Text.say("fort_level", player.mFortLv),
                   portrait = hero and Items.face(hero) or "", animal = animal and Items.picture(animal.resId) or "",
                   bar = needed and needed.exp > 0 and player.mFortExp / needed.exp or 1},
        stamina = {label = Text.number(player.mPowerNum)},
        coins = {label = Text.number(player.mManaAir)},
        stones = {label = Text.number(player.mManaStone)},
    }
    for name, place in pairs(places) do
        local element = self.ui:GetChild(name)
        element.text = Text.say(name)
        local isClosed = Places.closed(place.page) ~= nil
        if element:GetController("closed") then element:Fill{closed = isClosed} end
        if place.waits then element:Fill(mark(not isClosed and place.waits())) end
        if News[name] then
            local news = not isClosed and News[name]() or nil
            self.ui:GetChild("news_" .. name):Fill{visible = news ~= nil, label = news or ""}
        end
    end
    local realm = player.mDungeonLst.Count > 0 and player.mDungeonLst[player:GetDungeonMapIndex()]
    if realm and realm.mCfg then
        self.ui:Fill{realms = {text = Text.say("enter_realm"),
                               detail = ("%d · %s"):format(realm.mCfg.cost, Text.of(realm.mCfg.name))}}
    end
    local next = Guide.next()
    self.ui:Fill{guide = {visible = next ~= nil, label = next and next.text or ""}}
    if hero then Stage.stand("island", hero) end
    Places.tellNews()
end

return Lobby
