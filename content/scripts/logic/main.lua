-- The client runs this module once when everything is loaded; from here on the scripts are in charge: they answer what the
-- program tells them, and the screens ask the rest.
local Connection = require "lib.connection"
local Notice = require "lib.notice"
local Text = require "lib.text"
local Loading = require "screens.loading"
local Lobby = require "screens.lobby"
local NickName = require "screens.nickname"
local SignIn = require "screens.sign_in"

local function on(events, act)
    for event in events:gmatch("%w+") do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function(...) act(...) end, {})
    end
end

-- the way into the lobby
on("OpenLoginUI", function() SignIn:show() end)
on("NickNameOpen", function() NickName:show() end)
on("OpenLoadingUI", function() Loading:show() end)
on("CloseLoadingUI", function() Loading:close() end)
on("OpenLobbyUI", function()
    SignIn:close()
    NickName:close()
    Lobby:show()
    LaunchApp.ShowMainCamera()
end)
on("ExitLobby", function() Lobby:close() end)

-- what the player is told, whatever he does
on("ShowMsg", function(args) Notice.say(args[0]) end)
on("ShowReward ShowRewardView FinishTaskReward ResetEquipReward MailGet SignGet SignReGet MissionFinish MakeAlchemyReward "
    .. "NormalRaffleRandom UpRaffleRandom StepRaffleRandom SuitRaffleRandom GuideFinish", function(args)
    Notice.reward(args[0])
end)
on("MakeAlchemyBigReward", function(args)
    Notice.reward(args[1])
    Notice.reward(args[0])
end)
on("OpenErrorView", function(args)
    local texts = {[2] = "elsewhere", [14] = "kept_account"}
    Notice.ask{icon = "glyph://🚪", title = Text.say("session_over"), text = Text.say(texts[args[0]] or "session_ended"),
               no = false, act = args[0] ~= 14 and Connection.leave or nil}
end)

LuaUIHelper.AddPackageByName("lobby")
LuaUIHelper.AddPackageByName("pages")
Connection.watch()
SignIn:show()
print("the scripts have taken over")
