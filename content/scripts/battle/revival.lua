-- The hero has fallen and may rise again, if his player wants it in time.
local deathCause = require "battle.death_cause"
local Items = require "lib.items"
local PausingWindows = require "battle.pausing_windows"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"

local Revival = {}
local CountdownSeconds = 10  -- seconds
local timer

--- Nobody counts any more.
function Revival.stopCountdown()
    Timer.stop(timer)
    timer = nil
end

local function giveUp()
    Revival.stopCountdown()
    PausingWindows.closeAll()
    GameMgr.GetInstance:FailGameOver()
end

--- The battle stands still by now.
function Revival.open()
    local more, who = GameMgr.GetInstance.mReviveTimes, deathCause()
    local view = PausingWindows.open("Revive", {
        title = Text.get "you_fell", body = (who and who .. "\n" or "") .. Text.get "rise_text", giveUp = Text.get "give_up",
        portrait = {url = Items.heroPortrait(PlayerDataMgr.GetInstance.mCurHero.mCfg)},
    })
    local rise = view:GetChild("rise")
    Widgets.fillButton(rise, {text = Text.get "rise_again", request = {"MajorRevive", 0},
                              detail = more > 0 and Text.get("times_left", more) or Text.get "last_time"})
    view:GetChild("giveUp").onClick:Add(giveUp)
    local left = CountdownSeconds
    local function show() view:Fill{seconds = math.ceil(left), time = {from = 0, sweep = left / CountdownSeconds}} end
    show()
    timer = Timer.every(0.1, function()
        if IsNull(rise) then return Revival.stopCountdown() end  -- the run ended meanwhile
        if rise.waiting then return end  -- he has decided
        left = left - 0.1
        if left <= 0 then return giveUp() end
        show()
    end)
end

--- The server has answered: the battle goes on, or its end is already on the way.
function Revival.close()
    if not timer then return end
    Revival.stopCountdown()
    PausingWindows.close()
end

return Revival
