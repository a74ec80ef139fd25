-- Who plays? The account's name is all that the stand-in server asks for.
local Screen = require "lib.screen"
local Text = require "lib.text"

local SignIn = Screen.new("lobby/SignIn")

function SignIn:open()
    self.ui:Fill{account = "wanderer"}
    local enter = self.ui:GetChild("enter")
    local function say(problem)
        if not self.ui then return end
        enter.waiting = false
        self.ui:Fill{problem = Text.say(problem)}
    end
    enter.onClick:Add(function()
        local account = self.ui:GetChild("account").text
        if account == "" then return say("no_account") end
        enter.waiting = true
        self.ui:Fill{problem = ""}
        SceneMgr.GetInstance:SendMsg(ESceneEvent.EnsureLogin1, {account})
    end)
    for event, problem in pairs{LoginPassFail = "unknown_account", NetClosed = "no_server"} do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() say(problem) end, self)
    end
    -- The last of the player's lists is on its way: when it has arrived, the lobby knows everything.
    Router.GetInstance:OnMsg(messageID.SsuitRaffle, function()
        if self.ui then SceneMgr.GetInstance:SendMsg(ESceneEvent.OpenLobbyScene) end
    end, "sign in")
end

function SignIn:close()
    for _, event in ipairs{"LoginPassFail", "NetClosed"} do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    Screen.close(self)
end

return SignIn
