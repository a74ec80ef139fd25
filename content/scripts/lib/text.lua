-- Texts for the player from lib.strings and from the tables. Texts in layouts are translated by the program.
local strings = require "lib.strings"

local Text = {}
local languages = {[0] = "en", "tw", "cn"}  -- language number to column; others are shown in English

--- Returns the text with this key. The arguments replace its %s.
function Text.get(key, ...)
    local row = strings[key] or error("there is no text called " .. key, 2)
    return row[languages[LanguageUtils.LanguageType] or "en"]:format(...)
end

--- Returns a text of LanguageConfig.
function Text.byId(id)
    if languages[LanguageUtils.LanguageType] then return LanguageUtils.GetStr(id) end
    local row = LanguageConfig.GetInstance:GetConfigItem(id)
    return row and row.en or tostring(id)
end

--- Returns the text of a row in AttrColourConfig: "Sword damage +4%". Nil for unknown ids.
function Text.attribute(id)
    local row = AttrColourConfig.GetInstance:GetConfigItem(id)
    return row and Text.byId(row.name)
end

--- Formats an integer with thousands separators: "128,460".
function Text.number(n)
    local digits = ("%d"):format(n)
    return (digits:reverse():gsub("(%d%d%d)", "%1,"):reverse():gsub("^(%-?),", "%1"))
end

--- Formats seconds: "02:35", from an hour on "3:02:35", from a day on in days.
function Text.time(seconds)
    seconds = math.max(0, seconds // 1)
    if seconds >= 86400 then return Text.get("days", seconds // 86400) end
    local clock = ("%02d:%02d"):format(seconds // 60 % 60, seconds % 60)
    return seconds >= 3600 and ("%d:%s"):format(seconds // 3600, clock) or clock
end

return Text
