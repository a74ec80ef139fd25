-- Windows above the screens. The top window receives all touches until it is closed, and the keys that it has handlers for.
-- All other keys reach the top screen.
local Errors = require "lib.error_handling"
local List = require "lib.list"
local Timer = require "lib.timer"

local Window = {}
local stack = {}  -- from bottom to top: {window, view, keys}
local FadeOutTime = 0.5  -- seconds; longer than the fade-out of any window

--- Returns a key handler for Window.open that clicks a button of the window.
function Window.clickAction(name)
    return function(_, view) view:GetChild(name):Click() end
end

--- Opens a component with these values. Returns the window and the component. `keys` maps keys to handlers: {Escape =
--- Window.close, Enter = Window.clickAction "ok"}.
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

--- Passes a key to the top window. Returns false if it has no handler for it.
function Window.handleKey(key)
    local top = stack[#stack]
    local action = top and top.keys[key]
    if action then action(top.window, top.view) end
    return action ~= nil
end

return Window
