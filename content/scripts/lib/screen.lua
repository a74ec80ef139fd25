-- Screens: tables that show one component of a UI package over the whole window. They lie one above the other, and only the
-- topmost is seen.
--   component   "lobby/Lobby"
--   stage       the stage of the scene that is seen with it, none behind a full page
--   events      after which it shows something else, besides those that concern all screens
--   open(...)   runs when it has been made, with what `show` was given
--   refresh()   fills it in, then and after each event
local List = require "lib.list"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Screen = {events = {}}
local always = {"UpdatePlayerData", "RefreshPackage", "LanguageChanged"}
local shown, seen = {}, nil  -- from the bottom up; the topmost of them

--- A screen with these fields, or a kind of screens that others build upon.
function Screen:new(fields)
    self.__index = self
    return setmetatable(fields, self)
end

local function showTop()
    if shown[#shown] == seen then return end
    seen = shown[#shown]
    for _, screen in ipairs(shown) do screen.ui.visible = screen == seen end
    Stage.show(seen and seen.stage)
    if seen then seen:refresh() end
end

function Screen:show(...)
    if self.ui then self:close() end
    self.ui = UI.Package.Create(self.component:match("(.+)/(.+)"))
    UI.Root:AddChildAt(self.ui, #shown)  -- below all windows
    self.ui:MakeFullScreen()
    for _, event in ipairs(List.join(always, self.events)) do
        if not GameEvent[event] then error("there is no event " .. event) end
        NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], function() self:changed() end, self)
    end
    shown[#shown + 1] = self
    local isFine, fault = pcall(function(...)
        self:open(...)
        showTop()
        self.ui:Play("in")
    end, ...)
    if isFine then return end
    pcall(self.close, self)  -- half a page has no way back
    require("lib.notice").say(Text.say("broken_page"), "glyph://⚠")
    error(fault, 0)
end

function Screen:close()
    if not self.ui then return end
    for _, event in ipairs(List.join(always, self.events)) do NotifyMgr.GetInstance:UnLuaMsg(GameEvent[event], self) end
    table.remove(shown, List.find(shown, function(screen) return screen == self end))
    self.ui:Dispose()
    self.ui = nil
    showTop()
end

--- Ends all of them, the lowest first, so that none comes to light in between.
function Screen.closeAll()
    while shown[1] do shown[1]:close() end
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

--- Where a line of news covers nothing of importance: its middle and its top.
function Screen:newsPlace() return UI.Root.width / 2, 104 end
function Screen.whereToTell() return (seen or Screen):newsPlace() end

function Screen:open() end
function Screen:refresh() end

return Screen
