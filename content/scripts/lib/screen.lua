-- Screens: tables that show one component of a UI package over the whole window. They lie one above the other, and only the
-- topmost is seen.
--   component   "lobby/Lobby"
--   stage       the stage of the scene that is seen with it, none behind a full page
--   events      after which it shows something else, besides those that concern all screens
--   open(...)   runs when it has been made, with what `show` was given
--   refresh()   fills it in, then and after each event
--   ended()     runs before it goes
--   press(key)  hears of each key that neither a field nor a window takes
local List = require "lib.list"
local Rescue = require "lib.rescue"
local Stage = require "lib.stage"
local Timer = require "lib.timer"

local Screen = {events = {}}
local always = {"UpdatePlayerData", "RefreshPackage", "LanguageChanged"}
local shown, seen = {}, nil  -- from the bottom up; the topmost of them

--- A screen with these fields, or a kind of screens that others build upon.
function Screen:new(fields)
    self.__index = self
    return setmetatable(fields, self)
end

--- Whether the one that came to light shows all it has to.
local function showTop()
    if shown[#shown] == seen then return true end
    seen = shown[#shown]
    for _, screen in ipairs(shown) do screen.ui.visible = screen == seen end
    return Rescue.try(function()
        Stage.show(seen and seen.stage)
        if seen then seen:refresh() end
        Screen.onSeen()
    end)
end

local function make(screen, ...)
    local events = List.join(always, screen.events)
    for _, event in ipairs(events) do
        if not GameEvent[event] then error(("%s: there is no event %s"):format(screen.title or screen.component, event), 0) end
    end
    screen.timers = {}
    screen.ui = UI.Package.Create(screen.component:match("(.+)/(.+)"))
    UI.Root:AddChildAt(screen.ui, #shown)  -- below all windows
    shown[#shown + 1] = screen
    screen.ui:MakeFullScreen()
    for _, event in ipairs(events) do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() screen:changed() end, screen) end
    screen:open(...)
end

--- False when it could not be made, and is gone again. The lowest screen has no other to go back to: it may lack something.
function Screen:show(...)
    if self.ui then Screen.close(self) end
    local isMade = Rescue.try(make, nil, self, ...)
    if isMade then Rescue.exit(self.ui, function() if shown[1] ~= self then Screen.close(self) end end) end
    local isWhole = isMade and showTop()
    if isWhole or isMade and shown[1] == self then
        self.ui:Play("in")
        return true
    end
    Screen.close(self)
    return false
end

function Screen:close()
    if not self.ui then return end
    for _, timer in ipairs(self.timers) do Timer.stop(timer) end
    Rescue.try(self.ended, nil, self)  -- whatever that does, the screen goes
    for _, event in ipairs(List.join(always, self.events)) do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    table.remove(shown, List.find(shown, function(screen) return screen == self end))
    self.ui:Dispose()
    self.ui = nil
    showTop()
end

--- Calls `act` every so many seconds while it stands.
function Screen:every(seconds, act) self.timers[#self.timers + 1] = Timer.every(seconds, act) end

--- Ends all of them, the lowest first, so that none comes to light in between.
function Screen.closeAll()
    while shown[1] do Screen.close(shown[1]) end
end

--- Shows what has changed, once for all changes of a moment. One that is covered shows it when it comes to light.
function Screen:changed()
    if self.isStale then return end
    self.isStale = true
    Timer.after(0, function()
        self.isStale = false
        if self == seen then self:refresh() end
    end)
end

--- For news that no event tells of.
function Screen.refreshSeen()
    if seen then seen:refresh() end
end

--- Gives a key to the one that is seen.
function Screen.pressSeen(key)
    if seen then seen:press(key) end
end

--- Where a line of news covers nothing of importance: its middle and its top.
function Screen:newsPlace() return UI.Root.width / 2, 104 end
function Screen.whereToTell()
    local isKnown, x, y = pcall(function() return (seen or Screen):newsPlace() end)
    if isKnown then return x, y end
    return Screen:newsPlace()
end

function Screen.onSeen() end  -- another one: what lies above it may have to move
function Screen:open() end
function Screen:refresh() end
function Screen:ended() end
function Screen:press() end

return Screen
