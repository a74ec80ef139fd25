-- Tasks of the first seven days, and prizes for completing a number of them.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local ServerTime = require "lib.server_time"
local Task = require "lib.task"
local Text = require "lib.text"

local SevenDays = Page:new{title = "seven_days", events = {"UpdateSevenActivity"}}
local Days = 7
local Claimable, Claimed = 1, 2
local NeededTasks = {1, 5, 10, 15}  -- tasks needed for each prize, as in `sevenStages` of tables/server.json

function SevenDays:tabs()
    local seven, tabs = SevenMgr.GetInstance, {}
    for day = 1, Days do
        tabs[day] = {label = Text.get("day", day), dot = day <= seven.Day and seven:GetRewardTasksByDay(day).Count > 0}
    end
    return tabs
end

function SevenDays:rows(day)
    return List.map(SevenMgr.GetInstance:GetTaskByDay(day), function(task)
        local reward = Price.fromRecords(task.mRewardLst)
        local row = Task.row(task, Text.byId(task.mCfg.desc), Price.toText(reward), {"SevenGetReward", task.mId, 0})
        if day > SevenMgr.GetInstance.Day then row.action.reason = Text.get("day", day) end
        return row
    end)
end

local function prizeRow(reward, stage)
    local seven = SevenMgr.GetInstance
    local state = seven.mMainStates[stage]
    return {item = reward, name = Items.name(reward.id), text = Text.get("prize_after", NeededTasks[stage + 1] or "?"),
            action = {text = Text.get("claim"), request = {"SevenGetReward", 0, stage + 1},
                      finishedText = state == Claimed and Text.get("done"),
                      reason = state ~= Claimable and Text.get("not_earned")}}
end

function SevenDays:summary()
    local seven, great = SevenMgr.GetInstance, SevenMgr.GetInstance:GetSpecialTask()
    local rows = {}
    for index, reward in ipairs(Price.fromRecords(seven.mMainReward)) do rows[index] = prizeRow(reward, index - 1) end
    if great then
        local reward = Price.toText(Price.fromRecords(great.mRewardLst))
        rows[#rows + 1] = Task.row(great, Text.get("great_prize"), reward, {"SevenGetReward", great.mId, 0})
    end
    return {item = {icon = "glyph://🎁", quality = 4}, name = Text.get("prizes"), rows = rows,
            kind = Text.get("tasks_done", seven.mMainCurrent),
            text = Text.get("ends_in", Text.time(ServerTime.secondsUntil(seven.mEndTime)))}
end

return SevenDays
