-- The hero has fallen and may rise again, if his player wants it in time.
local felled = require "battle.felled"
local Halt = require "battle.halt"
local Items = require "lib.items"
local Kit = require "lib.kit"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Revival = {}
local TimeToThink = 10  -- seconds
local timer

--- Nobody counts any more.
function Revival.stopClock()
    Timer.stop(timer)
    timer = nil
end

local function giveUp()
    Revival.stopClock()
    Halt.clear()
    GameMgr.GetInstance:FailGameOver()
end

--- The battle stands still by now.
function Revival.offer()
    local more, who = GameMgr.GetInstance.mReviveTimes, felled()
    local view = Halt.open("Revive", {
        title = Text.say "you_fell", body = (who and who .. "\n" or "") .. Text.say "rise_text", giveUp = Text.say "give_up",
        portrait = {url = Items.face(PlayerDataMgr.GetInstance.mCurHero.mCfg)},
    })
    local rise = view:GetChild("rise")
    Kit.button(rise, {text = Text.say "rise_again", detail = more > 0 and Text.say("times_left", more) or Text.say "last_time", ask = {"MajorRevive", 0}})
    view:GetChild("giveUp").onClick:Add(giveUp)
    local left = TimeToThink
    local function show() view:Fill{seconds = math.ceil(left), time = {from = 0, sweep = left / TimeToThink}} end
    show()
    timer = Timer.every(0.1, function()
        if IsNull(rise) then return Revival.stopClock() end  -- the run ended meanwhile
        if rise.waiting then return end  -- he has decided
        left = left - 0.1
        if left <= 0 then return giveUp() end
        show()
    end)
end

--- The server has answered: the battle goes on, or its end is already on the way.
function Revival.close()
    if not timer then return end
    Revival.stopClock()
    Halt.close()
end

return Revival
