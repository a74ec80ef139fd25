-- Screens: tables that show one component of a UI package. `open` runs when it has been made, `refresh` fills it in, then
-- and after each of its events, `close` takes it away.
local Screen = {}
Screen.__index = Screen

--- "lobby/Lobby" and the names of the events after which the player sees something else.
function Screen.new(component, events)
    return setmetatable({component = component, events = events or {}}, Screen)
end

--- A kind of screen that builds upon this one.
function Screen:extend(fields)
    fields.__index = fields
    return setmetatable(fields, {__index = self})
end

function Screen:show(...)
    if self.ui then self:close() end
    self.ui = UI.Package.Create(self.component:match("(.+)/(.+)"))
    UI.Root:AddChild(self.ui)
    self.ui:MakeFullScreen()
    for _, event in ipairs(self.events) do
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() self:refresh() end, self)
    end
    self:open(...)
    self:refresh()
end

function Screen:close()
    if not self.ui then return end
    for _, event in ipairs(self.events) do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    self.ui:Dispose()
    self.ui = nil
end

function Screen:open() end
function Screen:refresh() end

return Screen
