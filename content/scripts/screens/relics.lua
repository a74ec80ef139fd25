-- The relics, in steps (shelves). A step opens when enough relics are unlocked.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local Relics = Page:new{title = "relics", events = {"RelicUpdate"}, currencies = {Items.RelicShard, Items.Stones}}
local LastStep, TopLevel = 5, 10  -- only relics of the last step have more than one level

local function relicsOf(step)
    return List.map(RelicConfig.GetInstance.mCfgDict, function(row)
        return row.stepNumber == step.id and RelicMgr.GetInstance:GetRelic(row.id) or nil
    end)
end

local function relicCell(relic)
    local isAwake = relic.mLv > 0
    return {icon = Items.iconById(relic.mCfg.relicIcon), quality = isAwake and math.min(relic.mCfg.stepNumber, 4) or 0,
            count = relic.mCfg.stepNumber == LastStep and isAwake and "+" .. relic.mLv, dot = Relics.canRaise(relic)}
end

--- Returns the price of the next level, or nil at the maximum.
local function nextCost(relic)
    local top = relic.mCfg.stepNumber == LastStep and TopLevel or 1
    return relic.mLv < top and Price.fromCell(relic.mLvCfg.cost) or nil
end

function Relics.canRaise(relic)
    local cost = nextCost(relic)
    return cost ~= nil and relic:CanUnlcok() and not Price.shortageText(cost)
end

--- Returns a relic that can be unlocked or upgraded now, or nil.
function Relics.findUpgradable()
    return List.map(RelicConfig.GetInstance.mCfgDict, function(row)
        local relic = RelicMgr.GetInstance:GetRelic(row.id)
        return relic and Relics.canRaise(relic) and relic or nil
    end)[1]
end

function Relics:rows() return List.map(RelicStepConfig.GetInstance.mCfgDict) end

function Relics:showEntries(shelves)
    local awake = RelicMgr.GetInstance.CurUnlockCount
    self.selectedKey = self.selectedKey or relicsOf(shelves[1])[1].mId
    self.selectedIndex = RelicMgr.GetInstance:GetRelic(self.selectedKey).mCfg.stepNumber  -- its shelf
    Widgets.fillList(self.lists:GetChild("list"), shelves, function(cell, step)
        local missing = step.number - awake
        cell:Fill{title = Text.get("shelf", step.id),
                  note = missing > 0 and Text.get("missing_relics", missing) or Text.get("open_shelf")}
        local list, relics = cell:GetChild("relics"), relicsOf(step)
        Widgets.fillList(list, relics, function(button, relic)
            button:Fill{cell = Widgets.itemFields(relicCell(relic)), label = Text.byId(39000 + relic.mId), awake = relic.mLv > 0,
                        path = {visible = step.id > 1}}
            button.onClick:Set(function()
                self.selectedKey = relic.mId
                self:refresh()
            end)
        end)
        list.selectedIndex = (List.findIndex(relics, function(relic) return relic.mId == self.selectedKey end) or 0) - 1
    end, {item = "ui://features/RelicShelf", layout = "column", gap = 16, selectedIndex = -1})
    self:showDetail(self:detail(RelicMgr.GetInstance:GetRelic(self.selectedKey)))
end

--- Returns the attributes that a relic adds. The first level adds one, and each further level adds the same smaller one.
local function attributes(relic)
    local values = {{Text.byId(relic.mAttrColourConfig.name)}}
    if relic.mLv > 0 and relic.mCfg.stepNumber == LastStep then
        local further = relic.mLv - 1
        values[2] = {Text.attribute(relic.mLvCfg.attrId), further > 0 and "×" .. further, nextCost(relic) and "×" .. further + 1}
    end
    return values
end

function Relics:detail(relic)
    local cost = nextCost(relic)
    local needed = RelicStepConfig.GetInstance:GetConfigItem(relic.mCfg.stepNumber).number
    local missing = needed - RelicMgr.GetInstance.CurUnlockCount
    return {
        item = relicCell(relic), name = Text.byId(39000 + relic.mId), kind = Text.get(relic.mLv > 0 and "awake" or "asleep"),
        values = attributes(relic), text = Text.get("relic_text"),
        actions = {{text = Text.get(relic.mLv > 0 and "raise" or "wake"), price = cost, request = {"RelicLvUp", relic.mId},
                    finishedText = not cost and Text.get(relic.mLv > 1 and "highest" or "awake"),
                    reason = missing > 0 and Text.get("missing_relics", missing)
                        or not relic:CanUnlcok() and Text.get("one_before")}},
    }
end

return Relics
