-- The way to the pages. Those behind a building of the city are closed until the player has come far enough.
local Items = require "lib.items"
local List = require "lib.list"
local Notice = require "lib.notice"
local Text = require "lib.text"

local Places = {}
local Level, Realm = 1, 2  -- what a building may wait for
local known = {}           -- by player: what was open when he was last told

local function hasCleared(realm) return PlayerDataMgr.GetInstance:CheckDungeonUnlock(realm) end
local function realmName(realm) return Text.of(MapConfig.GetInstance:GetConfigItem(realm).name) end

--- What a building still waits for, as words with their argument. Nothing for an open one.
local function missing(building)
    for _, condition in pairs(building.unlockCondition_c) do
        local kind, value = condition[0] // 1, condition[1] // 1
        if kind == Level and PlayerDataMgr.GetInstance.mFortLv < value then return "from_fort_level", value end
        if kind == Realm and not hasCleared(value) then return "after_realm", realmName(value) end
    end
end

--- The same for the building of a page, which comes third.
local function obstacle(page)
    local building = List.of(CityBuildingConfig.GetInstance.mCfgDict, function(row)
        return row.prefix == page and row or nil
    end)[1]
    if not building then return end
    local word, value = missing(building)
    return word, value, building
end

--- Why a page cannot be opened yet, as short as buttons need it; nil for an open one.
function Places.closed(page)
    local word, value = obstacle(page)
    return word and Text.say(word, value)
end

--- The same for what waits for one realm, where there is one.
function Places.behind(realm)
    return realm > 0 and not hasCleared(realm) and Text.say("after_realm", realmName(realm)) or nil
end

--- Opens a page, or says what will open it.
function Places.go(page, ...)
    local word, value, building = obstacle(page)
    if not word then return require("screens." .. page):show(...) end
    Notice.say(Text.say("opens_" .. word, Text.say(page), value), Items.picture(building.unlockIcon))
end

--- A button that leads there.
function Places.action(page, ...)
    local arguments = {...}
    return {text = Text.say("go_to", Text.say(page)), reason = Places.closed(page),
            act = function() Places.go(page, table.unpack(arguments)) end}
end

--- All that is open because of how far he came: its name and picture, and by what it is known in every language.
local function reached()
    return List.join(List.of(CityBuildingConfig.GetInstance.mCfgDict, function(building)
        return not missing(building) and {key = building.name, name = Text.say(building.prefix), icon = Items.picture(building.icon)} or nil
    end), List.of(FurnaceConfig.GetInstance.mCfgDict, function(furnace)
        return hasCleared(furnace.dungeon) and {key = furnace.name, name = Text.of(furnace.name), icon = Items.picture(furnace.icon)} or nil
    end), List.of(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        return hasCleared(recipe.dungeon) and {key = recipe.title, name = Text.of(recipe.title), icon = Items.icon(recipe.produceMinID)} or nil
    end))
end

--- Tells him what has opened since he was last told.
function Places.tellNews()
    local player, now, new = PlayerDataMgr.GetInstance.mUid, {}, {}
    for _, thing in ipairs(reached()) do
        now[thing.key] = true
        if known[player] and not known[player][thing.key] then new[#new + 1] = thing end
    end
    known[player] = now
    if #new > 0 then Notice.opened(new) end
end

return Places
