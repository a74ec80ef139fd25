-- The vault: old things that wake one after the other. Enough of them open the next shelf.
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Relics = Page:new{title = "relics", events = {"RelicUpdate"}, purse = {{id = 13, tab = 3}, {id = 1, tab = 6}}}
local LastShelf, TopLevel = 5, 10  -- only relics of the last shelf have more than one level

local function relicsOf(step)
    return List.of(RelicConfig.GetInstance.mCfgDict, function(row)
        return row.stepNumber == step.id and RelicMgr.GetInstance:GetRelic(row.id) or nil
    end)
end

local function item(relic)
    local isAwake = relic.mLv > 0
    return {icon = Items.picture(relic.mCfg.relicIcon), quality = isAwake and math.min(relic.mCfg.stepNumber, 4) or 0,
            count = relic.mCfg.stepNumber == LastShelf and isAwake and "+" .. relic.mLv, dot = Relics.canRaise(relic)}
end

--- What the next level takes; nil at the last one.
local function nextCost(relic)
    local top = relic.mCfg.stepNumber == LastShelf and TopLevel or 1
    return relic.mLv < top and Price.ofTable(relic.mLvCfg.cost) or nil
end

function Relics.canRaise(relic)
    local cost = nextCost(relic)
    return cost ~= nil and relic:CanUnlcok() and not Price.missing(cost)
end

--- One that could be woken or raised now.
function Relics.next()
    return List.of(RelicConfig.GetInstance.mCfgDict, function(row)
        local relic = RelicMgr.GetInstance:GetRelic(row.id)
        return relic and Relics.canRaise(relic) and relic or nil
    end)[1]
end

function Relics:rows() return List.of(RelicStepConfig.GetInstance.mCfgDict) end

function Relics:showThings(shelves)
    local awake = RelicMgr.GetInstance.CurUnlockCount
    self.key = self.key or relicsOf(shelves[1])[1].mId
    Kit.list(self.lists:GetChild("list"), shelves, function(cell, step)
        local missing = step.number - awake
        cell:Fill{title = Text.say("shelf", step.id),
                  note = missing > 0 and Text.say("more_relics", missing) or Text.say("open_shelf")}
        local list, relics = cell:GetChild("relics"), relicsOf(step)
        Kit.list(list, relics, function(button, relic)
            button:Fill{cell = Kit.item(item(relic)), label = Text.of(39000 + relic.mId), awake = relic.mLv > 0,
                        path = {visible = step.id > 1}}
            button.onClick:Set(function()
                self.key = relic.mId
                self:refresh()
            end)
        end)
        list.selectedIndex = (List.find(relics, function(relic) return relic.mId == self.key end) or 0) - 1
    end, {item = "ui://halls/Shelf", layout = "column", gap = 16, selectedIndex = -1})
    self:showDetail(self:detail(RelicMgr.GetInstance:GetRelic(self.key)))
end

function Relics:detail(relic)
    local cost = nextCost(relic)
    local needed = RelicStepConfig.GetInstance:GetConfigItem(relic.mCfg.stepNumber).number
    local missing = needed - RelicMgr.GetInstance.CurUnlockCount
    return {
        item = item(relic), name = Text.of(39000 + relic.mId), kind = Text.say(relic.mLv > 0 and "awake" or "asleep"),
        values = {{Text.of(relic.mAttrColourConfig.name)}}, text = Text.say("relic_text"),
        actions = {{text = Text.say(relic.mLv > 0 and "raise" or "wake"), price = cost, ask = {"RelicLvUp", relic.mId},
                    over = not cost and Text.say(relic.mLv > 1 and "highest" or "awake"),
                    reason = missing > 0 and Text.say("more_relics", missing)
                        or not relic:CanUnlcok() and Text.say("one_before")}},
    }
end

return Relics
