-- Windows that stop the battle. One is open at a time, and what comes meanwhile waits for its turn: a hero may fall while his
-- player still chooses.
local Errors = require "lib.error_handling"
local Timer = require "lib.timer"
local Window = require "lib.window"

local PausingWindows = {onChanged = function(isOpen) end}  -- the bars hide behind them
local window, shown, queue = nil, nil, {}  -- the open one, and which it is
local fallback  -- of what the open one is for, should it fail
local leaveTimer  -- a timer
local TouchDelay = 0.3  -- seconds

--- Back to the lobby, whatever is missing here. Not at once: the program may still be on its way into the battle.
function PausingWindows.leaveBattle()
    leaveTimer = leaveTimer or Timer.after(0, function()
        leaveTimer = nil
        local game = GameMgr.GetInstance
        game:FailGameOver()
        game:EndGame()
    end)
end

--- What was to be shown or pressed has failed: the battle does without, and one that is over ends.
local function handleError()
    if window then Window.close(window) end
    window = nil
    local game = GameMgr.GetInstance
    if game.mGameOver then return PausingWindows.leaveBattle() end
    game:SetOutLearn()  -- or nothing could be chosen any more
    if fallback then Errors.try(fallback) end
end

local function openNextOrResume()
    while not window and queue[1] do
        local turn = table.remove(queue, 1)
        fallback = turn.fallback
        Errors.try(turn.open, handleError)
    end
    local game = GameMgr.GetInstance
    if window or game.mGameOver then return end
    Errors.try(PausingWindows.onChanged, nil, false)
    game:SetPauseGame(false)
end

--- Calls `open` once no window is open. It opens one, or lets the battle go on. `fallback` runs when it fails, then or later.
function PausingWindows.enqueue(open, fallback)
    queue[#queue + 1] = {open = open, fallback = fallback}
    if not window then openNextOrResume() end
end

function PausingWindows.isOpen() return window ~= nil end
function PausingWindows.isShowing(component) return window ~= nil and shown == component end

--- What has only now come up takes no touch for a moment: those are still meant for what was there.
function PausingWindows.ignoreTouchesBriefly()
    local this = window
    this.touchable = false
    Timer.after(TouchDelay, function() if not IsNull(this) then this.touchable = true end end)
end

--- Opens "battle/Choice" with these values; `showsBars` for one that speaks of them, `keys` as other windows have them.
function PausingWindows.open(component, values, showsBars, keys)
    local game = GameMgr.GetInstance
    if not game.mGameOver then game:SetPauseGame(true) end  -- after its end nothing moves but the picture
    local view
    shown = component
    window, view = Window.open("battle/" .. component, values, keys)
    local this = window
    Errors.setCloseAction(this, function()
        if window ~= this then return end
        handleError()
        openNextOrResume()
    end)
    window.modal, view.opaque = false, true  -- it has a veil of its own
    PausingWindows.ignoreTouchesBriefly()
    window:MakeFullScreen()
    PausingWindows.onChanged(not showsBars)
    return view
end

function PausingWindows.close()
    if not window then return end
    Window.close(window)
    window = nil
    openNextOrResume()
end

--- Nobody waits any longer: the run is over.
function PausingWindows.closeAll()
    if window then Window.close(window) end
    window, queue = nil, {}
end

return PausingWindows
