-- Events of the realm: goals against the clock stand above the field, visits and weather are only told.
local List = require "lib.list"
local Notice = require "lib.notice"
local Text = require "lib.text"

local Goals = {}
local Names = 35400  -- texts of the events
local known, won = {}, {}

function Goals.begin() known, won = {}, {} end

--- "24  12/30" is time and progress. A lone second number is the time, the first one then what must pass before it counts.
local function read(event)
    local first, rest = event:GetTaskProgress():match "^%s*(%d+)%s*(.*)$"
    if not first then return end
    if rest ~= "" and not rest:find "/" then first, rest = rest, first ~= "0" and Text.say("seconds", first) or "" end
    return tonumber(first), rest
end

--- What the goal of now asks for; nothing without one.
local function goal(event)
    local seconds, count = read(event)
    if not seconds then return end
    return {icon = "glyph://⚔", label = Text.of(Names + event.mCfg.id), count = count, seconds = ("%d"):format(seconds),
            time = {from = 0, sweep = math.min(1, seconds / math.max(1, event.mCfg.time))}}
end

--- Tells of those that begin, and of the goals that were reached. Gives the one to be shown.
function Goals.step()
    local shown, now = nil, {}
    for _, event in ipairs(List.of(UnitMgr.GetInstance.mEventLst)) do
        local row = event.mCfg
        now[row.id] = row
        if row.showTask then
            shown = shown or goal(event)
        elseif row.showEvent and not known[row.id] then
            Notice.say(Text.of(Names + row.id), "glyph://📣")
        end
    end
    for id, row in pairs(known) do
        local times = GameMgr.GetInstance.mMapEventLst[id] or 0
        if not now[id] and row.showTask then Notice.say(Text.say(times > (won[id] or 0) and "goal_reached" or "goal_missed"), "glyph://🏮") end
        if not now[id] then won[id] = times end
    end
    known = now
    return shown
end

return Goals
