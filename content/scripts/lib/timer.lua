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

--- It does nothing from now on. One that was made in the same frame only begins to run after this, hence leaves by itself.
function Timer.stop(timer)
    if not timer then return end
    local function leave() ObjectMgr.GetInstance:RemoveEvent(timer) end
    timer.mCallBack = leave
    leave()
end

return Timer
