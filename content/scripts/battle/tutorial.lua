-- The tutorial of a player's first battle. No monsters spawn until the first skill is learned from a scroll beside the
-- hero. Each hint opens when it becomes relevant.
local PausingWindows = require "battle.pausing_windows"
local Text = require "lib.text"

local Tutorial = {}
local MaxWait = 20  -- seconds without monsters at most
local HurtRatio = 0.7  -- ratio of health or qi below which the hint about it opens
local waitsForMonsters = false  -- true: monsters do not spawn yet
local shownHints  -- set of hints that were shown; nil after the first battle
local lastHint  -- key of the hint that was shown last

local function hasLearnt() return GameMgr.GetInstance.mTotalLearnTimes > 1 end  -- it begins at 1

-- key: text key; target: element to point at; condition: when to show it.
local hints = {
    {key = "hint_walk", target = function(hud) return hud:GetChild "stick" end, condition = function() return true end},
    {key = "hint_skills", target = function(hud) return hud:GetChild("slots"):GetCell(0) end, condition = hasLearnt},
    {key = "hint_qi", target = function(hud) return hud:GetChild "qi" end,
     condition = function() return UnitMgr.GetInstance.HeroQiRatio < HurtRatio end},
    {key = "hint_dash", target = function(hud) return hud:GetChild "dash" end,
     condition = function() return UnitMgr.GetInstance.HeroHpRadio < HurtRatio end},
}

--- Starts the first battle. Other battles are started by the program.
function Tutorial.startBattle()
    local game, notifier = GameMgr.GetInstance, NotifyMgr.GetInstance
    notifier:SendMsg(GameEvent.PreOpenBattleUI, {})
    game:BeginGame()
    notifier:SendMsg(GameEvent.CloseLoadingUI, {})
    waitsForMonsters = true
    game:PauseLogic(false)
    notifier:SendMsg(GameEvent.OpenBattleUI, {})
end

--- Prepares the hints, which only a player's first battle has. Called when the HUD is open.
function Tutorial.reset() shownHints = GuideDataMgr.GetInstance:CheckInBattle() and {} or nil end

--- Returns the centre of an element on the screen, and the distance below it at which the hand does not cover it.
local function middleOf(element)
    local x, y, below = element.width / 2, element.height / 2, math.min(element.height / 2, 30)
    while element ~= UI.Root do
        x, y, element = x + element.x, y + element.y, element.parent
    end
    return x, y, below
end

--- Opens a hint. Touches pass through it, so the player can use the highlighted control immediately.
local function showHint(hint, hud)
    local view = PausingWindows.open("Hint", {
        title = Text.get "guest", label = Text.get(hint.key), next = Text.get "tap_to_go_on",
    }, true)
    local x, y, below = middleOf(hint.target(hud))
    view:GetChild("hole"):SetPlace(x, y)
    view:GetChild("hand"):SetPlace(x, y + below)
    view.touchable = false
    lastHint = hint.key
end

--- Returns whether this hint is open or was the last one.
function Tutorial.isLastHint(key) return lastHint == key end

--- Lets monsters spawn once the player has learned a skill, and shows hints. Called several times a second by the HUD.
function Tutorial.update(hud)
    if waitsForMonsters and (hasLearnt() or GameMgr.GetInstance.mTime > MaxWait) then
        waitsForMonsters = false
        UnitMgr.GetInstance:SetInitMapFlag()
    end
    if not shownHints or PausingWindows.isOpen() then return end
    for _, hint in ipairs(hints) do
        if not shownHints[hint] and hint.condition() then
            shownHints[hint] = true
            return PausingWindows.enqueue(function() showHint(hint, hud) end)
        end
    end
end

return Tutorial
