-- Dialogues between two characters, one line at a time. A click shows the next line.
local Items = require "lib.items"
local Text = require "lib.text"
local Window = require "lib.window"

local Dialogue = {}
local Left = 1  -- value of `NameLocal` for the speaker on the left

function Dialogue.show(id)
    local lines, index = TalkConfig.GetInstance:GetConfigItem(id).talkGroup, 0
    local next
    local function press() next() end
    local window, view = Window.open("features/Dialogue", {}, {Enter = press, Space = press, Escape = Window.close})
    function next()
        if index >= lines.Count then return Window.close(window) end
        local line = TalkDetailConfig.GetInstance:GetConfigItem(lines[index])
        index = index + 1
        view:Fill{left = Items.iconById(line.leftSpine), right = Items.iconById(line.rightSpine),
                  speaks = line.NameLocal == Left and "left" or "right", speaker = Text.byId(line.Name),
                  line = Text.byId(line.talkDes)}
    end
    view.onClick:Add(next)
    next()
end

return Dialogue
