-- Who plays? The account's name is all that the stand-in server asks for. New players also choose a name, and in China
-- everybody registers with the legal one, as minors may play for an hour a day.
local Connection = require "lib.connection"
local Dialogs = require "lib.dialogs"
local Screen = require "lib.screen"
local Text = require "lib.text"
local Timer = require "lib.timer"

local SignIn = Screen:new{component = "lobby/SignIn", stage = "gate"}
local account = Lua.LuaUtil.KeptAccount()
if account == "" then account = "wanderer" end
local Simplified = 2  -- the language of China
local Music = 4  -- a sound
local LoadingTimeout = 20  -- seconds

local form  -- what the player is asked for on the way
local loadingTimer  -- the timer that runs while his lists are on their way

local function closeForm()
    if form then form.close() end
end

function SignIn:onOpen()
    AudioManager.GetInstance:PlayBGM(Music)
    closeForm()
    Timer.stop(loadingTimer)
    self.ui:Fill{account = {label = account}}
    local enter = self.ui:GetChild("enter")
    local function send()
        if enter.waiting then return end  -- the key was pressed twice
        account = self.ui:GetChild("account").text
        if account == "" then return Dialogs.toast(Text.get("no_account"), "glyph://✏") end
        enter.waiting = true
        local isInChina = LanguageUtils.LanguageType == Simplified
        SceneMgr.GetInstance:SendMsg(ESceneEvent[isInChina and "EnsureLogin" or "EnsureLogin1"], {account})
    end
    enter.onClick:Add(send)
    local field = self.ui:GetChild("account.label")
    field.onSubmit:Add(send)
    field:Focus()
    self.ui:GetChild("settings").onClick:Add(function() require("screens.settings"):show() end)
end

function SignIn:refresh()
    self.ui:Fill{title = Text.get("game")}
end

--- Below the title.
function SignIn:toastPosition() return UI.Root.width / 2, 184 end

--- The way ends here for now, for a reason from the list of words.
local function showProblem(reason)
    if not SignIn.ui then return end
    SignIn.ui:GetChild("enter").waiting = false
    Dialogs.toast(Text.get(reason), "glyph://⚠")
end

--- Asks for a step of the way, which a scene event then takes.
local function openForm(event, write, question)
    if form and form.event == event and form.isOpen() then return end  -- the line broke meanwhile
    closeForm()
    question.onNo = Connection.returnToSignIn
    question.onYes = function(_, ...) SceneMgr.GetInstance:SendMsg(ESceneEvent[event], {...}) end
    form = write(question)
    form.event = event
end

local eventHandlers = {
    LoginPassFail = function() showProblem("unknown_account") end,
    NetClosed = function()
        closeForm()
        showProblem("no_server")
    end,
    PlayTimeLimit = function() showProblem("played_enough") end,
    OpenRegedit = function()
        openForm("EnterRegedit", Dialogs.form, {
            icon = "glyph://📜", title = Text.get("register"), text = Text.get("register_text"),
            fields = {{prompt = Text.get("legal_name"), maxLength = 32},
                      {prompt = Text.get("identity"), maxLength = 18}},
        })
    end,
    RegeditFail = function() form.refuse(Text.get("not_registered")) end,
    NickNameOpen = function() openForm("CreateName", Dialogs.nameForm, {text = Text.get("new_game", account)}) end,
    NickNameFail = function() form.refuse(Text.get("name_taken")) end,
    RequestPlayerMsg = function()
        Lua.LuaUtil.KeepAccount(account)
        closeForm()
        Timer.stop(loadingTimer)
        loadingTimer = Timer.after(LoadingTimeout, function()
            if not SignIn.ui then return end  -- the lobby is open
            Connection.returnToSignIn()
            showProblem("no_reply")
        end)
    end,
}
for event, step in pairs(eventHandlers) do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function()
        if SceneMgr.GetInstance.mCurState ~= ESCENESTATE.LOBBY then step() end
    end, SignIn)
end
-- The last of the player's lists is on its way: when it has arrived, the lobby knows everything.
Router.GetInstance:OnMsg(messageID.SsuitRaffle, function()
    if SignIn.ui then SceneMgr.GetInstance:SendMsg(ESceneEvent.OpenLobbyScene) end
end, "sign in")

return SignIn
