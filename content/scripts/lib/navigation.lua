-- The way to the pages. Those behind a building of the city are closed until the player has come far enough.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Navigation = {}
local Level, Realm = 1, 2  -- what a building may wait for
local announced = {}       -- by player: what was open when he was last told

local function hasCleared(realm) return PlayerDataMgr.GetInstance:CheckDungeonUnlock(realm) end
local function realmName(realm) return Text.byId(MapConfig.GetInstance:GetConfigItem(realm).name) end

--- What a building still waits for, as words with their argument. Nothing for an open one.
local function unmetCondition(building)
    for _, condition in pairs(building.unlockCondition_c) do
        local kind, value = condition[0] // 1, condition[1] // 1
        if kind == Level and PlayerDataMgr.GetInstance.mFortLv < value then return "from_fort_level", value end
        if kind == Realm and not hasCleared(value) then return "after_realm", realmName(value) end
    end
end

--- The same for the building of a page, which comes third.
local function findLock(page)
    local building = List.map(CityBuildingConfig.GetInstance.mCfgDict, function(row)
        return row.prefix == page and row or nil
    end)[1]
    if not building then return end
    local word, value = unmetCondition(building)
    return word, value, building
end

--- Why a page cannot be opened yet, as short as buttons need it; nil for an open one.
function Navigation.lockReason(page)
    local word, value = findLock(page)
    return word and Text.get(word, value)
end

--- The same for what waits for one realm, where there is one.
function Navigation.dungeonLockReason(realm)
    return realm > 0 and not hasCleared(realm) and Text.get("after_realm", realmName(realm)) or nil
end

--- Opens a page, or says what will open it.
function Navigation.open(page, ...)
    local word, value, building = findLock(page)
    if not word then return require("screens." .. page):show(...) end
    Dialogs.toast(Text.get("opens_" .. word, Text.get(page), value), Items.iconById(building.unlockIcon))
end

--- A button that leads there.
function Navigation.openAction(page, ...)
    local arguments = {...}
    return {text = Text.get("go_to", Text.get(page)), reason = Navigation.lockReason(page),
            onClick = function() Navigation.open(page, table.unpack(arguments)) end}
end

--- All that is open because of how far he came: its name and picture, and by what it is known in every language.
local function unlockedFeatures()
    return List.concat(List.map(CityBuildingConfig.GetInstance.mCfgDict, function(building)
        return not unmetCondition(building) and {key = building.name, name = Text.get(building.prefix), icon = Items.iconById(building.icon)} or nil
    end), List.map(FurnaceConfig.GetInstance.mCfgDict, function(furnace)
        return hasCleared(furnace.dungeon) and {key = furnace.name, name = Text.byId(furnace.name), icon = Items.iconById(furnace.icon)} or nil
    end), List.map(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        return hasCleared(recipe.dungeon) and {key = recipe.title, name = Text.byId(recipe.title), icon = Items.icon(recipe.produceMinID)} or nil
    end))
end

--- Tells him what has opened since he was last told.
function Navigation.announceUnlocks()
    local player, now, new = PlayerDataMgr.GetInstance.mUid, {}, {}
    for _, thing in ipairs(unlockedFeatures()) do
        now[thing.key] = true
        if announced[player] and not announced[player][thing.key] then new[#new + 1] = thing end
    end
    announced[player] = now
    if #new > 0 then Dialogs.unlocked(new) end
end

return Navigation
