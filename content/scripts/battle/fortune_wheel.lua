-- The wheel of fortune: stops one or more times and gives the hero the skill at each stop.
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local SkillChoice = require "battle.skill_choice"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Window = require "lib.window"

local FortuneWheel = {}
local Size, Middle, IconSize = 412, 206, 48  -- UI units
local IconDistance = 158  -- from the centre of the wheel to an icon
local FullTurns, TurnTime = 3, 2.4  -- full turns before each stop; seconds
local colours = {{"#FCE8C4", "#F2C27E"}, {"#D6EAF7", "#A4CBE8"}, {"#E9DDF6", "#C8B0E6"}, {"#DDF0D2", "#B2D9A6"}}

local function addSector(wheel, index, count, id)
    local sector = UI.Shape()
    wheel:AddChild(sector)
    sector:SetSize(Size, Size)
    local colour = colours[index % #colours + 1]
    sector.top, sector.bottom, sector.radius = colour[1], colour[2], Middle
    sector.from, sector.sweep = (index - 0.5) / count % 1, 1 / count
    local icon = UI.Loader()
    wheel:AddChild(icon)
    icon:SetSize(IconSize, IconSize)
    local angle = index / count * 2 * math.pi
    icon:SetPlace(Middle + math.sin(angle) * IconDistance - IconSize / 2, Middle - math.cos(angle) * IconDistance - IconSize / 2)
    icon.pivot, icon.angle = {0.5, 0.5}, index / count * 360
    icon.url = SkillInfo.icon(id)
end

function FortuneWheel.open()
    PausingWindows.enqueue(function()
        local game = GameMgr.GetInstance
        local sectors, stops = game:RandomLunPanPositiveSkills()
        sectors = List.map(sectors)
        -- A stop is an index on the wheel. If the skill is not on the wheel, it is the skill's id.
        local remainingPrizes = List.map(stops, function(stop)
            local row = SkillInfo.row(sectors[stop + 1] or stop)
            return row and {row = row, index = sectors[stop + 1] and stop or 0} or nil
        end)
        if #remainingPrizes == 0 then return game:SetOutLearn() end

        local view = PausingWindows.open("Wheel", {
            title = Text.get "wheel", body = Text.get "wheel_text", stop = {text = Text.get "spin"},
            prize = "×" .. #remainingPrizes,
        }, false, {Enter = Window.clickAction "stop"})
        local wheel, button = view:GetChild("disc"), view:GetChild("stop")
        for index, id in ipairs(sectors) do addSector(wheel, index - 1, #sectors, id) end
        local angle = 0
        local function onStopped(prize)
            local row = prize.row
            SkillChoice.learn(row.id)
            view:Fill{title = Text.byId(row.name), body = Text.byId(row.influenceInfo) .. " · " .. SkillInfo.description(row),
                      prize = #remainingPrizes > 0 and "×" .. #remainingPrizes or "✓"}
            button.enabled = true
            if #remainingPrizes == 0 then button.text = Text.get "go_on" end
        end
        button.onClick:Set(function()
            local prize = table.remove(remainingPrizes, 1)
            if not prize then return PausingWindows.close() end
            button.enabled = false
            angle = angle + FullTurns * 360
            wheel:Animate("angle", angle - prize.index / #sectors * 360, TurnTime, function() onStopped(prize) end)
        end)
    end)
end

return FortuneWheel
