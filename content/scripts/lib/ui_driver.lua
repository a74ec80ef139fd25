-- Drives the UI for tests, screenshots and measurements: signs in, finds elements, clicks them and waits for events.
-- Not used by the game. Call it from a coroutine that is resumed every frame:
--     Timer.every(0, coroutine.wrap(function() UiDriver.signIn "Tom" ... while true do coroutine.yield() end end))
local Text = require "lib.text"

local UiDriver = {receivedEvents = {}}  -- events that nothing has waited for yet
local receivedEvents = UiDriver.receivedEvents
local MaxFrames, MaxSeconds = 3000, 30  -- a wait fails after both: frames can be much faster than the server

for event in ("NickNameOpen OpenLobbyUI OpenLoginUI OpenBattleUI OpenReviveUI OpenBattleResultUI"):gmatch "%a+" do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() receivedEvents[event] = true end, receivedEvents)
end

--- Waits for the event `what`, without a limit. With a `condition` waits until `condition()` returns a true value, and
--- returns it; raises an error with the text `what` if it takes too long.
function UiDriver.waitFor(what, condition)
    if condition then
        local start, frames = os.time(), 0
        while frames < MaxFrames or os.time() - start < MaxSeconds do
            local found = condition()
            if found then return found end
            coroutine.yield()
            frames = frames + 1
        end
        error("timeout: " .. what, 2)
    end
    while not receivedEvents[what] do coroutine.yield() end
    receivedEvents[what] = nil
end

--- Signs in and waits for the lobby. A new account gets `name` as its nickname.
function UiDriver.signIn(name)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnsureLogin1, {name})
    while not (receivedEvents.NickNameOpen or receivedEvents.OpenLobbyUI) do coroutine.yield() end
    if receivedEvents.NickNameOpen then
        receivedEvents.NickNameOpen = nil
        SceneMgr.GetInstance:SendMsg(ESceneEvent.CreateName, {name})
    end
    UiDriver.waitFor "OpenLobbyUI"
end

-- ------------------------------------------------------------------ finding elements

--- Returns a field of an element, or nil if it has none with this name.
function UiDriver.fieldOf(element, field)
    local has, value = pcall(function() return element[field] end)
    return has and value or nil
end
local fieldOf = UiDriver.fieldOf

--- Returns the visible screens and windows, the topmost first.
function UiDriver.visibleScreens()
    local seen = {}
    for i = UI.Root.numChildren - 1, 0, -1 do
        local screen = UI.Root:GetChildAt(i)
        if screen.visible then seen[#seen + 1] = fieldOf(screen, "contentPane") or screen end
    end
    return seen
end

--- Returns the topmost visible element with this path, for example "header.back".
function UiDriver.find(path)
    for _, screen in ipairs(UiDriver.visibleScreens()) do
        local found = fieldOf(screen, "GetChild") and screen:GetChild(path)
        if found and found.visible then return found end
    end
end

--- Returns the first visible element for which `fits(element)` is true, in `element` or in the topmost screen that has
--- one.
function UiDriver.findElement(fits, element)
    if not element then
        for _, screen in ipairs(UiDriver.visibleScreens()) do
            local found = UiDriver.findElement(fits, screen)
            if found then return found end
        end
        return
    end
    if not element.visible then return end
    if fits(element) then return element end
    for i = 0, (fieldOf(element, "numChildren") or 0) - 1 do
        local found = UiDriver.findElement(fits, element:GetChildAt(i))
        if found then return found end
    end
end

--- Returns an enabled button with this text.
function UiDriver.findButton(text, element)
    return UiDriver.findElement(function(thing) return fieldOf(thing, "enabled") and thing.text == text end, element)
end

-- ------------------------------------------------------------------ clicking

function UiDriver.click(path)
    local button = UiDriver.waitFor(path, function() return UiDriver.find(path) end)
    UiDriver.waitFor(path .. " can be touched", function() return button:Click() end)
end

--- Clicks the topmost button with this text (a key of lib.strings) and waits for the reply to its request.
function UiDriver.clickButton(key, ...)
    local text = Text.get(key, ...)
    local button = UiDriver.waitFor("a button to " .. key, function()
        local found = UiDriver.findButton(text)
        return found and found:Click() and found
    end)
    UiDriver.waitFor("the reply to " .. key, function() return IsNull(button) or not button.waiting end)
end

return UiDriver
