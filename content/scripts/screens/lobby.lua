-- The lobby: opens all other pages and marks those where something can be done.
local Gear = require "lib.gear"
local Guide = require "lib.guide"
local Items = require "lib.items"
local LobbyBadges = require "lib.lobby_badges"
local Navigation = require "lib.navigation"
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

-- Entry to its page and tab. `pendingCount` returns the number to show on the entry, or whether to show a dot.
local entries = {
    tasks = {page = "tasks", pendingCount = function()
        local tasks = TaskMgr.GetInstance
        return tasks:GetDaliyRewards().Count + tasks:GetOneTimeRewards().Count
    end},
    daily_sign_in = {page = "daily_sign_in"},
    seven_days = {page = "seven_days"},
    mail = {page = "mail"},
    alchemy = {page = "alchemy"},
    farm = {page = "farm"},
    relics = {page = "relics", pendingCount = function() return Relics.findUpgradable() ~= nil end},
    wishes = {page = "wishes", pendingCount = function() return Wishes.isFree() end},
    heroes = {page = "heroes", pendingCount = function()
        return Heroes:hasPendingAction(Heroes.PillTab) or Heroes:hasPendingAction(Heroes.AllHeroesTab)
    end},
    gear = {page = "gear", pendingCount = function()
        local player = PlayerDataMgr.GetInstance
        return player:CheckCanEquip() or player.mCurHero ~= nil and Gear.findUpgrade(player.mCurHero) ~= nil
    end},
    bag = {page = "bag"},
    acupoints = {page = "heroes", tab = Heroes.AcupointTab, pendingCount = function()
        return Heroes:hasPendingAction(Heroes.AcupointTab)
    end},
    shop = {page = "shop", pendingCount = function() return Shop:hasGift() end},
    dungeons = {page = "dungeons"},
}
-- Further elements that open a page.
local shortcuts = {
    settings = {page = "settings"},
    profile = {page = "heroes"},
    stamina = {page = "shop", tab = Items.shopTab[Items.Stamina]},
    coins = {page = "shop", tab = Items.shopTab[Items.Coins]},
    stones = {page = "shop", tab = Items.shopTab[Items.Stones]},
}

function Lobby:onOpen()
    for _, known in ipairs{entries, shortcuts} do
        for name, entry in pairs(known) do
            self.ui:GetChild(name).onClick:Add(function() Navigation.open(entry.page, entry.tab) end)
        end
    end
    for name in pairs(LobbyBadges) do
        self.ui:GetChild("badge_" .. name).onClick:Add(function() Navigation.open(entries[name].page) end)
    end
    self.ui:GetChild("guide").onClick:Add(Guide.openNextGoal)
    Shop:requestOffers()
    self:every(10, function() self:scheduleRefresh() end)  -- crops, stamina and experience change without events
end

function Lobby:onKey(key)
    if key == "Enter" then self.ui:GetChild("dungeons"):Click() end
end

local function badgeFields(pendingCount)
    if type(pendingCount) == "number" then return {badge = pendingCount > 0 and Text.number(pendingCount) or ""} end
    return {dot = pendingCount}
end

function Lobby:refresh()
    local player = PlayerDataMgr.GetInstance
    local hero = player.mCurHero and player.mCurHero.mCfg  -- the server may have heroes and pets that these tables lack
    local pet = HeadConfig.GetInstance:GetConfigItem(player.mHeadId)
    local needed = CityExpConfig.GetInstance:GetConfigItem(player.mFortLv)
    self.ui:Fill{
        profile = {title = player.mName, level = Text.get("account_level", player.mFortLv),
                   portrait = hero and Items.heroPortrait(hero) or "", pet = pet and Items.iconById(pet.resId) or "",
                   bar = needed and needed.exp > 0 and player.mFortExp / needed.exp or 1},
        stamina = {label = Text.number(player.mPowerNum)},
        coins = {label = Text.number(player.mManaAir)},
        stones = {label = Text.number(player.mManaStone)},
    }
    for name, entry in pairs(entries) do
        local element = self.ui:GetChild(name)
        element.text = Text.get(name)
        local isClosed = Navigation.lockReason(entry.page) ~= nil
        if element:GetController("closed") then element:Fill{closed = isClosed} end
        if entry.pendingCount then element:Fill(badgeFields(not isClosed and entry.pendingCount())) end
        if LobbyBadges[name] then
            local badge = not isClosed and LobbyBadges[name]() or nil
            self.ui:GetChild("badge_" .. name):Fill{visible = badge ~= nil, label = badge or ""}
        end
    end
    local dungeon = player.mDungeonLst.Count > 0 and player.mDungeonLst[player:GetDungeonMapIndex()]
    if dungeon and dungeon.mCfg then
        self.ui:Fill{dungeons = {text = Text.get("enter_dungeon"),
                                 detail = ("%d · %s"):format(dungeon.mCfg.cost, Text.byId(dungeon.mCfg.name))}}
    end
    local next = Guide.nextGoal()
    self.ui:Fill{guide = {visible = next ~= nil, label = next and next.text or ""}}
    if hero then Stage.showHero("island", hero) end
    Navigation.announceUnlocks()
end

return Lobby
