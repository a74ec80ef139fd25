-- A gift for every day on which the player comes by. A missed day can be made up for, one on each day.
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Sign = Page:new{title = "sign", cell = "ui://halls/Day", events = {"UpdateSign"}}

function Sign:open(...)
    Page.open(self, ...)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.SignInfo, {})  -- days go by while the lobby is open
    self.key = math.max(1, SignMgr.GetInstance.mGetDay + (SignMgr.GetInstance.mIsGet == 0 and 1 or 0))
end

function Sign:cells()
    local sign = SignMgr.GetInstance
    return List.of(SignConfig.GetInstance.mCfgDict, function(row, day)
        local gifts = Price.ofTable(row.rewards)
        return {id = gifts[1].id, count = gifts[1].count, key = day, gifts = gifts, tag = day <= sign.mGetDay and "✓",
                dot = day == sign.mGetDay + 1 and sign.mIsGet == 0}
    end)
end

function Sign:showCell(cell, item)
    Page.showCell(self, cell, item)
    cell:Fill{day = item.key}
end

function Sign:detail(cell)
    local sign = SignMgr.GetInstance
    local missed = sign.mDay - sign.mGetDay - (sign.mIsGet == 0 and 1 or 0)
    return {
        item = cell, name = Text.say("day", cell.key), kind = cell.tag and Text.say("taken") or "",
        text = Text.say("sign_text"), rows = Kit.contents(cell.gifts),
        actions = {
            {text = Text.say("claim"), ask = {"SignGet"}, reason = sign.mIsGet ~= 0 and Text.say("tomorrow")},
            {text = Text.say("make_up"), ask = {"SignReGet"},
             reason = missed < 1 and Text.say("none_missed") or sign.mIsReGet ~= 0 and Text.say("tomorrow")},
        },
    }
end

return Sign
