-- How the player walks: keys for directions, the stick, which comes to a finger on the left, or whatever is held anywhere else,
-- which the hero walks towards.
local PausingWindows = require "battle.pausing_windows"
local Tutorial = require "battle.tutorial"

local MovementInput = {}
local Mouse = 0         -- its number among the fingers
local StickRadius = 48  -- units that the stick's knob can be moved
local DeadZone = 24     -- this close to the hero he stays where he is
local touch, stick, knob, isWalking

local function resetStick() stick:SetPlace(32, stick.parent.height - 208) end

--- The middle of the stick, where a press on it begins; nothing for one beside it.
local function stickCenter(event)
    local x, y = stick.parent.x + stick.x + stick.width / 2, stick.parent.y + stick.y + stick.height / 2
    if math.max(math.abs(event.x - x), math.abs(event.y - y)) <= stick.width / 2 then return x, y end
end

local function onTouchMove(event)
    if not touch or event.touchId ~= touch.id then return end
    touch.atX, touch.atY = event.x, event.y
end

function MovementInput.attach(hud)
    touch, isWalking = nil, false
    stick, knob = hud:GetChild("stick"), hud:GetChild("stick.knob")
    hud.opaque = true  -- the field takes every touch beside the buttons
    for _, button in ipairs{"dash", "pause"} do  -- nobody walks to them
        hud:GetChild(button).onTouchBegin:Add(function(event) event:StopPropagation() end)
    end
    hud.onTouchBegin:Add(function(event)
        if PausingWindows.isShowing "Hint" then PausingWindows.close() end
        if touch then return end
        event:CaptureTouch()
        touch = {id = event.touchId, x = event.x, y = event.y, atX = event.x, atY = event.y}
        local x, y = stickCenter(event)
        touch.hasStick = x ~= nil or event.touchId ~= Mouse and event.x < UI.Root.width * 0.45
        if x then
            touch.x, touch.y = x, y
        elseif touch.hasStick then
            stick:SetPlace(event.x - stick.parent.x - stick.width / 2, event.y - stick.parent.y - stick.height / 2)
        end
    end)
    hud.onTouchMove:Add(onTouchMove)
    hud.onTouchEnd:Add(function(event)
        if not touch or event.touchId ~= touch.id then return end
        touch = nil
        resetStick()
    end)
end

--- Right and up, at most 1 long.
local function direction()
    if not touch then return UI.Root.steered.x, UI.Root.steered.y end
    if touch.hasStick then
        local x, y = (touch.atX - touch.x) / StickRadius, (touch.y - touch.atY) / StickRadius
        local far = math.max(1, math.sqrt(x * x + y * y))
        return x / far, y / far
    end
    local x, y = touch.atX - UI.Root.width / 2, UI.Root.height / 2 - touch.atY  -- the hero is in the middle
    local far = math.sqrt(x * x + y * y)
    if far < DeadZone then return 0, 0 end
    return x / far, y / far
end

--- Every frame.
function MovementInput.update()
    local x, y = direction()
    knob:SetPlace(56 + x * StickRadius, 56 - y * StickRadius)
    local units, wants = UnitMgr.GetInstance, x * x + y * y > 0.01
    if wants and PausingWindows.isShowing "Hint" and Tutorial.isLastHint "hint_walk" then PausingWindows.close() end  -- he has understood
    if GameMgr.GetInstance.mPauseGame then return end  -- he would not hear that the key was let go
    if wants then
        units:OpMove(x, y)
        units:OpRotation(x, y)
    elseif isWalking then
        units:OpStop()
    end
    isWalking = wants
end

return MovementInput
