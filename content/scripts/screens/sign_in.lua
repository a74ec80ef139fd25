-- The sign-in screen. The local server needs only an account name. New players also choose a nickname. With simplified
-- Chinese as the language all players register with their legal name, because minors may play only one hour a day.
local Connection = require "lib.connection"
local Dialogs = require "lib.dialogs"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"

local SignIn = Screen:new{component = "lobby/SignIn", stage = "gate"}
local account = Lua.LuaUtil.KeptAccount()
if account == "" then account = "wanderer " .. math.random(100000, 999999) end  -- the next player needs another account
local Simplified = 2  -- language number
local Music = 4  -- sound id
local LoadingTimeout = 20  -- seconds

local form  -- the open form for registration or nickname
local replyTimer  -- runs while the server has not answered the sign-in or a form
local loadingTimer  -- runs while the player's lists are loading

local function closeForm()
    if form then form.close() end
end

--- Sends a scene event of the sign-in. `onTimeout` runs if the server does not answer.
local function send(event, arguments, onTimeout)
    Timer.stop(replyTimer)
    replyTimer = Timer.after(Server.ReplyTimeout, onTimeout)
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments)
end

--- Shows why the sign-in stopped. `reason` is a key of lib.strings.
local function showProblem(reason)
    if not SignIn.ui then return end
    SignIn.ui:GetChild("enter").waiting = false
    Dialogs.toast(Text.get(reason), "glyph://⚠")
end

function SignIn:onOpen()
    AudioManager.GetInstance:PlayBGM(Music)
    closeForm()
    Timer.stop(replyTimer)
    Timer.stop(loadingTimer)
    self.ui:Fill{account = {label = account}}
    local enter = self.ui:GetChild("enter")
    local function signIn()
        if enter.waiting then return end  -- the key was pressed twice
        account = self.ui:GetChild("account").text
        if account == "" then return Dialogs.toast(Text.get("no_account"), "glyph://✏") end
        enter.waiting = true
        local isInChina = LanguageUtils.LanguageType == Simplified
        send(isInChina and "EnsureLogin" or "EnsureLogin1", {account}, function() showProblem("no_reply") end)
    end
    enter.onClick:Add(signIn)
    local field = self.ui:GetChild("account.label")
    field.onSubmit:Add(signIn)
    field:Focus()
    self.ui:GetChild("settings").onClick:Add(function() require("screens.settings"):show() end)
end

function SignIn:refresh()
    self.ui:Fill{title = Text.get("game")}
end

--- Places toasts below the title.
function SignIn:toastPosition() return UI.Root.width / 2, 184 end

--- Opens a form of the sign-in. Its values are sent with the scene event `event`.
local function openForm(event, write, question)
    if form and form.event == event and form.isOpen() then return end  -- still open after a reconnect
    closeForm()
    question.onNo = Connection.returnToSignIn
    question.onYes = function(view, ...) send(event, {...}, function() view.refuse(Text.get("no_reply")) end) end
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
    NickNameOpen = function()
        -- The suggestion lets players continue who have no keyboard. The account's name is a secret: it signs the player in.
        local suggestion = Text.get("suggested_name", math.random(1000, 9999))
        openForm("CreateName", Dialogs.nameForm, {text = Text.get("new_game", account), name = suggestion})
    end,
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
for event, handler in pairs(eventHandlers) do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function()
        Timer.stop(replyTimer)
        if SceneMgr.GetInstance.mCurState ~= ESCENESTATE.LOBBY then handler() end
    end, SignIn)
end
-- This list is the last one that the server sends after the sign-in: the lobby can open.
Router.GetInstance:OnMsg(messageID.SsuitRaffle, function()
    if SignIn.ui then SceneMgr.GetInstance:SendMsg(ESceneEvent.OpenLobbyScene) end
end, "sign in")

return SignIn
