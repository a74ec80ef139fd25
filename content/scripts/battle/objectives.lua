-- Map events: shows the current timed objective in the HUD, and announces other events with a toast.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local Text = require "lib.text"

local Objectives = {}
local Names = 35400  -- text ids of event names, by event
local activeEvents, completedCounts = {}, {}

function Objectives.reset() activeEvents, completedCounts = {}, {} end

--- Parses the progress text of an event into the remaining seconds and the rest: "24  12/30" gives 24 and "12/30". If
--- both are plain numbers, the first one is the delay before time counts, and the second one the remaining time.
local function parseProgress(event)
    local first, rest = event:GetTaskProgress():match "^%s*(%d+)%s*(.*)$"
    if not first then return end
    if rest ~= "" and not rest:find "/" then first, rest = rest, first ~= "0" and Text.get("seconds", first) or "" end
    return tonumber(first), rest
end

--- Returns the fields of the HUD's objective, or nil if the event shows no progress.
local function objectiveFields(event)
    local seconds, count = parseProgress(event)
    if not seconds then return end
    return {icon = "glyph://⚔", label = Text.byId(Names + event.mCfg.id), count = count, seconds = ("%d"):format(seconds),
            time = {from = 0, sweep = math.min(1, seconds / math.max(1, event.mCfg.time))}}
end

--- Announces new events and the results of finished objectives. Returns the fields of the objective to show, or nil.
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
