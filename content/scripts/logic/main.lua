-- The client runs this module once when everything is loaded; from here on the scripts are in charge: they answer what the
-- program tells them, and the screens ask the rest.
local Connection = require "lib.connection"
local Guide = require "lib.guide"
local Items = require "lib.items"
local Notice = require "lib.notice"
local Rescue = require "lib.rescue"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Window = require "lib.window"
local on = require "lib.on"
local Battle = require "screens.battle"
local Loading = require "screens.loading"
local Lobby = require "screens.lobby"
local SignIn = require "screens.sign_in"
require "battle.course"

local ButtonSound = 10

local function nameWindow() UI.Root.title = Text.say("game") end
on("LanguageChanged", nameWindow)
nameWindow()

--- Shows a screen that has none below it. Where even that fails the player may try again, or leave if there is a way.
local function stand(screen, leave)
    if screen:show() then return end
    local icon, title, again = "glyph://⚠", Text.say("broken_page"), function() stand(screen, leave) end
    if not leave then return Notice.tell{icon = icon, title = title, yes = Text.say("try_again"), act = again} end
    Notice.ask{icon = icon, title = title, yes = Text.say("leave"), no = Text.say("try_again"), act = leave, refuse = again}
end

-- the way into the lobby and out of it
on("OpenLoginUI", function()
    Loading:close()
    stand(SignIn)
end)
on("OpenLoadingUI", function()
    Battle:close()  -- whoever asks for its managers later would make new ones
    Loading:show()
end)
on("CloseLoadingUI NetClosed", function() Loading:close() end)
on("OpenLobbyUI", function(args)
    local FromBattle = 2
    Screen.closeAll()
    LaunchApp.ShowMainCamera()
    Rescue.try(Stage.light)
    stand(Lobby, Connection.leave)
    if args[0] == FromBattle then Timer.after(0.5, Guide.cameBack) end
end)
on("ExitLobby", function()
    Window.closeAll()
    Screen.closeAll()
end)

-- what the player is told, whatever he does
on("ShowMsg", function(args) Notice.say(args[0]) end)
Server.listen("Broadcast", function(news) Notice.say(news.context, "glyph://📣", 8) end)
on("ShowReward ShowRewardView FinishTaskReward ResetEquipReward MailGet SignGet SignReGet MissionFinish "
    .. "MakeAlchemyReward NormalRaffleRandom UpRaffleRandom StepRaffleRandom SuitRaffleRandom GuideFinish", function(args)
    Notice.reward(args[0])
end)
on("MakeAlchemyBigReward", function(args) Notice.reward(args[0], args[1]) end)

on("LvUpSuccess", function() Notice.say(Text.say("stepped_up"), "glyph://🌅") end)
on("UpdateUnlockRole", function() Notice.say(Text.say("new_companion"), "glyph://🎉") end)
on("FinishAdvanced FinishStar", function(args)
    if args[0] then Notice.say(Text.say("forged", Items.name(args[1][0].id)), "glyph://⚒") end
end)

-- what ends his stay
local isOver = false  -- he knows already that he was signed out
local hasPlayedEnough = false
local function sendToBed()
    Notice.tell{icon = "glyph://🌙", title = Text.say("good_night"), text = Text.say("played_enough"), act = Connection.leave}
end
on("OpenLoginUI", function() isOver, hasPlayedEnough = false, false end)
on("OpenErrorView", function(args)
    local Elsewhere, Kept = 2, 14  -- reasons
    if args[0] == Kept then
        return Notice.tell{icon = "glyph://🚪", title = Text.say("welcome_back"), text = Text.say("kept_account")}
    end
    if isOver then return end
    isOver = true
    Notice.tell{icon = "glyph://🚪", title = Text.say("session_over"), act = Connection.leave,
                text = Text.say(args[0] == Elsewhere and "elsewhere" or "session_ended")}
end)
on("PlayTimeLimit", function()
    local scene = SceneMgr.GetInstance.mCurState
    if scene == ESCENESTATE.LOBBY then return sendToBed() end
    if scene ~= ESCENESTATE.BATTLE then return end  -- the sign-in says it itself
    hasPlayedEnough = true  -- he may end his run
    Notice.say(Text.say("played_enough"), "glyph://🌙")
end)
on("OpenLobbyUI", function()
    if hasPlayedEnough then sendToBed() end
end)

LuaUIHelper.AddPackageByName("lobby")
LuaUIHelper.AddPackageByName("pages")
LuaUIHelper.AddPackageByName("halls")
LuaUIHelper.AddPackageByName("battle")
Connection.watch()
UI.Root.onKey:Add(function(event)
    if not Window.press(event.data) then Screen.pressSeen(event.data) end
end)
UI.Root.onPress:Add(function() AudioManager.GetInstance:PlayUI(ButtonSound) end)
stand(SignIn)
print("the scripts have taken over")
