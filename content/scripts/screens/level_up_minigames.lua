-- Two minigames that a hero's larger level-ups need. `onPassed` runs when the player has won.
local Dialogs = require "lib.dialogs"
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local LevelUpMinigames = {}

local function finish(window, hasWon, onPassed)
    Window.close(window)
    if hasWon then return onPassed() end
    Dialogs.toast(Text.get("trial_failed"), "glyph://🍂")
end

-- ---------------------------------------------------------------- lights

local Lights, FlashTime = 9, 0.6  -- number of lights; seconds for each

--- Opens the minigame in which nine lights flash in some order, which the player has to repeat.
function LevelUpMinigames.lights(id, onPassed)
    local order = {}
    local next  -- index in `order` of the light to click; nil while the order is shown
    for light in LvupBigGameConfig.GetInstance:GetConfigItem(id).stateNode:gmatch("%d+") do
        order[#order + 1] = tonumber(light)
    end
    local window, view = Window.open("lobby/LightsMinigame", {title = Text.get("great_step"), body = Text.get("lights_text")})
    local lights = view:GetChild("lights")

    local function flash(number)
        local light = not IsNull(lights) and lights:GetCell(number - 1)
        if not light then return end
        light:Fill{quality = "4"}
        Timer.after(FlashTime * 0.7, function() if not IsNull(light) then light:Fill{quality = "2"} end end)
    end
    local all = {}
    for number = 1, Lights do all[number] = number end
    Widgets.fillList(lights, all, function(cell, number)
        cell:Fill{quality = "2", icon = "glyph://✨"}
        cell.onClick:Set(function()
            if not next then return end
            flash(number)
            if number ~= order[next] then return finish(window, false) end
            next = next + 1
            if next > #order then finish(window, true, onPassed) end
        end)
    end)
    for index, number in ipairs(order) do Timer.after(index * FlashTime, function() flash(number) end) end
    Timer.after((#order + 1) * FlashTime, function()
        next = 1
        if not IsNull(view) then view:Fill{body = Text.get("your_turn")} end
    end)
end

-- ---------------------------------------------------------------- storm

local Calm = 1  -- type of ball
local UpdateInterval = 1 / 30  -- seconds between updates of the balls

--- Returns as many calm and wild balls as the row says, in random order.
local function ballsOf(row)
    local kinds, balls = {{}, {}}, {}
    for _, ball in pairs(LvupHugeBallConfig.GetInstance.mCfgDict) do
        table.insert(kinds[ball.type == Calm and 1 or 2], ball)
    end
    for kind, count in ipairs{row.ballANumber, row.ballBNumber} do
        for _ = 1, count do table.insert(balls, math.random(#balls + 1), kinds[kind][math.random(#kinds[kind])]) end
    end
    return balls
end

--- Opens the minigame in which balls of breath drift across the sky. Clicking a calm ball fills the bar; wild balls and
--- lightning reduce it.
function LevelUpMinigames.storm(tier, onPassed)
    local row = LvupHugeGameConfig.GetInstance:GetConfigItem(tier)
    local window, view = Window.open("lobby/StormMinigame", {title = Text.get("great_step"), body = Text.get("storm_text")})
    local sky, waiting, drifting, lanes = view:GetChild("sky"), ballsOf(row), {}, {}
    for lane = 1, row.number do lanes[lane] = lane end
    local gathered, passedTime, strikes, timer = 0, 0, 0, nil

    local function gather(amount)
        gathered = math.max(0, gathered + amount)
        view:Fill{bar = math.min(1, gathered / row.max)}
    end
    local function send(ball)
        local element = UI.Package.Create("lobby", "StormBall")
        element:Fill{icon = Items.iconById(ball.resID)}
        local drift = {element = element, speed = math.random(ball.speed[0], ball.speed[1]),
                       lane = table.remove(lanes, math.random(#lanes))}
        element:SetPlace(-element.width, (drift.lane - 1) * (sky.height - element.height) / math.max(1, row.number - 1))
        sky:AddChild(element)
        element.onTouchBegin:Add(function()
            gather(ball.gas)
            drift.isGone = true
        end)
        drifting[#drifting + 1] = drift
    end
    local function strike()
        gather(-row.atk[math.min(strikes, row.atk.Count - 1)])  -- the last value repeats
        strikes = strikes + 1
        view:GetChild("bolt"):Fill{visible = true, alpha = 1}
        view:GetChild("bolt"):Animate("alpha", 0, 0.5, function() end)
    end
    gather(0)

    timer = Timer.every(UpdateInterval, function()
        if IsNull(view) then return Timer.stop(timer) end  -- the window was closed because the session ended
        passedTime = passedTime + UpdateInterval
        drifting = List.map(drifting, function(drift)
            drift.element.x = drift.element.x + drift.speed * UpdateInterval
            if not drift.isGone and drift.element.x < sky.width then return drift end
            lanes[#lanes + 1] = drift.lane
            drift.element:Dispose()
        end)
        while #drifting < row.number and #waiting > 0 do send(table.remove(waiting)) end
        if strikes < row.lighting and passedTime >= (strikes + 1) * row.atkTime then strike() end
        view:Fill{time = Text.time(row.time - passedTime)}
        if gathered < row.max and passedTime < row.time and #drifting > 0 then return end
        Timer.stop(timer)
        finish(window, gathered >= row.max, onPassed)
    end)
end

return LevelUpMinigames
