-- Opens pages. Pages with a row in CityBuildingConfig are locked until its conditions are met.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Navigation = {}
local Level, Realm = 1, 2  -- types of conditions
local announced = {}  -- player to set of features that were unlocked when announceUnlocks last ran

local function hasCleared(realm) return PlayerDataMgr.GetInstance:CheckDungeonUnlock(realm) end
local function realmName(realm) return Text.byId(MapConfig.GetInstance:GetConfigItem(realm).name) end

--- Returns the first unmet condition of a building as text key and argument, or nil.
local function unmetCondition(building)
    for _, condition in pairs(building.unlockCondition_c) do
        local kind, value = condition[0] // 1, condition[1] // 1
        if kind == Level and PlayerDataMgr.GetInstance.mFortLv < value then return "from_fort_level", value end
        if kind == Realm and not hasCleared(value) then return "after_realm", realmName(value) end
    end
end

--- Returns the text key, argument and building that lock a page; nil if it is open.
local function findLock(page)
    local building = List.map(CityBuildingConfig.GetInstance.mCfgDict, function(row)
        return row.prefix == page and row or nil
    end)[1]
    if not building then return end
    local word, value = unmetCondition(building)
    return word, value, building
end

--- Returns why a page is locked, in a text that fits on a button, or nil.
function Navigation.lockReason(page)
    local word, value = findLock(page)
    return word and Text.get(word, value)
end

--- Returns why a feature that needs a cleared dungeon is locked, or nil. 0 stands for no dungeon.
function Navigation.dungeonLockReason(realm)
    return realm > 0 and not hasCleared(realm) and Text.get("after_realm", realmName(realm)) or nil
end

--- Opens a page, or shows a toast with its unlock condition.
function Navigation.open(page, ...)
    local word, value, building = findLock(page)
    if not word then return require("screens." .. page):show(...) end
    Dialogs.toast(Text.get("opens_" .. word, Text.get(page), value), Items.iconById(building.unlockIcon))
end

--- Returns a button action that opens a page.
function Navigation.openAction(page, ...)
    local arguments = {...}
    return {text = Text.get("go_to", Text.get(page)), reason = Navigation.lockReason(page),
            onClick = function() Navigation.open(page, table.unpack(arguments)) end}
end

--- Returns all unlocked pages, furnaces and recipes: {key, name, icon}. The key does not depend on the language.
local function unlockedFeatures()
    return List.concat(List.map(CityBuildingConfig.GetInstance.mCfgDict, function(building)
        return not unmetCondition(building) and {key = building.name, name = Text.get(building.prefix), icon = Items.iconById(building.icon)} or nil
    end), List.map(FurnaceConfig.GetInstance.mCfgDict, function(furnace)
        return hasCleared(furnace.dungeon) and {key = furnace.name, name = Text.byId(furnace.name), icon = Items.iconById(furnace.icon)} or nil
    end), List.map(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        return hasCleared(recipe.dungeon) and {key = recipe.title, name = Text.byId(recipe.title), icon = Items.icon(recipe.produceMinID)} or nil
    end))
end

--- Shows the features that were unlocked since the last call. The first call after the start only stores them.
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
