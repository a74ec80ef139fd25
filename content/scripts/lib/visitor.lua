-- A player without hands: he signs in by himself and waits for what comes. For pictures, trials and tests, never for the game.
-- Whoever calls him runs in a coroutine that goes on in every frame.
local Visitor = {heard = {}}  -- events since somebody last waited for them
local heard = Visitor.heard

for event in ("NickNameOpen OpenLobbyUI OpenLoginUI OpenBattleUI OpenReviveUI OpenBattleResultUI"):gmatch "%a+" do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() heard[event] = true end, heard)
end

function Visitor.wait(event)
    while not heard[event] do coroutine.yield() end
    heard[event] = nil
end

--- From the sign-in to the lobby, with a new account.
function Visitor.enter(name)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnsureLogin1, {name})
    Visitor.wait "NickNameOpen"
    SceneMgr.GetInstance:SendMsg(ESceneEvent.CreateName, {name})
    Visitor.wait "OpenLobbyUI"
end

return Visitor
