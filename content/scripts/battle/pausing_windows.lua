-- The queue of windows that pause the battle. One is open at a time; the next one opens when it closes, for example
-- when the hero dies during a skill choice.
local Errors = require "lib.error_handling"
local Timer = require "lib.timer"
local Window = require "lib.window"

local PausingWindows = {onChanged = function(isOpen) end}  -- the HUD hides behind these windows
local window, shown, queue = nil, nil, {}  -- the open window, the name of its component, and the waiting ones
local fallback  -- runs if the open window fails
local leaveTimer  -- timer of leaveBattle
local TouchDelay = 0.3  -- seconds

--- Ends the run and returns to the lobby. Waits for the next frame, because the battle may still be starting.
function PausingWindows.leaveBattle()
    leaveTimer = leaveTimer or Timer.after(0, function()
        leaveTimer = nil
        local game = GameMgr.GetInstance
        game:FailGameOver()
        game:EndGame()
    end)
end

--- Closes the window and runs its fallback, after an error in the window or in one of its buttons. Leaves the battle if
--- the run has ended.
local function handleError()
    if window then Window.close(window) end
    window = nil
    local game = GameMgr.GetInstance
    if game.mGameOver then return PausingWindows.leaveBattle() end
    game:SetOutLearn()  -- otherwise no further skill choice could open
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

--- Calls `open` as soon as no other window is open. If `open` opens none, the battle continues. `fallback` runs if the
--- window fails, now or later.
function PausingWindows.enqueue(open, fallback)
    queue[#queue + 1] = {open = open, fallback = fallback}
    if not window then openNextOrResume() end
end

function PausingWindows.isOpen() return window ~= nil end
function PausingWindows.isShowing(component) return window ~= nil and shown == component end

--- Ignores touches for TouchDelay seconds after a window opens, so that a tap meant for the battle does not press a
--- button.
function PausingWindows.ignoreTouchesBriefly()
    local this = window
    this.touchable = false
    Timer.after(TouchDelay, function() if not IsNull(this) then this.touchable = true end end)
end

--- Opens a component of the package `battle` with these values. `keepsHud` leaves the HUD visible; for `keys` see
--- Window.open.
function PausingWindows.open(component, values, keepsHud, keys)
    local game = GameMgr.GetInstance
    if not game.mGameOver then game:SetPauseGame(true) end  -- after the run has ended, the world is already paused
    local view
    shown = component
    window, view = Window.open("battle/" .. component, values, keys)
    local this = window
    Errors.setCloseAction(this, function()
        if window ~= this then return end
        handleError()
        openNextOrResume()
    end)
    window.modal, view.opaque = false, true  -- the component has its own dark background
    PausingWindows.ignoreTouchesBriefly()
    window:MakeFullScreen()
    PausingWindows.onChanged(not keepsHud)
    return view
end

function PausingWindows.close()
    if not window then return end
    Window.close(window)
    window = nil
    openNextOrResume()
end

--- Closes the window and drops the queue, because the run has ended.
function PausingWindows.closeAll()
    if window then Window.close(window) end
    window, queue = nil, {}
end

return PausingWindows
