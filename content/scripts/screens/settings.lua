-- Language and sound. In the lobby also the account.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Server = require "lib.server"
local Text = require "lib.text"
local Video = require "lib.video"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local Settings = Page:new{title = "settings", currencies = {}}
local languages = {[0] = "English", "繁體中文", "简体中文"}
local SilentVolume = 0.05  -- volumes up to this count as off

local function isInLobby() return SceneMgr.GetInstance.mCurState == ESCENESTATE.LOBBY end

function Settings:tabs()
    return isInLobby() and {Text.get("general"), Text.get("account")} or {}
end

function Settings:rows(tab)
    return tab == 1 and self:generalRows() or self:accountRows()
end

-- ---------------------------------------------------------------- general

function Settings:soundRow(name, icon, volume, change)
    local isOn = volume > SilentVolume
    return {item = {icon = icon, quality = isOn and 2 or 0}, name = Text.get(name),
            text = Text.get(isOn and "on" or "off"),
            action = {text = Text.get(isOn and "turn_off" or "turn_on"), onClick = function()
                change(AudioManager.GetInstance, isOn and 0 or 0.5)
                self:refresh()
            end}}
end

function Settings:generalRows()
    local rows = {}
    for type = 0, 2 do
        local isChosen = LanguageUtils.LanguageType == type
        rows[#rows + 1] = {
            item = {icon = "glyph://💬", quality = isChosen and 1 or 0}, name = languages[type],
            action = {text = Text.get("choose"), finishedText = isChosen and Text.get("chosen_one"),
                      onClick = function() LanguageUtils.ChangeLanguage(type) end},
        }
    end
    local audio = AudioManager.GetInstance
    rows[#rows + 1] = self:soundRow("music", "glyph://🎵", audio.mBgmVolume, audio.ChangeBgmVolume)
    rows[#rows + 1] = self:soundRow("sounds", "glyph://🔔", audio.mOneShotVolume, audio.ChangeOneShotVolume)
    rows[#rows + 1] = {item = {icon = "glyph://🎬", quality = 0}, name = Text.get("story"), text = Text.get("story_text"),
                       action = {text = Text.get("watch"), onClick = function() Video.play(Video.Story) end}}
    return rows
end

-- ---------------------------------------------------------------- account

--- Returns the reply handlers for a form: one that closes it if the request was granted, and one that shows an error in it.
local function replyHandlers(form, text)
    return function(reply)
        if not reply then return form.refuse(Text.get("no_reply")) end
        if reply.result ~= 0 then return end
        form.close()
        Dialogs.toast(text, "glyph://✨")
    end, form.refuse
end

local function rename()
    Dialogs.nameForm{name = PlayerDataMgr.GetInstance.mName, onYes = function(form, name)
        Server.request("CreateName", {name}, replyHandlers(form, Text.get("renamed", name)))
    end}
end

local function feedback()
    Dialogs.form{icon = "glyph://💌", title = Text.get("feedback"), text = Text.get("feedback_text"),
                 fields = {{prompt = Text.get("your_words"), maxLength = 200}}, yes = Text.get("send_letter"),
                 onYes = function(form, text)
        Server.sendMessage("Feedback", {type = 1, text = text}, replyHandlers(form, Text.get("feedback_thanks")))
    end}
end

--- Returns the icon of a pet. A newer server may know pets that the tables lack.
local function petIcon(id)
    local row = HeadConfig.GetInstance:GetConfigItem(id)
    return Items.iconById(row and row.resId or 0)
end

--- Lets the player choose a pet. `list` is the reply with the pets that the account has.
local function choosePet(list)
    local player = PlayerDataMgr.GetInstance
    local window, view = Window.open("lobby/ItemPicker", {title = Text.get("pet")}, {Escape = Window.close})
    Widgets.fillList(view:GetChild("items"), List.map(list.heads), function(cell, head)
        cell:Fill(Widgets.itemFields{icon = petIcon(head), quality = head == player.mHeadId and 4 or 0})
        cell.onClick:Set(function()
            Window.close(window)
            Server.sendMessage("PlayerHeadChange", {head = head, frame = player.mFrameId})
        end)
    end)
    window.onClickOutside:Add(function() Window.close(window) end)
end

local function delete()
    Dialogs.confirm{icon = "glyph://🍂", title = Text.get("delete_question"), text = Text.get("delete_result"),
                    yes = Text.get("delete"), no = Text.get("keep"),
                    onYes = function() Server.request("CDeleteUser") end}
end

local function signOut()
    Dialogs.confirm{icon = "glyph://🚪", title = Text.get("sign_out_question"), text = Text.get("sign_out_text"),
                    yes = Text.get("sign_out"), no = Text.get("stay"),
                    onYes = function() SceneMgr.GetInstance:SendMsg(ESceneEvent.ExitLobby) end}
end

function Settings:accountRows()
    local function row(icon, name, text, verb, act)
        return {item = {icon = icon, quality = 0}, name = Text.get(name), text = text,
                action = {text = Text.get(verb), onClick = act}}
    end
    local player = PlayerDataMgr.GetInstance
    return {
        row("glyph://🍃", "your_name", player.mName, "change", rename),
        {item = {icon = petIcon(player.mHeadId), quality = 0}, name = Text.get("pet"), text = Text.get("pet_text"),
         action = {text = Text.get("change"), request = {"PlayerHeadList"}, onSuccess = choosePet}},
        row("glyph://💌", "feedback", Text.get("feedback_text"), "write", feedback),
        row("glyph://🚪", "sign_out", Text.get("sign_out_text"), "sign_out", signOut),
        row("glyph://🍂", "delete_account", Text.get("delete_text"), "delete", delete),
    }
end

return Settings
