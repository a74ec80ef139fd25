-- Texts as the player reads them. What stands in the layouts is translated there; these are the ones scripts put together.
local strings = require "lib.strings"

local Text = {}
local languages = {[0] = "en", "tw", "cn"}  -- by the number of the language

--- The words of this name, with the arguments where they hold %s.
function Text.get(key, ...)
    local row = strings[key] or error("there are no words called " .. key, 2)
    return row[languages[LanguageUtils.LanguageType]]:format(...)
end

--- A text of the tables.
function Text.byId(id)
    return LanguageUtils.GetStr(id)
end

--- What an effect of gear, relics or acupoints does: "Sword damage +4%". Nil for one that the tables do not know.
function Text.attribute(id)
    local row = AttrColourConfig.GetInstance:GetConfigItem(id)
    return row and Text.byId(row.name)
end

--- 128460 is "128,460".
function Text.number(n)
    local digits = ("%d"):format(n)
    return (digits:reverse():gsub("(%d%d%d)", "%1,"):reverse():gsub("^(%-?),", "%1"))
end

--- Seconds as "02:35", from an hour on as "3:02:35", from a day on in days.
function Text.time(seconds)
    seconds = math.max(0, seconds // 1)
    if seconds >= 86400 then return Text.get("days", seconds // 86400) end
    local clock = ("%02d:%02d"):format(seconds // 60 % 60, seconds % 60)
    return seconds >= 3600 and ("%d:%s"):format(seconds // 3600, clock) or clock
end

return Text
