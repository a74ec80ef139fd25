-- Language and sound; for who has signed in also his account.
local Film = require "lib.film"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Notice = require "lib.notice"
local Page = require "lib.page"
local Server = require "lib.server"
local Text = require "lib.text"
local Window = require "lib.window"

local Settings = Page:new{title = "settings", purse = {}}
local languages = {[0] = "English", "繁體中文", "简体中文"}
local Quiet = 0.05  -- a volume below is silence

local function isInLobby() return SceneMgr.GetInstance.mCurState == ESCENESTATE.LOBBY end

function Settings:tabs()
    return isInLobby() and {Text.say("general"), Text.say("account")} or {}
end

function Settings:rows(tab)
    return tab == 1 and self:general() or self:account()
end

-- ---------------------------------------------------------------- general

function Settings:sound(name, icon, volume, change)
    local isOn = volume > Quiet
    return {item = {icon = icon, quality = isOn and 2 or 0}, name = Text.say(name),
            text = Text.say(isOn and "on" or "off"),
            action = {text = Text.say(isOn and "turn_off" or "turn_on"), act = function()
                change(AudioManager.GetInstance, isOn and 0 or 0.5)
                self:refresh()
            end}}
end

function Settings:general()
    local rows = {}
    for type = 0, 2 do
        local isChosen = LanguageUtils.LanguageType == type
        rows[#rows + 1] = {
            item = {icon = "glyph://💬", quality = isChosen and 1 or 0}, name = languages[type],
            action = {text = Text.say("choose"), over = isChosen and Text.say("chosen_one"),
                      act = function() LanguageUtils.ChangeLanguage(type) end},
        }
    end
    local audio = AudioManager.GetInstance
    rows[#rows + 1] = self:sound("music", "glyph://🎵", audio.mBgmVolume, audio.ChangeBgmVolume)
    rows[#rows + 1] = self:sound("sounds", "glyph://🔔", audio.mOneShotVolume, audio.ChangeOneShotVolume)
    rows[#rows + 1] = {item = {icon = "glyph://🎬", quality = 0}, name = Text.say("story"), text = Text.say("story_text"),
                       action = {text = Text.say("watch"), act = function() Film.play(Film.Story) end}}
    return rows
end

-- ---------------------------------------------------------------- account

--- Sends what the player wrote, and closes the form once it was taken.
local function answer(form, text)
    return function(reply)
        if not reply then return form.refuse(Text.say("no_reply")) end
        if reply.result ~= 0 then return form.refuse(Text.of(300 + reply.result)) end
        form.close()
        Notice.say(text, "glyph://✨")
    end
end

local function rename()
    Notice.writeName{act = function(form, name)
        Server.ask("CreateName", {name}, answer(form, Text.say("renamed", name)))
    end}
end

local function feedback()
    Notice.write{icon = "glyph://💌", title = Text.say("feedback"), text = Text.say("feedback_text"),
                 fields = {{prompt = Text.say("your_words"), maxLength = 200}}, yes = Text.say("send_letter"),
                 act = function(form, text)
        Server.send("Feedback", {type = 1, text = text}, answer(form, Text.say("feedback_thanks")))
    end}
end

--- The animals that walk with the player: the server knows which of them are his.
local function chooseAnimal(list)
    local player = PlayerDataMgr.GetInstance
    local window, view = Window.open("lobby/Choice", {title = Text.say("animal")}, {Escape = Window.close})
    Kit.list(view:GetChild("items"), List.of(list.heads), function(cell, head)
        cell:Fill(Kit.item{icon = Items.picture(HeadConfig.GetInstance:GetConfigItem(head).resId),
                           quality = head == player.mHeadId and 4 or 0})
        cell.onClick:Set(function()
            Window.close(window)
            Server.send("PlayerHeadChange", {head = head, frame = player.mFrameId}, function() end)
        end)
    end)
    window.onClickOutside:Add(function() Window.close(window) end)
end

local function delete()
    Notice.ask{icon = "glyph://🍂", title = Text.say("delete_question"), text = Text.say("delete_result"),
               yes = Text.say("delete"), no = Text.say("keep"),
               act = function() Server.ask("CDeleteUser", {}, function() end) end}
end

local function signOut()
    Notice.ask{icon = "glyph://🚪", title = Text.say("sign_out_question"), text = Text.say("sign_out_text"), yes = Text.say("sign_out"), no = Text.say("stay"),
               act = function() SceneMgr.GetInstance:SendMsg(ESceneEvent.ExitLobby) end}
end

function Settings:account()
    local function row(icon, name, text, verb, act)
        return {item = {icon = icon, quality = 0}, name = Text.say(name), text = text,
                action = {text = Text.say(verb), act = act}}
    end
    local player = PlayerDataMgr.GetInstance
    local animal = Items.picture(HeadConfig.GetInstance:GetConfigItem(player.mHeadId).resId)
    return {
        row("glyph://🍃", "your_name", player.mName, "change", rename),
        {item = {icon = animal, quality = 0}, name = Text.say("animal"), text = Text.say("animal_text"),
         action = {text = Text.say("change"), ask = {"PlayerHeadList"}, done = chooseAnimal}},
        row("glyph://💌", "feedback", Text.say("feedback_text"), "write", feedback),
        row("glyph://🚪", "sign_out", Text.say("sign_out_text"), "sign_out", signOut),
        row("glyph://🍂", "delete_account", Text.say("delete_text"), "delete", delete),
    }
end

return Settings
