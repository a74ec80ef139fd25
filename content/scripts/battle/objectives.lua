-- Events of the realm: goals against the clock stand above the field, visits and weather are only told.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"

local Objectives = {}
local Names = 35400  -- texts of the events
local activeEvents, completedCounts = {}, {}

function Objectives.reset() activeEvents, completedCounts = {}, {} end

--- "24  12/30" is time and progress. A lone second number is the time, the first one then what must pass before it counts.
local function parseProgress(event)
    local first, rest = event:GetTaskProgress():match "^%s*(%d+)%s*(.*)$"
    if not first then return end
    if rest ~= "" and not rest:find "/" then first, rest = rest, first ~= "0" and Text.get("seconds", first) or "" end
    return tonumber(first), rest
end

--- What the goal of now asks for; nothing without one.
local function objectiveFields(event)
    local seconds, count = parseProgress(event)
    if not seconds then return end
    return {icon = "glyph://⚔", label = Text.byId(Names + event.mCfg.id), count = count, seconds = ("%d"):format(seconds),
            time = {from = 0, sweep = math.min(1, seconds / math.max(1, event.mCfg.time))}}
end

--- Tells of those that begin, and of the goals that were reached. Gives the one to be shown.
function Objectives.update()
    local shown, now = nil, {}
    for _, event in ipairs(List.map(UnitMgr.GetInstance.mEventLst)) do
        local row = event.mCfg
        now[row.id] = row
        if row.showTask then
            shown = shown or objectiveFields(event)
        elseif row.showEvent and not activeEvents[row.id] then
            Dialogs.toast(Text.byId(Names + row.id), "glyph://📣")
        end
    end
    for id, row in pairs(activeEvents) do
        local times = GameMgr.GetInstance.mMapEventLst[id] or 0
        if not now[id] and row.showTask then
            Dialogs.toast(Text.get(times > (completedCounts[id] or 0) and "goal_reached" or "goal_missed"), "glyph://🏮")
        end
        if not now[id] then completedCounts[id] = times end
    end
    activeEvents = now
    return shown
end

return Objectives
