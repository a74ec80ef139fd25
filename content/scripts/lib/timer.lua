-- Delayed and repeated calls. They use game time.
local Timer = {}
local tasks = setmetatable({}, {__mode = "k"})  -- timer to its task
local stopped = {}  -- timers that were stopped since the last frame

-- ObjectMgr removes timers before it adds new ones. So a stopped timer is removed a frame later, when it was certainly
-- added.
ObjectMgr.GetInstance:AddEvent(TimerEvent{mInterval = 0, mCallBack = function()
    while #stopped > 0 do ObjectMgr.GetInstance:RemoveEvent(table.remove(stopped)) end
end})

--- Calls `action` at this interval until the returned timer is passed to Timer.stop.
function Timer.every(seconds, action)
    -- The program holds the callback, and `action` often holds the timer. Clearing the task breaks this cycle.
    local task = {action = action}
    local timer = TimerEvent{mInterval = seconds, mCallBack = function() if task.action then task.action() end end}
    tasks[timer] = task
    ObjectMgr.GetInstance:AddEvent(timer)
    return timer
end

function Timer.after(seconds, action)
    local timer
    timer = Timer.every(seconds, function()
        Timer.stop(timer)
        action()
    end)
    return timer
end

function Timer.stop(timer)
    if not timer or not tasks[timer] then return end
    tasks[timer].action = nil
    tasks[timer] = nil
    stopped[#stopped + 1] = timer
end

return Timer
