-- Movement of the hero by keys, by a virtual stick, or by holding the mouse or a finger: then the hero walks towards
-- it. The stick moves to a finger that touches the left part of the screen.
local PausingWindows = require "battle.pausing_windows"
local Tutorial = require "battle.tutorial"

local MovementInput = {}
local Mouse = 0  -- touch id of the mouse
local StickRadius = 48  -- maximum offset of the stick's knob, UI units
local DeadZone = 24  -- the hero stops when the pointer is this close, UI units
local StickMargin = 32  -- distance of the idle stick from the left and lower edge, UI units
local touch, stick, knob, isWalking

local function resetStick() stick:SetPlace(StickMargin, stick.parent.height - stick.height - StickMargin) end

--- Returns the centre of the stick if the touch begins on it, otherwise nil.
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
    hud.opaque = true  -- receives all touches outside of the buttons
    for _, button in ipairs{"dash", "pause"} do  -- touching these buttons must not move the hero
        hud:GetChild(button).onTouchBegin:Add(function(event) event:StopPropagation() end)
    end
    hud.onTouchBegin:Add(function(event)
        if PausingWindows.isShowing "Hint" then PausingWindows.close() end
        local x, y = stickCenter(event)
        local hasStick = x ~= nil or event.touchId ~= Mouse and event.x < UI.Root.width * 0.45
        -- A finger on the stick takes over from one that only missed a button.
        if touch and (touch.hasStick or not hasStick) then return end
        event:CaptureTouch()
        touch = {id = event.touchId, x = event.x, y = event.y, atX = event.x, atY = event.y, hasStick = hasStick}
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

--- Returns the wanted direction: x to the right, y up, length 1 at most.
local function direction()
    if not touch then return UI.Root.steered.x, UI.Root.steered.y end
    if touch.hasStick then
        local x, y = (touch.atX - touch.x) / StickRadius, (touch.y - touch.atY) / StickRadius
        local distance = math.max(1, math.sqrt(x * x + y * y))
        return x / distance, y / distance
    end
    -- The hero is in the centre of the screen.
    local x, y = touch.atX - UI.Root.width / 2, UI.Root.height / 2 - touch.atY
    local distance = math.sqrt(x * x + y * y)
    if distance < DeadZone then return 0, 0 end
    return x / distance, y / distance
end

--- Moves the hero and the knob of the stick. Called every frame.
function MovementInput.update()
    local x, y = direction()
    local middle = (stick.width - knob.width) / 2
    knob:SetPlace(middle + x * StickRadius, middle - y * StickRadius)
    local units, wantsToWalk = UnitMgr.GetInstance, x * x + y * y > 0.01
    -- The player has followed the hint.
    if wantsToWalk and PausingWindows.isShowing "Hint" and Tutorial.isLastHint "hint_walk" then PausingWindows.close() end
    if GameMgr.GetInstance.mPauseGame then return end  -- OpStop would have no effect during a pause
    if wantsToWalk then
        units:OpMove(x, y)
        units:OpRotation(x, y)
    elseif isWalking then
        units:OpStop()
    end
    isWalking = wantsToWalk
end

return MovementInput
