-- A player without hands: he signs in by himself, looks for what he wants to press, and waits for what comes. For pictures, trials and
-- tests, never for the game. Whoever calls him runs in a coroutine that goes on in every frame:
--     Timer.every(0, coroutine.wrap(function() Visitor.enter "Tom" ... while true do coroutine.yield() end end))
local Text = require "lib.text"

local Visitor = {heard = {}}  -- events since somebody last waited for them
local heard = Visitor.heard
local Patience = 3000  -- frames

for event in ("NickNameOpen OpenLobbyUI OpenLoginUI OpenBattleUI OpenReviveUI OpenBattleResultUI"):gmatch "%a+" do
    NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() heard[event] = true end, heard)
end

--- Waits for an event, as long as it takes, or until `condition()` gives something, and gives that.
function Visitor.wait(what, condition)
    if condition then
        for _ = 1, Patience do
            local found = condition()
            if found then return found end
            coroutine.yield()
        end
        error("it never comes: " .. what, 2)
    end
    while not heard[what] do coroutine.yield() end
    heard[what] = nil
end

--- From the sign-in to the lobby. An account that is new gets its own name.
function Visitor.enter(name)
    SceneMgr.GetInstance:SendMsg(ESceneEvent.EnsureLogin1, {name})
    while not (heard.NickNameOpen or heard.OpenLobbyUI) do coroutine.yield() end
    if heard.NickNameOpen then
        heard.NickNameOpen = nil
        SceneMgr.GetInstance:SendMsg(ESceneEvent.CreateName, {name})
    end
    Visitor.wait "OpenLobbyUI"
end

-- ------------------------------------------------------------------ what he sees

--- A field of an element, nil where it has none of this name.
function Visitor.read(element, field)
    local has, value = pcall(function() return element[field] end)
    return has and value or nil
end
local read = Visitor.read

--- The screens and windows that can be seen, the topmost first.
function Visitor.screens()
    local seen = {}
    for i = UI.Root.numChildren - 1, 0, -1 do
        local screen = UI.Root:GetChildAt(i)
        if screen.visible then seen[#seen + 1] = read(screen, "contentPane") or screen end
    end
    return seen
end

--- The topmost thing of this name: "header.back".
function Visitor.find(path)
    for _, screen in ipairs(Visitor.screens()) do
        local found = read(screen, "GetChild") and screen:GetChild(path)
        if found and found.visible then return found end
    end
end

--- The first thing for which `fits(thing)` is true, here or further down; on the whole screen the topmost.
function Visitor.search(fits, element)
    if not element then
        for _, screen in ipairs(Visitor.screens()) do
            local found = Visitor.search(fits, screen)
            if found then return found end
        end
        return
    end
    if not element.visible then return end
    if fits(element) then return element end
    for i = 0, (read(element, "numChildren") or 0) - 1 do
        local found = Visitor.search(fits, element:GetChildAt(i))
        if found then return found end
    end
end

--- A button that says this and can be pressed.
function Visitor.findButton(text, element)
    return Visitor.search(function(thing) return read(thing, "enabled") and thing.text == text end, element)
end

-- ------------------------------------------------------------------ what he does

function Visitor.click(path)
    local button = Visitor.wait(path, function() return Visitor.find(path) end)
    Visitor.wait(path .. " can be touched", function() return button:Click() end)
end

--- Presses the button with these words of the list, on the topmost screen that has it, and waits for the reply.
function Visitor.press(word, ...)
    local text = Text.say(word, ...)
    local button = Visitor.wait("a button to " .. word, function()
        local found = Visitor.findButton(text)
        return found and found:Click() and found
    end)
    Visitor.wait("the reply to " .. word, function() return IsNull(button) or not button.waiting end)
end

return Visitor
