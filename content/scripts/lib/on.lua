-- on("OpenLobbyUI ExitLobby", function(args) ... end): for as long as the program runs. Screens name their `events` instead.
return function(events, act)
    for event in events:gmatch("%w+") do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], act, {}) end
end
