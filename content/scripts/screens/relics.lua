-- Old things that wake one after the other; enough of them open the next shelf.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Relics = Page:new{title = "relics", events = {"RelicUpdate"}}

function Relics:tabs()
    return List.of(RelicStepConfig.GetInstance.mCfgDict, function(step) return Text.say("shelf", step.id) end)
end

function Relics:cells(tab)
    return List.of(RelicConfig.GetInstance.mCfgDict, function(row)
        if row.stepNumber ~= tab then return end
        local relic = RelicMgr.GetInstance:GetRelic(row.id)
        return {icon = Items.picture(row.relicIcon), quality = relic.mLv > 0 and math.min(tab, 4) or 0, relic = relic,
                count = relic.mLv > 0 and "+" .. relic.mLv or nil}
    end)
end

--- Relics of the last shelf have ten levels, all others one.
local function nextLevel(relic)
    local isLast = relic.mCfg.stepNumber >= 5
    return (relic.mLv == 0 or isLast and relic.mLv < 10) and relic.mLvCfg or nil
end

function Relics:detail(cell)
    local relic = cell.relic
    local next = nextLevel(relic)
    local needed = RelicStepConfig.GetInstance:GetConfigItem(relic.mCfg.stepNumber).number
    local missing = needed - RelicMgr.GetInstance.CurUnlockCount
    return {
        item = cell, name = Text.of(39000 + relic.mId), kind = Text.say(relic.mLv > 0 and "awake" or "asleep"),
        values = relic.mAttrColourConfig and {{Text.of(relic.mAttrColourConfig.name)}} or {},
        text = Text.say("relic_text"),
        actions = {{text = Text.say(relic.mLv > 0 and "raise" or "wake"), price = next and Price.ofTable(next.cost),
                    ask = {"RelicLvUp", relic.mId},
                    reason = not next and Text.say("highest") or missing > 0 and Text.say("more_relics", missing)
                        or not relic:CanUnlcok() and Text.say("one_before") or nil}},
    }
end

return Relics
