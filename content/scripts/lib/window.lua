-- Windows: components that come up over the screens and take all touches and keys until they are closed.
local Errors = require "lib.error_handling"
local List = require "lib.list"
local Timer = require "lib.timer"

local Window = {}
local stack = {}  -- from the bottom up: {window, view, keys}
local FadeOutTime = 0.5  -- seconds, longer than any window takes to fade

--- What a key does that presses this button of the window.
function Window.clickAction(name)
    return function(_, view) view:GetChild(name):Click() end
end

--- Opens "lobby/Rewards" with these values. What it gives has the component as `contentPane`. `keys` says what it does when one is
--- pressed: {Escape = Window.close, Enter = Window.clickAction "ok"}.
function Window.open(component, values, keys)
    local view = UI.Package.Create(component:match("(.+)/(.+)"))
    view:Fill(values)
    local window = UI.Window()
    window.contentPane = view
    window:Show()
    stack[#stack + 1] = {window = window, view = view, keys = keys or {}}
    Errors.setCloseAction(window, function() Window.close(window) end)
    return window, view
end

function Window.close(window)
    local place = List.findIndex(stack, function(one) return one.window == window end)
    if not place then return end
    table.remove(stack, place)
    window:Hide()
    Timer.after(FadeOutTime, function() window:Dispose() end)
end

function Window.closeAll()
    while stack[1] do Window.close(stack[1].window) end
end

function Window.isOpen() return #stack > 0 end

--- Gives a key to the topmost one. False where none knows it.
function Window.handleKey(key)
    local top = stack[#stack]
    local act = top and top.keys[key]
    if act then act(top.window, top.view) end
    return act ~= nil
end

return Window
