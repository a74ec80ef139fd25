-- Delayed and repeated calls. They use game time.
local Timer = {}
local tasks = setmetatable({}, {__mode = "k"})  -- timer to its task
local stopped = {}  -- timers that were stopped since the last frame

-- ObjectMgr removes timers before it adds new ones. So a stopped timer is removed a frame later, when it was certainly
-- added.
ObjectMgr.GetInstance:AddEvent(TimerEvent{mInterval = 0, mCallBack = function()
    while #stopped > 0 do ObjectMgr.GetInstance:RemoveEvent(table.remove(stopped)) end
end})

--- Calls `act` at this interval until the returned timer is passed to Timer.stop.
function Timer.every(seconds, act)
    -- The program holds the callback, and `act` often holds the timer. Clearing the task breaks this cycle.
    local task = {act = act}
    local timer = TimerEvent{mInterval = seconds, mCallBack = function() if task.act then task.act() end end}
    tasks[timer] = task
    ObjectMgr.GetInstance:AddEvent(timer)
    return timer
end

function Timer.after(seconds, act)
    local timer
    timer = Timer.every(seconds, function()
        Timer.stop(timer)
        act()
    end)
    return timer
end

function Timer.stop(timer)
    if not timer or not tasks[timer] then return end
    tasks[timer].act = nil
    tasks[timer] = nil
    stopped[#stopped + 1] = timer
end

return Timer
