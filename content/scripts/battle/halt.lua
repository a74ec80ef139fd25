-- Windows that stop the battle. One is open at a time, and what comes meanwhile waits for its turn: a hero may fall while his
-- player still chooses.
local Window = require "lib.window"

local Halt = {onChanged = function(isOpen) end}  -- the bars hide behind them
local window, shown, waiting = nil, nil, {}  -- the open one, and which it is

local function goOn()
    while not window and waiting[1] do table.remove(waiting, 1)() end
    local game = GameMgr.GetInstance
    if window or game.mGameOver then return end
    Halt.onChanged(false)
    game:SetPauseGame(false)
end

--- Calls `act` once no window is open. It opens one, or lets the battle go on.
function Halt.next(act)
    waiting[#waiting + 1] = act
    if not window then goOn() end
end

function Halt.isOpen() return window ~= nil end
function Halt.shows(component) return window ~= nil and shown == component end

--- Opens "battle/Choice" with these values; `showsBars` for one that speaks of them.
function Halt.open(component, values, showsBars)
    local game = GameMgr.GetInstance
    if not game.mGameOver then game:SetPauseGame(true) end  -- after its end nothing moves but the picture
    local view
    shown = component
    window, view = Window.open("battle/" .. component, values)
    window.modal, view.opaque = false, true  -- it has a veil of its own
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
