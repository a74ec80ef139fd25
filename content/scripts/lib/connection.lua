-- The line to the game server. The program itself mends a broken one; when it has given up, it is opened once more from
-- here, and after that the player decides.
local Notice = require "lib.notice"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Connection = {}
local tried = false

local function open() Router.GetInstance:CreateSocket(SocketType.TCP, {}) end
local function isIn(scene) return SceneMgr.GetInstance.mCurState == ESCENESTATE[scene] end

--- Back to the sign-in, wherever the player is.
function Connection.leave()
    local scenes = SceneMgr.GetInstance
    if isIn "LOBBY" then return scenes:SendMsg(ESceneEvent.ExitLobby) end
    Router.GetInstance:CloseSocket()
    if isIn "BATTLE" then return scenes:SendMsg(ESceneEvent.EnterLogin) end
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenLoginUI, {0})
end

function Connection.watch()
    local function on(event, act) NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], act, Connection) end
    on("RefreshScene", function() tried = false end)  -- signed in again
    on("LoginPassFail", function()
        if not (isIn "LOBBY" or isIn "BATTLE") then return end
        NotifyMgr.GetInstance:SendMsg(GameEvent.OpenErrorView, {1})  -- the line is back, the account is not
    end)
    on("NetClosed", function()
        if isIn "BATTLE" then return Timer.after(3, open) end  -- it goes on without the server, which hears of it later
        if not isIn "LOBBY" then return end  -- the sign-in says it itself
        if not tried then
            tried = true
            Notice.say(Text.say("reconnecting"), "glyph://📡")
            return open()
        end
        Notice.ask{icon = "glyph://📡", title = Text.say("connection_lost"), text = Text.say("connect_again"),
                   yes = Text.say("leave"), no = Text.say("connect"), act = Connection.leave, refuse = open}
    end)
end

return Connection
