-- The first seven days: tasks for each, and a prize for every few of them.
local Clock = require "lib.clock"
local List = require "lib.list"
local Items = require "lib.items"
local Page = require "lib.page"
local Price = require "lib.price"
local Task = require "lib.task"
local Text = require "lib.text"

local Seven = Page:new{title = "seven", events = {"UpdateSevenActivity"}}
local Days = 7

function Seven:tabs()
    local tabs = {}
    for day = 1, Days do tabs[day] = Text.say("day", day) end
    tabs[Days + 1] = Text.say("prizes")
    return tabs
end

function Seven:rows(tab)
    local mgr = SevenMgr.GetInstance
    if tab > Days then
        local states = mgr.mMainStates
        return List.of(Price.ofItems(mgr.mMainReward), function(prize, stage)
            local reasons = {[0] = Text.say("tasks_done", mgr.mMainCurrent), [2] = Text.say("done")}
            return {item = prize, name = Items.name(prize.id), text = Text.say("prize", stage),
                    action = {text = Text.say("claim"), reason = reasons[states[stage - 1]], ask = {"SevenGetReward", 0, stage}}}
        end)
    end
    return List.of(mgr:GetTaskByDay(tab), function(task)
        local row = Task.row(task, Text.of(task.mCfg.desc), "", {"SevenGetReward", task.mId, 0})
        if tab > mgr.Day then row.action.reason = Text.say("later") end
        return row
    end)
end

function Seven:foot()
    return {text = Text.say("ends_in", Text.time(Clock.left(SevenMgr.GetInstance.mEndTime)))}
end

return Seven
