-- Daily rewards for signing in. Each day the player can also claim one missed day.
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local DailySignIn = Page:new{title = "daily_sign_in", cell = "ui://features/DayCell", events = {"UpdateSign"}}

function DailySignIn:onOpen(...)
    Page.onOpen(self, ...)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.SignInfo, {})  -- a new day may have begun while the lobby was open
    self.selectedKey = math.max(1, SignMgr.GetInstance.mGetDay + (SignMgr.GetInstance.mIsGet == 0 and 1 or 0))
end

function DailySignIn:cells()
    local sign = SignMgr.GetInstance
    return List.map(SignConfig.GetInstance.mCfgDict, function(row, day)
        local gifts = Price.fromCell(row.rewards)
        return {id = gifts[1].id, count = gifts[1].count, key = day, gifts = gifts, tag = day <= sign.mGetDay and "✓",
                dot = day == sign.mGetDay + 1 and sign.mIsGet == 0}
    end)
end

function DailySignIn:showCell(cell, item)
    Page.showCell(self, cell, item)
    cell:Fill{day = item.key}
end

function DailySignIn:detail(cell)
    local sign = SignMgr.GetInstance
    local missed = sign.mDay - sign.mGetDay - (sign.mIsGet == 0 and 1 or 0)
    return {
        item = cell, name = Text.get("day", cell.key), kind = cell.tag and Text.get("taken") or "",
        text = Text.get("daily_sign_in_text"), rows = Widgets.rewardRows(cell.gifts),
        actions = {
            {text = Text.get("claim"), request = {"SignGet"}, reason = sign.mIsGet ~= 0 and Text.get("tomorrow")},
            {text = Text.get("make_up"), request = {"SignReGet"},
             reason = missed < 1 and Text.get("none_missed") or sign.mIsReGet ~= 0 and Text.get("tomorrow")},
        },
    }
end

return DailySignIn
