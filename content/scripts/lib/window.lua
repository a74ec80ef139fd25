-- Windows: components that come up over the screens and take all touches until they are closed.
local Rescue = require "lib.rescue"
local Timer = require "lib.timer"

local Window = {}
local open = {}
local LeavingTime = 0.5  -- seconds, longer than any window takes to fade

--- Opens "lobby/Rewards" with these values. What it gives has the component as `contentPane`.
function Window.open(component, values)
    local view = UI.Package.Create(component:match("(.+)/(.+)"))
    view:Fill(values)
    local window = UI.Window()
    window.contentPane = view
    window:Show()
    open[window] = true
    Rescue.exit(window, function() Window.close(window) end)
    return window, view
end

function Window.close(window)
    if not open[window] then return end
    open[window] = nil
    window:Hide()
    Timer.after(LeavingTime, function() window:Dispose() end)
end

function Window.closeAll()
    for window in pairs(open) do Window.close(window) end
end

return Window
