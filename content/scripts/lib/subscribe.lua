-- subscribe("OpenLobbyUI ExitLobby", function(args) ... end): for as long as the program runs. Screens name their `events` instead. What
-- fails in there is no matter of whoever told of the event; `fallback` then lets the player go on.
local Errors = require "lib.error_handling"

return function(events, act, fallback)
    for event in events:gmatch("%w+") do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function(args) Errors.try(act, fallback, args) end, {})
    end
end
