-- Tasks look alike wherever they stand.
local Price = require "lib.price"
local Text = require "lib.text"

local Task = {}

--- A row for a task with its first reward; `ask` claims it. What is still to do stands on the button.
function Task.row(task, name, text, ask)
    local reward = Price.ofItems(task.mRewardLst)
    local progress = Text.number(task.mProgress) .. "/" .. Text.number(task.mConditionCount)
    return {key = task.mId, item = reward[1], name = name, text = text, action = {
        text = Text.say("claim"), ask = ask,
        reason = task.mState == ETaskState.Tasking and progress,
        over = task.mState == ETaskState.Finished and Text.say("done"),
    }}
end

return Task
