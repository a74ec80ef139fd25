-- Offers a revival after the hero's death, with a countdown.
local deathCause = require "battle.death_cause"
local Items = require "lib.items"
local PausingWindows = require "battle.pausing_windows"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local Revival = {}
local CountdownSeconds = 10
local timer

function Revival.stopCountdown()
    Timer.stop(timer)
    timer = nil
end

local function giveUp()
    Revival.stopCountdown()
    PausingWindows.closeAll()
    GameMgr.GetInstance:FailGameOver()
end

--- Opens the window with the offer. Called while the battle is paused.
function Revival.open()
    local revivalsLeft, cause = GameMgr.GetInstance.mReviveTimes, deathCause()
    local view = PausingWindows.open("Revive", {
        title = Text.get "you_fell", body = (cause and cause .. "\n" or "") .. Text.get "rise_text", giveUp = Text.get "give_up",
        portrait = {url = Items.heroPortrait(PlayerDataMgr.GetInstance.mCurHero.mCfg)},
    }, false, {Enter = Window.clickAction "rise"})
    local reviveButton = view:GetChild("rise")
    Widgets.fillButton(reviveButton, {text = Text.get "rise_again", request = {"MajorRevive", 0},
                                      detail = revivalsLeft > 0 and Text.get("times_left", revivalsLeft) or Text.get "last_time"})
    view:GetChild("giveUp").onClick:Add(giveUp)
    local left, isRequested = CountdownSeconds, false
    local function show() view:Fill{seconds = math.ceil(left), time = {from = 0, sweep = left / CountdownSeconds}} end
    show()
    timer = Timer.every(0.1, function()
        if IsNull(reviveButton) then return Revival.stopCountdown() end  -- the run has ended
        isRequested = isRequested or reviveButton.waiting
        if isRequested then return end  -- the program repeats the request if the connection is lost
        if not UI.Root.isWindowActive then return end  -- the player looks at another window
        left = left - 0.1
        if left <= 0 then return giveUp() end
        show()
    end)
end

--- Closes the window after the server's reply: the battle continues, or the run ends.
function Revival.close()
    if not timer then return end
    Revival.stopCountdown()
    PausingWindows.close()
end

return Revival
