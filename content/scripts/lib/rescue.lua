-- What a mistake in a script does to the player. It ends one call and no more; here he is told of it, and what no longer answers
-- closes, so that he can always go on or leave.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Rescue = {}
local ToldAgainAfter = 60  -- seconds until the same mistake is told again
local exits = setmetatable({}, {__mode = "k"})  -- by what stands on the screen: how it closes
local told = {}

--- Calls `act` with these arguments. When it fails the player is told, `instead` runs, and the answer is false.
function Rescue.try(act, instead, ...)
    local isFine, fault = pcall(act, ...)
    if isFine then return true end
    Timer.after(0, function() error(fault, 0) end)  -- for the log, and for who listens below
    if instead then Rescue.try(instead) end
    return false
end

--- Says how an element closes once something that was pressed in it has failed.
function Rescue.exit(element, close) exits[element] = close end

--- The way out of what this element stands in.
local function exitOf(element)
    while element and not IsNull(element) do
        if exits[element] then return exits[element] end
        element = element.parent
    end
end

UI.Root.onError:Add(function(event)
    local close, fault = exitOf(event.initiator), event.data
    if close then pcall(close) end
    if told[fault] and not event.initiator then return end  -- it may come back in every frame
    told[fault] = true
    Timer.after(ToldAgainAfter, function() told[fault] = nil end)
    require("lib.notice").say(Text.say("broken_page"), "glyph://⚠")
end)

return Rescue
