-- The trial before a great step of cultivation: nine lights show an order, and the player repeats it.
local Kit = require "lib.kit"
local Notice = require "lib.notice"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Trial = {}
local Lights, ShownFor = 9, 0.6  -- seconds for each

local function orderOf(id)
    local order = {}
    for light in LvupBigGameConfig.GetInstance:GetConfigItem(id).stateNode:gmatch("%d+") do
        order[#order + 1] = tonumber(light)
    end
    return order
end

--- Runs `passed` when the player got the order right.
function Trial.begin(id, passed)
    local order, next = orderOf(id), nil  -- nothing can be pressed while it is shown
    local window = UI.Window()
    window.contentPane = UI.Package.Create("lobby", "Trial")
    window:Show()
    local lights = window.contentPane:GetChild("lights")

    local function flash(number)
        local light = not IsNull(lights) and lights:GetCell(number - 1)
        if not light then return end
        light:Fill{quality = "4"}
        Timer.after(ShownFor * 0.7, function() if not IsNull(light) then light:Fill{quality = "2"} end end)
    end
    local function finish(success)
        window:Dispose()
        if success then return passed() end
        Notice.say(Text.say("trial_failed"), "glyph://🍂")
    end

    local all = {}
    for number = 1, Lights do all[number] = number end
    Kit.list(lights, all, function(cell, number)
        cell:Fill{quality = "2", icon = "glyph://✨"}
        cell.onClick:Set(function()
            if not next then return end
            flash(number)
            if number ~= order[next] then return finish(false) end
            next = next + 1
            if next > #order then finish(true) end
        end)
    end)
    for place, number in ipairs(order) do Timer.after(place * ShownFor, function() flash(number) end) end
    Timer.after((#order + 1) * ShownFor, function() next = 1 end)
end

return Trial
