-- What a mistake in a script does to the player. It ends one call and no more; here he is told of it, and what no longer answers
-- closes, so that he can always go on or leave.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Errors = {}
local ReportAgainAfter = 60  -- seconds until the same mistake is told again
local closeActions = setmetatable({}, {__mode = "k"})  -- by what stands on the screen: how it closes
local reported = {}

--- Calls `action` with these arguments. When it fails the player is told, `fallback` runs, and the answer is false.
function Errors.try(action, fallback, ...)
    local isFine, fault = pcall(action, ...)
    if isFine then return true end
    Timer.after(0, function() error(fault, 0) end)  -- for the log, and for who listens below
    if fallback then Errors.try(fallback) end
    return false
end

--- Says how an element closes once something that was pressed in it has failed.
function Errors.setCloseAction(element, close) closeActions[element] = close end

--- The way out of what this element stands in.
local function findCloseAction(element)
    while element and not IsNull(element) do
        if closeActions[element] then return closeActions[element] end
        element = element.parent
    end
end

UI.Root.onError:Add(function(event)
    local close, fault = findCloseAction(event.initiator), event.data
    if close then pcall(close) end
    if reported[fault] and not event.initiator then return end  -- it may come back in every frame
    reported[fault] = true
    Timer.after(ReportAgainAfter, function() reported[fault] = nil end)
    require("lib.dialogs").toast(Text.get("broken_page"), "glyph://⚠")
end)

return Errors
