-- Windows that stop the battle. One is open at a time, and what comes meanwhile waits for its turn: a hero may fall while his
-- player still chooses.
local Rescue = require "lib.rescue"
local Timer = require "lib.timer"
local Window = require "lib.window"

local Halt = {onChanged = function(isOpen) end}  -- the bars hide behind them
local window, shown, waiting = nil, nil, {}  -- the open one, and which it is
local instead  -- of what the open one is for, should it fail
local leaving  -- a timer
local Arrival = 0.3  -- seconds

--- Back to the lobby, whatever is missing here. Not at once: the program may still be on its way into the battle.
function Halt.leave()
    leaving = leaving or Timer.after(0, function()
        leaving = nil
        local game = GameMgr.GetInstance
        game:FailGameOver()
        game:EndGame()
    end)
end

--- What was to be shown or pressed has failed: the battle does without, and one that is over ends.
local function abandon()
    if window then Window.close(window) end
    window = nil
    local game = GameMgr.GetInstance
    if game.mGameOver then return Halt.leave() end
    game:SetOutLearn()  -- or nothing could be chosen any more
    if instead then Rescue.try(instead) end
end

local function goOn()
    while not window and waiting[1] do
        local turn = table.remove(waiting, 1)
        instead = turn.instead
        Rescue.try(turn.act, abandon)
    end
    local game = GameMgr.GetInstance
    if window or game.mGameOver then return end
    Rescue.try(Halt.onChanged, nil, false)
    game:SetPauseGame(false)
end

--- Calls `act` once no window is open. It opens one, or lets the battle go on. `otherwise` runs when it fails, then or later.
function Halt.next(act, otherwise)
    waiting[#waiting + 1] = {act = act, instead = otherwise}
    if not window then goOn() end
end

function Halt.isOpen() return window ~= nil end
function Halt.shows(component) return window ~= nil and shown == component end

--- What has only now come up takes no touch for a moment: those are still meant for what was there.
function Halt.settle()
    local this = window
    this.touchable = false
    Timer.after(Arrival, function() if not IsNull(this) then this.touchable = true end end)
end

--- Opens "battle/Choice" with these values; `showsBars` for one that speaks of them, `keys` as other windows have them.
function Halt.open(component, values, showsBars, keys)
    local game = GameMgr.GetInstance
    if not game.mGameOver then game:SetPauseGame(true) end  -- after its end nothing moves but the picture
    local view
    shown = component
    window, view = Window.open("battle/" .. component, values, keys)
    local this = window
    Rescue.exit(this, function()
        if window ~= this then return end
        abandon()
        goOn()
    end)
    window.modal, view.opaque = false, true  -- it has a veil of its own
    Halt.settle()
    window:MakeFullScreen()
    Halt.onChanged(not showsBars)
    return view
end

function Halt.close()
    if not window then return end
    Window.close(window)
    window = nil
    goOn()
end

--- Nobody waits any longer: the run is over.
function Halt.clear()
    if window then Window.close(window) end
    window, waiting = nil, {}
end

return Halt
