-- Windows: components that come up over the screens and take all touches and keys until they are closed.
local List = require "lib.list"
local Rescue = require "lib.rescue"
local Timer = require "lib.timer"

local Window = {}
local open = {}  -- from the bottom up: {window, view, keys}
local LeavingTime = 0.5  -- seconds, longer than any window takes to fade

--- What a key does that presses this button of the window.
function Window.button(name)
    return function(_, view) view:GetChild(name):Click() end
end

--- Opens "lobby/Rewards" with these values. What it gives has the component as `contentPane`. `keys` says what it does when one is
--- pressed: {Escape = Window.close, Enter = Window.button "ok"}.
function Window.open(component, values, keys)
    local view = UI.Package.Create(component:match("(.+)/(.+)"))
    view:Fill(values)
    local window = UI.Window()
    window.contentPane = view
    window:Show()
    open[#open + 1] = {window = window, view = view, keys = keys or {}}
    Rescue.exit(window, function() Window.close(window) end)
    return window, view
end

function Window.close(window)
    local place = List.find(open, function(one) return one.window == window end)
    if not place then return end
    table.remove(open, place)
    window:Hide()
    Timer.after(LeavingTime, function() window:Dispose() end)
end

function Window.closeAll()
    while open[1] do Window.close(open[1].window) end
end

function Window.isOpen() return #open > 0 end

--- Gives a key to the topmost one. False where none knows it.
function Window.press(key)
    local top = open[#open]
    local act = top and top.keys[key]
    if act then act(top.window, top.view) end
    return act ~= nil
end

return Window
