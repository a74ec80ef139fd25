-- The line to the game server. The program itself mends a broken one; when it has given up, it is opened once more from
-- here, and after that the player decides.
local Dialogs = require "lib.dialogs"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Connection = {}
local hasRetried = false

local function reconnect() Router.GetInstance:CreateSocket(SocketType.TCP, {}) end
local function isIn(scene) return SceneMgr.GetInstance.mCurState == ESCENESTATE[scene] end

--- Back to the sign-in, wherever the player is.
function Connection.returnToSignIn()
    local scenes = SceneMgr.GetInstance
    if isIn "LOBBY" then return scenes:SendMsg(ESceneEvent.ExitLobby) end
    Router.GetInstance:CloseSocket()
    if isIn "BATTLE" then return scenes:SendMsg(ESceneEvent.EnterLogin) end
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenLoginUI, {0})
end

function Connection.registerHandlers()
    local function on(event, act) NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], act, Connection) end
    on("RefreshScene", function() hasRetried = false end)  -- signed in again
    on("LoginPassFail", function()
        if not (isIn "LOBBY" or isIn "BATTLE") then return end
        NotifyMgr.GetInstance:SendMsg(GameEvent.OpenErrorView, {1})  -- the line is back, the account is not
    end)
    on("NetClosed", function()
        if isIn "BATTLE" then return Timer.after(3, reconnect) end  -- it goes on without the server, which hears of it later
        if not isIn "LOBBY" then return end  -- the sign-in says it itself
        if not hasRetried then
            hasRetried = true
            Dialogs.toast(Text.get("reconnecting"), "glyph://📡")
            return reconnect()
        end
        Dialogs.confirm{icon = "glyph://📡", title = Text.get("connection_lost"), text = Text.get("connect_again"),
                        yes = Text.get("leave"), no = Text.get("connect"), onYes = Connection.returnToSignIn, onNo = reconnect}
    end)
end

return Connection
