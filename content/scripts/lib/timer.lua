-- What happens later, and what happens again and again. Both run on game time.
local Timer = {}

--- Calls `act` every so many seconds until `Timer.stop` is given what this returns.
function Timer.every(seconds, act)
    local timer = TimerEvent{mInterval = seconds, mCallBack = act}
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
    if timer then ObjectMgr.GetInstance:RemoveEvent(timer) end
end

return Timer
