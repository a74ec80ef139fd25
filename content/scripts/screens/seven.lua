-- The first seven days: tasks for each, and beside them the prizes for every few of them.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Task = require "lib.task"
local Text = require "lib.text"

local Seven = Page:new{title = "seven", events = {"UpdateSevenActivity"}}
local Days = 7
local Claimable, Claimed = 1, 2
local NeededTasks = {1, 5, 10, 15}  -- for the prizes, as the server counts

function Seven:tabs()
    local seven, tabs = SevenMgr.GetInstance, {}
    for day = 1, Days do
        tabs[day] = {label = Text.say("day", day), dot = day <= seven.Day and seven:GetRewardTasksByDay(day).Count > 0}
    end
    return tabs
end

function Seven:rows(day)
    return List.of(SevenMgr.GetInstance:GetTaskByDay(day), function(task)
        local reward = Price.ofItems(task.mRewardLst)
        local row = Task.row(task, Text.of(task.mCfg.desc), Price.text(reward), {"SevenGetReward", task.mId, 0})
        if day > SevenMgr.GetInstance.Day then row.action.reason = Text.say("day", day) end
        return row
    end)
end

local function prize(reward, stage)
    local seven = SevenMgr.GetInstance
    local state = seven.mMainStates[stage]
    return {item = reward, name = Items.name(reward.id), text = Text.say("prize_after", NeededTasks[stage + 1] or "?"),
            action = {text = Text.say("claim"), ask = {"SevenGetReward", 0, stage + 1},
                      over = state == Claimed and Text.say("done"),
                      reason = state ~= Claimable and Text.say("not_earned")}}
end

function Seven:summary()
    local seven, great = SevenMgr.GetInstance, SevenMgr.GetInstance:GetSpecialTask()
    local rows = {}
    for place, reward in ipairs(Price.ofItems(seven.mMainReward)) do rows[place] = prize(reward, place - 1) end
    if great then
        local reward = Price.text(Price.ofItems(great.mRewardLst))
        rows[#rows + 1] = Task.row(great, Text.say("great_prize"), reward, {"SevenGetReward", great.mId, 0})
    end
    return {item = {icon = "glyph://🎁", quality = 4}, name = Text.say("prizes"), rows = rows,
            kind = Text.say("tasks_done", seven.mMainCurrent),
            text = Text.say("ends_in", Text.time(Clock.left(seven.mEndTime)))}
end

return Seven
