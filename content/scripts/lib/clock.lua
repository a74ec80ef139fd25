-- The server's time. It comes every few seconds; in between it is carried on, so that countdowns run evenly.
local Clock = {}
local told, at = 0, 0

function Clock.now()
    local time = LobbyMessageMgr.GetInstance.mTime
    if time ~= told then told, at = time, os.time() end
    return told + os.time() - at
end

--- Seconds until a time of the server, 0 once it is over.
function Clock.left(time)
    return math.max(0, time - Clock.now())
end

return Clock
