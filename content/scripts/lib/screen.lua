-- Screens: tables that show one component of a UI package over the whole window. They lie one above the other, and only the
-- topmost is seen.
--   component   "lobby/Lobby"
--   stage       the stage of the scene that is seen with it, none behind a full page
--   events      after which it shows something else, besides those that concern all screens
--   onOpen(...) runs when it has been made, with what `show` was given
--   refresh()   fills it in, then and after each event
--   onClose()   runs before it goes
--   onKey(key)  hears of each key that neither a field nor a window takes
local Errors = require "lib.error_handling"
local List = require "lib.list"
local Stage = require "lib.stage"
local Timer = require "lib.timer"

local Screen = {events = {}}
local commonEvents = {"UpdatePlayerData", "RefreshPackage", "LanguageChanged"}
local stack, top = {}, nil  -- from the bottom up; the topmost of them

--- A screen with these fields, or a kind of screens that others build upon.
function Screen:new(fields)
    self.__index = self
    return setmetatable(fields, self)
end

--- Whether the one that came to light shows all it has to.
local function updateTop()
    if stack[#stack] == top then return true end
    top = stack[#stack]
    for _, screen in ipairs(stack) do screen.ui.visible = screen == top end
    return Errors.try(function()
        Stage.show(top and top.stage)
        if top then top:refresh() end
        Screen.onTopChanged()
    end)
end

local function create(screen, ...)
    local events = List.concat(commonEvents, screen.events)
    for _, event in ipairs(events) do
        if not GameEvent[event] then error(("%s: there is no event %s"):format(screen.title or screen.component, event), 0) end
    end
    screen.timers = {}
    screen.ui = UI.Package.Create(screen.component:match("(.+)/(.+)"))
    UI.Root:AddChildAt(screen.ui, #stack)  -- below all windows
    stack[#stack + 1] = screen
    screen.ui:MakeFullScreen()
    for _, event in ipairs(events) do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() screen:scheduleRefresh() end, screen) end
    screen:onOpen(...)
end

--- False when it could not be made, and is gone again. The lowest screen has no other to go back to: it may lack something.
function Screen:show(...)
    if self.ui then Screen.close(self) end
    local isCreated = Errors.try(create, nil, self, ...)
    if isCreated then Errors.setCloseAction(self.ui, function() if stack[1] ~= self then Screen.close(self) end end) end
    local isComplete = isCreated and updateTop()
    if isComplete or isCreated and stack[1] == self then
        self.ui:Play("in")
        return true
    end
    Screen.close(self)
    return false
end

function Screen:close()
    if not self.ui then return end
    for _, timer in ipairs(self.timers) do Timer.stop(timer) end
    Errors.try(self.onClose, nil, self)  -- whatever that does, the screen goes
    for _, event in ipairs(List.concat(commonEvents, self.events)) do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    table.remove(stack, List.findIndex(stack, function(screen) return screen == self end))
    self.ui:Dispose()
    self.ui = nil
    updateTop()
end

--- Calls `act` every so many seconds while it stands.
function Screen:every(seconds, act) self.timers[#self.timers + 1] = Timer.every(seconds, act) end

--- Ends all of them, the lowest first, so that none comes to light in between.
function Screen.closeAll()
    while stack[1] do Screen.close(stack[1]) end
end

--- Shows what has changed, once for all changes of a moment. One that is covered shows it when it comes to light.
function Screen:scheduleRefresh()
    if self.isRefreshScheduled then return end
    self.isRefreshScheduled = true
    Timer.after(0, function()
        self.isRefreshScheduled = false
        if self == top then self:refresh() end
    end)
end

--- For news that no event tells of.
function Screen.refreshTop()
    if top then top:refresh() end
end

--- Gives a key to the one that is seen.
function Screen.sendKey(key)
    if top then top:onKey(key) end
end

--- Where a line of news covers nothing of importance: its middle and its top.
function Screen:toastPosition() return UI.Root.width / 2, 104 end
function Screen.currentToastPosition()
    local isKnown, x, y = pcall(function() return (top or Screen):toastPosition() end)
    if isKnown then return x, y end
    return Screen:toastPosition()
end

function Screen.onTopChanged() end  -- another one: what lies above it may have to move
function Screen:onOpen() end
function Screen:refresh() end
function Screen:onClose() end
function Screen:onKey() end

return Screen
