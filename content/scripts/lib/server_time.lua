-- The server's time. The program receives it every few seconds; in between this module advances it, so that countdowns
-- run smoothly.
local ServerTime = {}
local lastServerTime, receivedAt = 0, 0

function ServerTime.now()
    local time = LobbyMessageMgr.GetInstance.mTime
    if time ~= lastServerTime then lastServerTime, receivedAt = time, os.time() end
    return lastServerTime + os.time() - receivedAt
end

--- Returns the seconds until a server time, or 0 if it has passed.
function ServerTime.secondsUntil(time)
    return math.max(0, time - ServerTime.now())
end

return ServerTime
