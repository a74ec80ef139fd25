-- Reactions to a lost connection to the game server. The program reconnects by itself several times. After that this
-- module tries once more, and then asks the player.
local Dialogs = require "lib.dialogs"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Connection = {}
local hasRetried = false

local function reconnect() Router.GetInstance:CreateSocket(SocketType.TCP, {}) end
local function isIn(scene) return SceneMgr.GetInstance.mCurState == ESCENESTATE[scene] end

--- Returns to the sign-in screen from the lobby or a battle.
function Connection.returnToSignIn()
    local scenes = SceneMgr.GetInstance
    if isIn "LOBBY" then return scenes:SendMsg(ESceneEvent.ExitLobby) end
    Router.GetInstance:CloseSocket()
    if isIn "BATTLE" then return scenes:SendMsg(ESceneEvent.EnterLogin) end
    NotifyMgr.GetInstance:SendMsg(GameEvent.OpenLoginUI, {0})
end

function Connection.registerHandlers()
    local function on(event, action) NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], action, Connection) end
    on("RefreshScene", function() hasRetried = false end)  -- signed in again
    -- The server learns the language at the sign-in, which each new connection repeats. It then translates the player's mails.
    on("LanguageChanged", function() if isIn "LOBBY" then reconnect() end end)
    on("LoginPassFail", function()
        if not (isIn "LOBBY" or isIn "BATTLE") then return end
        NotifyMgr.GetInstance:SendMsg(GameEvent.OpenErrorView, {1})  -- reconnected, but the server refuses the account
    end)
    on("NetClosed", function()
        -- The battle continues offline; its result is sent later.
        if isIn "BATTLE" then return Timer.after(3, reconnect) end
        if not isIn "LOBBY" then return end  -- the sign-in screen shows the error itself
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
