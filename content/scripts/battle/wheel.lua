-- The wheel of fortune: it stops some times, and all that it stops at is the hero's.
local Arts = require "battle.arts"
local Choice = require "battle.choice"
local Halt = require "battle.halt"
local List = require "lib.list"
local Text = require "lib.text"

local Wheel = {}
local Size, Middle, ToIcon, IconSize = 412, 206, 158, 48
local Turns, TurnTime = 3, 2.4  -- before it stops; seconds
local colours = {{"#FCE8C4", "#F2C27E"}, {"#D6EAF7", "#A4CBE8"}, {"#E9DDF6", "#C8B0E6"}, {"#DDF0D2", "#B2D9A6"}}

local function addSector(disc, place, count, id)
    local sector = UI.Shape()
    disc:AddChild(sector)
    sector:SetSize(Size, Size)
    local colour = colours[place % #colours + 1]
    sector.top, sector.bottom, sector.radius = colour[1], colour[2], Middle
    sector.from, sector.sweep = (place - 0.5) / count % 1, 1 / count
    local icon = UI.Loader()
    disc:AddChild(icon)
    icon:SetSize(IconSize, IconSize)
    local angle = place / count * 2 * math.pi
    icon:SetPlace(Middle + math.sin(angle) * ToIcon - IconSize / 2, Middle - math.cos(angle) * ToIcon - IconSize / 2)
    icon.pivot, icon.angle = {0.5, 0.5}, place / count * 360
    icon.url = Arts.icon(id)
end

function Wheel.open()
    Halt.next(function()
        local game = GameMgr.GetInstance
        local sectors, stops = game:RandomLunPanPositiveSkills()
        sectors = List.of(sectors)
        -- A stop is a place on the wheel, or an entry that found none there.
        local prizes = List.of(stops, function(stop)
            local row = Arts.row(sectors[stop + 1] or stop)
            return row and {row = row, place = sectors[stop + 1] and stop or 0} or nil
        end)
        if #prizes == 0 then return game:SetOutLearn() end

        local view = Halt.open("Wheel", {title = Text.say "wheel", body = Text.say "wheel_text", stop = {text = Text.say "spin"},
                                         prize = "×" .. #prizes})
        local disc, button = view:GetChild("turns"), view:GetChild("stop")
        for place, id in ipairs(sectors) do addSector(disc, place - 1, #sectors, id) end
        local turned = 0
        local function stopped(prize)
            local row = prize.row
            Choice.learn(row.id)
            view:Fill{title = Text.of(row.name), body = Text.of(row.influenceInfo) .. " · " .. Text.of(row.desc), prize = #prizes > 0 and "×" .. #prizes or "✓"}
            button.enabled = true
            if #prizes == 0 then button.text = Text.say "go_on" end
        end
        button.onClick:Set(function()
            local prize = table.remove(prizes, 1)
            if not prize then return Halt.close() end
            button.enabled = false
            turned = turned + Turns * 360
            disc:Animate("angle", turned - prize.place / #sectors * 360, TurnTime, function() stopped(prize) end)
        end)
    end)
end

return Wheel
