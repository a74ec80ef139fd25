-- subscribe("OpenLobbyUI ExitLobby", function(args) ... end): calls the function on each of these events until the
-- program ends. An error in it does not reach the sender; the optional `fallback` runs instead. Screens use their field
-- `events`.
local Errors = require "lib.error_handling"

return function(events, action, fallback)
    for event in events:gmatch("%w+") do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function(args) Errors.try(action, fallback, args) end, {})
    end
end
