-- Language, sound, and the way out.
local List = require "lib.list"
local Notice = require "lib.notice"
local Page = require "lib.page"
local Text = require "lib.text"

local Settings = Page.new{title = "settings"}
local languages = {[0] = "English", "繁體中文", "简体中文"}

local function sound(name, icon, volume, change)
    local isOn = volume > 0.05
    return {item = {icon = icon, quality = isOn and 2 or 0}, name = Text.say(name), text = Text.say(isOn and "on" or "off"),
            action = {text = Text.say(isOn and "turn_off" or "turn_on"), act = function() change(isOn and 0 or 0.5) end}}
end

function Settings:rows()
    local rows = {}
    for type = 0, 2 do
        rows[#rows + 1] = {
            item = {icon = "glyph://💬", quality = LanguageUtils.LanguageType == type and 1 or 0}, name = languages[type], text = "",
            action = {text = Text.say("choose"), reason = LanguageUtils.LanguageType == type and Text.say("chosen_one") or nil,
                      act = function() LanguageUtils.ChangeLanguage(type) self:show() end},
        }
    end
    local audio = AudioManager.GetInstance
    rows[#rows + 1] = sound("music", "glyph://🎵", audio.mBgmVolume, function(v) audio:ChangeBgmVolume(v) self:refresh() end)
    rows[#rows + 1] = sound("sounds", "glyph://🔔", audio.mOneShotVolume, function(v) audio:ChangeOneShotVolume(v) self:refresh() end)
    rows[#rows + 1] = {item = {icon = "glyph://🚪", quality = 0}, name = Text.say("sign_out"), text = PlayerDataMgr.GetInstance.mName,
                       action = {text = Text.say("leave"), act = function()
                           Notice.ask{icon = "glyph://🚪", title = Text.say("sign_out_question"), act = function()
                               self:close()
                               SceneMgr.GetInstance:SendMsg(ESceneEvent.ExitLobby)
                           end}
                       end}}
    return rows
end

return Settings
