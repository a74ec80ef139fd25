-- The server's time. It comes every few seconds; in between it is carried on, so that countdowns run evenly.
local ServerTime = {}
local lastServerTime, receivedAt = 0, 0

function ServerTime.now()
    local time = LobbyMessageMgr.GetInstance.mTime
    if time ~= lastServerTime then lastServerTime, receivedAt = time, os.time() end
    return lastServerTime + os.time() - receivedAt
end

--- Seconds until a time of the server, 0 once it is over.
function ServerTime.secondsUntil(time)
    return math.max(0, time - ServerTime.now())
end

return ServerTime
