-- Rows for tasks, which several pages show.
local Price = require "lib.price"
local Text = require "lib.text"

local Task = {}

--- Returns a row for a task with its first reward. `request` claims it; the button shows the progress until then.
function Task.row(task, name, text, request)
    local reward = Price.fromRecords(task.mRewardLst)
    local progress = Text.number(task.mProgress) .. "/" .. Text.number(task.mConditionCount)
    return {key = task.mId, item = reward[1], name = name, text = text, action = {
        text = Text.get("claim"), request = request,
        reason = task.mState == ETaskState.Tasking and progress,
        finishedText = task.mState == ETaskState.Finished and Text.get("done"),
    }}
end

return Task
