-- The entry point of the scripts. The program runs this module once when tables and scripts are loaded. It opens the
-- sign-in screen and reacts to the program's events.
local Connection = require "lib.connection"
local Dialogs = require "lib.dialogs"
local Errors = require "lib.error_handling"
local Guide = require "lib.guide"
local HeroProgression = require "lib.hero_progression"
local Items = require "lib.items"
local List = require "lib.list"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Window = require "lib.window"
local subscribe = require "lib.subscribe"
local Battle = require "screens.battle"
local Loading = require "screens.loading"
local Lobby = require "screens.lobby"
local SignIn = require "screens.sign_in"
require "battle.event_handlers"

local ButtonSound = 10

local function updateWindowTitle() UI.Root.title = Text.get("game") end
subscribe("LanguageChanged", updateWindowTitle)
updateWindowTitle()

--- Opens a screen as the bottom one. If that fails, the player can try again, or leave if `leave` is given.
local function openBaseScreen(screen, leave)
    if screen:show() then return end
    local icon, title, again = "glyph://⚠", Text.get("broken_page"), function() openBaseScreen(screen, leave) end
    if not leave then return Dialogs.message{icon = icon, title = title, yes = Text.get("try_again"), onYes = again} end
    Dialogs.confirm{icon = icon, title = title, yes = Text.get("leave"), no = Text.get("try_again"), onYes = leave, onNo = again}
end

-- sign-in, loading and lobby
subscribe("OpenLoginUI", function()
    Loading:close()
    openBaseScreen(SignIn)
end)
subscribe("OpenLoadingUI", function()
    -- The player enters a dungeon: a question of the lobby must not stay above the battle.
    if SceneMgr.GetInstance.mCurState == ESCENESTATE.BATTLE and not Battle.ui then Window.closeAll() end
    Battle:close()  -- later calls would create the battle's managers again
    Loading:show()
end)
subscribe("CloseLoadingUI NetClosed", function() Loading:close() end)
subscribe("OpenLobbyUI", function(args)
    local FromBattle = 2
    Screen.closeAll()
    LaunchApp.ShowMainCamera()
    Errors.try(Stage.applyLobbyLight)
    openBaseScreen(Lobby, Connection.returnToSignIn)
    if args[0] == FromBattle then Timer.after(0.5, Guide.finishFirstBattle) end
end)
subscribe("ExitLobby", function()
    Window.closeAll()
    Screen.closeAll()
end)

-- toasts and rewards
subscribe("ShowMsg", function(args) Dialogs.toast(args[0]) end)
Server.onMessage("Broadcast", function(news) Dialogs.toast(news.context, "glyph://📣", 8) end)
subscribe("ShowReward ShowRewardView FinishTaskReward ResetEquipReward MailGet SignGet SignReGet MissionFinish "
    .. "MakeAlchemyReward NormalRaffleRandom UpRaffleRandom StepRaffleRandom SuitRaffleRandom GuideFinish", function(args)
    Dialogs.rewards(args[0])
end)
subscribe("MakeAlchemyBigReward", function(args) Dialogs.rewards(args[0], args[1]) end)

subscribe("LvUpSuccess", function() Dialogs.toast(Text.get("stepped_up"), HeroProgression.CultivationIcon) end)
subscribe("UpdateUnlockRole", function() Dialogs.toast(Text.get("new_companion"), "glyph://🎉") end)
subscribe("FinishAdvanced FinishStar", function(args)
    local item = List.map(args[1])[1]  -- the server may leave it out
    if args[0] and item then Dialogs.toast(Text.get("forged", Items.name(item.id)), "glyph://⚒") end
end)

-- end of the session
local isSignedOut = false  -- true: the message about it was shown
local isPlayTimeOver = false
local function showPlayTimeOver()
    Dialogs.message{icon = "glyph://🌙", title = Text.get("good_night"), text = Text.get("played_enough"),
                    onYes = Connection.returnToSignIn}
end
subscribe("OpenLoginUI", function() isSignedOut, isPlayTimeOver = false, false end)
subscribe("OpenErrorView", function(args)
    local Elsewhere, DeletionCancelled = 2, 14  -- reasons
    if args[0] == DeletionCancelled then
        return Dialogs.message{icon = "glyph://🚪", title = Text.get("welcome_back"), text = Text.get("kept_account")}
    end
    if isSignedOut then return end
    isSignedOut = true
    Dialogs.message{icon = "glyph://🚪", title = Text.get("session_over"), onYes = Connection.returnToSignIn,
                    text = Text.get(args[0] == Elsewhere and "elsewhere" or "session_ended")}
end)
subscribe("PlayTimeLimit", function()
    local scene = SceneMgr.GetInstance.mCurState
    if scene ~= ESCENESTATE.LOBBY and scene ~= ESCENESTATE.BATTLE then return end  -- the sign-in screen shows the limit itself
    isPlayTimeOver = true
    if scene == ESCENESTATE.LOBBY then return showPlayTimeOver() end  -- in a battle, the current run may be finished
    Dialogs.toast(Text.get("played_enough"), "glyph://🌙")
end)
subscribe("OpenLobbyUI", function()
    if isPlayTimeOver then showPlayTimeOver() end
end)

LuaUIHelper.AddPackageByName("lobby")
LuaUIHelper.AddPackageByName("pages")
LuaUIHelper.AddPackageByName("features")
LuaUIHelper.AddPackageByName("battle")
Connection.registerHandlers()
UI.Root.onKey:Add(function(event)
    if not Window.handleKey(event.data) then Screen.sendKey(event.data) end
end)
UI.Root.onPress:Add(function() AudioManager.GetInstance:PlayUI(ButtonSound) end)
openBaseScreen(SignIn)
print("scripts started")
