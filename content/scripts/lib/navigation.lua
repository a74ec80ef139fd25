-- Opens pages. Pages with a row in CityBuildingConfig are locked until its conditions are met.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Navigation = {}
local Level, Dungeon = 1, 2  -- types of conditions
local announced = {}  -- player to set of features that were unlocked when announceUnlocks last ran

local function hasCleared(dungeon) return PlayerDataMgr.GetInstance:CheckDungeonUnlock(dungeon) end
local function dungeonName(dungeon) return Text.byId(MapConfig.GetInstance:GetConfigItem(dungeon).name) end

--- Returns the first unmet condition of a building as text key and argument, or nil.
local function unmetCondition(building)
    for _, condition in ipairs(List.map(building.unlockCondition_c)) do
        local kind, value = condition[0] // 1, condition[1] // 1
        if kind == Level and PlayerDataMgr.GetInstance.mFortLv < value then return "from_account_level", value end
        if kind == Dungeon and not hasCleared(value) then return "after_dungeon", dungeonName(value) end
    end
end

--- Returns the text key, argument and building that lock a page; nil if it is open.
local function findLock(page)
    local building = List.map(CityBuildingConfig.GetInstance.mCfgDict, function(row)
        return row.prefix == page and row or nil
    end)[1]
    if not building then return end
    local key, value = unmetCondition(building)
    return key, value, building
end

--- Returns why a page is locked, in a text that fits on a button, or nil.
function Navigation.lockReason(page)
    local key, value = findLock(page)
    return key and Text.get(key, value)
end

--- Returns why a feature that needs a cleared dungeon is locked, or nil. 0 stands for no dungeon.
function Navigation.dungeonLockReason(dungeon)
    return dungeon > 0 and not hasCleared(dungeon) and Text.get("after_dungeon", dungeonName(dungeon)) or nil
end

--- Opens a page, or shows a toast with its unlock condition.
function Navigation.open(page, ...)
    local key, value, building = findLock(page)
    if not key then return require("screens." .. page):show(...) end
    Dialogs.toast(Text.get("opens_" .. key, Text.get(page), value), Items.iconById(building.unlockIcon))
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
        if not building.prefix or unmetCondition(building) then return end
        return {key = building.name, name = Text.get(building.prefix), icon = Items.iconById(building.icon)}
    end), List.map(FurnaceConfig.GetInstance.mCfgDict, function(furnace)
        if not hasCleared(furnace.dungeon) then return end
        return {key = furnace.name, name = Text.byId(furnace.name), icon = Items.iconById(furnace.icon)}
    end), List.map(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        if not hasCleared(recipe.dungeon) then return end
        return {key = recipe.title, name = Text.byId(recipe.title), icon = Items.icon(recipe.produceMinID)}
    end))
end

--- Shows the features that were unlocked since the last call. The first call for a player only stores them.
function Navigation.announceUnlocks()
    local player, now, new = PlayerDataMgr.GetInstance.mUid, {}, {}
    for _, feature in ipairs(unlockedFeatures()) do
        now[feature.key] = true
        if announced[player] and not announced[player][feature.key] then new[#new + 1] = feature end
    end
    announced[player] = now
    if #new > 0 then Dialogs.unlocked(new) end
end

return Navigation
