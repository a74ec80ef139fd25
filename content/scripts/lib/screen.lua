-- Base of all screens. A screen shows a component of a UI package in the whole window. Screens form a stack, and only
-- the top one is visible. Fields and callbacks:
--   component   "lobby/Lobby"
--   stage       the stage of the lobby scene that is visible with the screen; nil behind a full page
--   events      game events after which it is refreshed, in addition to the common ones
--   onOpen(...) runs after its creation, with the arguments of `show`
--   refresh()   fills it with data: after onOpen, after each event, and when it becomes the top screen
--   onClose()   runs before it is destroyed
--   onKey(key)  receives keys that neither an input field nor a window handles
local Errors = require "lib.error_handling"
local List = require "lib.list"
local Stage = require "lib.stage"
local Timer = require "lib.timer"

local Screen = {events = {}}
local commonEvents = {"UpdatePlayerData", "RefreshPackage", "LanguageChanged"}
local stack, top = {}, nil  -- from bottom to top

--- Creates a screen with these fields, or a base for other screens.
function Screen:new(fields)
    self.__index = self
    return setmetatable(fields, self)
end

--- Shows the top screen of the stack and hides the others. Returns false after an error in its refresh.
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
    local function refresh() screen:scheduleRefresh() end
    for _, event in ipairs(events) do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], refresh, screen) end
    screen:onOpen(...)
end

--- Opens the screen. After an error it is closed again and the result is false; the bottom screen stays open, because
--- there is none to return to.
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
    Errors.try(self.onClose, nil, self)  -- an error in onClose does not keep the screen open
    for _, event in ipairs(List.concat(commonEvents, self.events)) do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    table.remove(stack, List.findIndex(stack, function(screen) return screen == self end))
    self.ui:Dispose()
    self.ui = nil
    updateTop()
end

--- Calls `action` at this interval until the screen closes.
function Screen:every(seconds, action) self.timers[#self.timers + 1] = Timer.every(seconds, action) end

--- Closes all screens, the bottom one first, so that none of the others becomes visible in between.
function Screen.closeAll()
    while stack[1] do Screen.close(stack[1]) end
end

--- Refreshes the screen in the next frame, once for all changes until then. A covered screen is refreshed when it
--- becomes the top one.
function Screen:scheduleRefresh()
    if self.isRefreshScheduled then return end
    self.isRefreshScheduled = true
    Timer.after(0, function()
        self.isRefreshScheduled = false
        if self == top then self:refresh() end
    end)
end

--- Refreshes the top screen after a change that raises no event.
function Screen.refreshTop()
    if top then top:refresh() end
end

--- Passes a key to the top screen.
function Screen.sendKey(key)
    if top then top:onKey(key) end
end

--- Returns where a toast covers nothing important: the x of its centre and the y of its top.
function Screen:toastPosition() return UI.Root.width / 2, 104 end
function Screen.currentToastPosition()
    local isKnown, x, y = pcall(function() return (top or Screen):toastPosition() end)
    if isKnown then return x, y end
    return Screen:toastPosition()
end

function Screen.onTopChanged() end  -- called after another screen has become the top one; lib.dialogs moves its toast
function Screen:onOpen() end
function Screen:refresh() end
function Screen:onClose() end
function Screen:onKey() end

return Screen
