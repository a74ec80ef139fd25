-- What happens later, and what happens again and again. Both run on game time.
local Timer = {}
local tasks = setmetatable({}, {__mode = "k"})  -- by timer: what it does
local stopped = {}  -- since the last frame

-- The program removes timers before it adds new ones. So those that are stopped leave a frame later, when all are there.
ObjectMgr.GetInstance:AddEvent(TimerEvent{mInterval = 0, mCallBack = function()
    while #stopped > 0 do ObjectMgr.GetInstance:RemoveEvent(table.remove(stopped)) end
end})

--- Calls `act` every so many seconds until `Timer.stop` is given what this returns.
function Timer.every(seconds, act)
    -- The program holds the callback, and `act` often holds the timer: a task that is emptied lets go of both.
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
