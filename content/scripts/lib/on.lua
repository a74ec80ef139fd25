-- on("OpenLobbyUI ExitLobby", function(args) ... end): for as long as the program runs. Screens name their `events` instead. What
-- fails in there is no matter of whoever told of the event; `instead` then lets the player go on.
local Rescue = require "lib.rescue"

return function(events, act, instead)
    for event in events:gmatch("%w+") do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function(args) Rescue.try(act, instead, args) end, {})
    end
end
