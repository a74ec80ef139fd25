-- A player without hands: he signs in by himself, looks for what he wants to press, and waits for what comes. For pictures, trials and
-- tests, never for the game. Whoever calls him runs in a coroutine that goes on in every frame:
--     Timer.every(0, coroutine.wrap(function() UiDriver.signIn "Tom" ... while true do coroutine.yield() end end))
local Text = require "lib.text"

local UiDriver = {receivedEvents = {}}  -- events since somebody last waited for them
local receivedEvents = UiDriver.receivedEvents
local MaxFrames = 3000  -- frames

for event in ("NickNameOpen OpenLobbyUI OpenLoginUI OpenBattleUI OpenReviveUI OpenBattleResultUI"):gmatch "%a+" do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() receivedEvents[event] = true end, receivedEvents)
end

--- Waits for an event, as long as it takes, or until `condition()` gives something, and gives that.
function UiDriver.waitFor(what, condition)
    if condition then
        for _ = 1, MaxFrames do
            local found = condition()
            if found then return found end
            coroutine.yield()
        end
        error("it never comes: " .. what, 2)
    end
    while not receivedEvents[what] do coroutine.yield() end
    receivedEvents[what] = nil
end

--- From the sign-in to the lobby. An account that is new gets its own name.
function UiDriver.signIn(name)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnsureLogin1, {name})
    while not (receivedEvents.NickNameOpen or receivedEvents.OpenLobbyUI) do coroutine.yield() end
    if receivedEvents.NickNameOpen then
        receivedEvents.NickNameOpen = nil
        SceneMgr.GetInstance:SendMsg(ESceneEvent.CreateName, {name})
    end
    UiDriver.waitFor "OpenLobbyUI"
end

-- ------------------------------------------------------------------ what he sees

--- A field of an element, nil where it has none of this name.
function UiDriver.fieldOf(element, field)
    local has, value = pcall(function() return element[field] end)
    return has and value or nil
end
local fieldOf = UiDriver.fieldOf

--- The screens and windows that can be seen, the topmost first.
function UiDriver.visibleScreens()
    local seen = {}
    for i = UI.Root.numChildren - 1, 0, -1 do
        local screen = UI.Root:GetChildAt(i)
        if screen.visible then seen[#seen + 1] = fieldOf(screen, "contentPane") or screen end
    end
    return seen
end

--- The topmost thing of this name: "header.back".
function UiDriver.find(path)
    for _, screen in ipairs(UiDriver.visibleScreens()) do
        local found = fieldOf(screen, "GetChild") and screen:GetChild(path)
        if found and found.visible then return found end
    end
end

--- The first thing for which `fits(thing)` is true, here or further down; on the whole screen the topmost.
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

--- A button that says this and can be pressed.
function UiDriver.findButton(text, element)
    return UiDriver.findElement(function(thing) return fieldOf(thing, "enabled") and thing.text == text end, element)
end

-- ------------------------------------------------------------------ what he does

function UiDriver.click(path)
    local button = UiDriver.waitFor(path, function() return UiDriver.find(path) end)
    UiDriver.waitFor(path .. " can be touched", function() return button:Click() end)
end

--- Presses the button with these words of the list, on the topmost screen that has it, and waits for the reply.
function UiDriver.clickButton(word, ...)
    local text = Text.get(word, ...)
    local button = UiDriver.waitFor("a button to " .. word, function()
        local found = UiDriver.findButton(text)
        return found and found:Click() and found
    end)
    UiDriver.waitFor("the reply to " .. word, function() return IsNull(button) or not button.waiting end)
end

return UiDriver
