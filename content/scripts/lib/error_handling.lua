-- Error handling of the UI scripts. An error ends only the call that raised it. The player sees a toast, and the screen
-- or window in which it happened closes.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Errors = {}
local ReportAgainAfter = 60  -- seconds
local closeActions = setmetatable({}, {__mode = "k"})  -- element to function that closes it
local reported = {}

--- Calls `action` with these arguments. After an error it reports the error, runs `fallback` and returns false.
function Errors.try(action, fallback, ...)
    local isFine, message = pcall(action, ...)
    if isFine then return true end
    -- Raised again outside of this call: it is logged and reaches onError below.
    Timer.after(0, function() error(message, 0) end)
    if fallback then Errors.try(fallback) end
    return false
end

--- Sets how an element closes after an error in it, for example in the click handler of a button.
function Errors.setCloseAction(element, close) closeActions[element] = close end

--- Returns the close function of the element or of the nearest parent that has one.
local function findCloseAction(element)
    while element and not IsNull(element) do
        if closeActions[element] then return closeActions[element] end
        element = element.parent
    end
end

UI.Root.onError:Add(function(event)
    local close, message = findCloseAction(event.initiator), event.data
    if close then pcall(close) end
    if reported[message] and not event.initiator then return end  -- errors without an element may repeat every frame
    reported[message] = true
    Timer.after(ReportAgainAfter, function() reported[message] = nil end)
    require("lib.dialogs").toast(Text.get("broken_page"), "glyph://⚠")
end)

return Errors
