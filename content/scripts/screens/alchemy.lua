-- The alchemy hall: recipes by the kind of pill, and the furnaces.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Alchemy = Page:new{title = "alchemy", stage = "alchemy"}
local kinds = {54, 55, 52, 56}  -- of pills, one for each tab
local Coins, TopLevel = 2, 5

function Alchemy:tabs()
    local tabs = List.of(kinds, function(kind) return Text.of(1000 + kind) end)
    tabs[#tabs + 1] = Text.say("furnaces")
    return tabs
end

function Alchemy:rows(tab)
    return kinds[tab] and self:recipes(kinds[tab]) or self:furnaces()
end

function Alchemy:recipes(kind)
    local saved = AlchemyMgr.GetInstance:GetManaCostPercet()
    return List.of(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        local pill = recipe.produceMinID
        if ItemConfig.GetInstance:GetConfigItem(pill).type ~= kind then return end
        local coins, needs = {}, {}
        for _, part in ipairs(Price.ofTable(recipe.meterial)) do
            local list = part.id == Coins and coins or needs
            if part.id == Coins then part.count = part.count - part.count * saved // 100 end
            list[#list + 1] = part
        end
        local closed = recipe.dungeon > 0 and not PlayerDataMgr.GetInstance:CheckDungeonUnlock(recipe.dungeon)
        return {
            item = {id = pill}, name = Items.name(pill), text = Text.of(recipe.desc), needs = needs,
            action = {text = Text.say("brew"), price = coins, ask = {"AlchemyMake", recipe.id, 1, 0},
                      reason = closed and Text.say("after_realm", Text.of(MapConfig.GetInstance:GetConfigItem(recipe.dungeon).name))
                          or Price.missing(needs)},
        }
    end)
end

function Alchemy:furnaces()
    local rows = {}
    for key = 0, AlchemyMgr.GetInstance.FurnaceMaxNum do
        local furnace = AlchemyMgr.GetInstance:GetFurnace(key)
        if furnace then
            local now, next = furnace.mFurnaceLvCfg, furnace.mLv < TopLevel and furnace:GetFurnaceLvCfg(furnace.mLv + 1)
            local cost = next and Price.ofTable(next.costMeterial) or {}
            rows[#rows + 1] = {
                item = {icon = Items.picture(furnace.mCfg.icon), quality = furnace.mLv - 1, count = "+" .. furnace.mLv},
                name = Text.of(furnace.mCfg.name), text = Text.of(now.levelDes), needs = {cost[2], cost[3]},
                action = {text = Text.say("raise"), price = {cost[1]}, ask = {"AlchemyFurnaceLvUp", furnace.mId},
                          done = function() furnace:UpLv() self:refresh() end,
                          reason = not furnace:CheckUnlock()
                                  and Text.say("after_realm", Text.of(MapConfig.GetInstance:GetConfigItem(furnace.mCfg.dungeon).name))
                              or not next and Text.say("highest") or Price.missing(cost)},
            }
        end
    end
    return rows
end

function Alchemy:card()
    local mgr = AlchemyMgr.GetInstance
    local first = mgr:GetFurnace(0)
    return {
        item = {icon = Items.picture(first.mCfg.icon), quality = first.mLv - 1}, name = Text.of(first.mCfg.name),
        value = Text.of(first.mFurnaceLvCfg.name), text = Text.of(first.mCfg.furnaceDes), progress = first.mLv / TopLevel,
        left = Text.say("cheaper", mgr:GetManaCostPercet() // 1), right = Text.say("twice", mgr:GetDoublePercent()),
    }
end

return Alchemy
