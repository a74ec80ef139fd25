-- A player's first battle. It begins quietly: the hero stands before a scroll, and monsters come once he has read it. What he
-- needs to know is told when it matters.
local PausingWindows = require "battle.pausing_windows"
local Text = require "lib.text"

local Tutorial = {}
local MaxWait, HurtRatio = 20, 0.7  -- seconds; part of the health or the qi
local waitsForMonsters = false      -- nobody comes yet
local shownHints                    -- hints by themselves; nil in later battles
local lastHint                      -- the word of the one that was told last

local function hasLearnt() return GameMgr.GetInstance.mTotalLearnTimes > 1 end

-- Each: its words, what it speaks of, and when it is time for it.
local hints = {
    {word = "hint_walk", target = function(bars) return bars:GetChild "stick" end, condition = function() return true end},
    {word = "hint_arts", target = function(bars) return bars:GetChild("slots"):GetCell(0) end, condition = hasLearnt},
    {word = "hint_qi", target = function(bars) return bars:GetChild "qi" end,
     condition = function() return UnitMgr.GetInstance.HeroQiRatio < HurtRatio end},
    {word = "hint_dash", target = function(bars) return bars:GetChild "dash" end,
     condition = function() return UnitMgr.GetInstance.HeroHpRadio < HurtRatio end},
}

--- The program leaves the start of this battle to the scripts.
function Tutorial.startBattle()
    local game, news = GameMgr.GetInstance, NotifyMgr.GetInstance
    news:SendMsg(GameEvent.PreOpenBattleUI, {})
    game:BeginGame()
    news:SendMsg(GameEvent.CloseLoadingUI, {})
    waitsForMonsters = true
    game:PauseLogic(false)
    news:SendMsg(GameEvent.OpenBattleUI, {})
end

--- The bars are there.
function Tutorial.reset() shownHints = GuideDataMgr.GetInstance:CheckInBattle() and {} or nil end

--- The middle of an element on the screen, and how far below it a hand hides nothing.
local function middleOf(element)
    local x, y, below = element.width / 2, element.height / 2, math.min(element.height / 2, 30)
    while element ~= UI.Root do
        x, y, element = x + element.x, y + element.y, element.parent
    end
    return x, y, below
end

--- Whatever is pressed meanwhile is what lies below: the stick that it speaks of can be pushed at once.
local function showHint(hint, bars)
    local view = PausingWindows.open("Hint", {title = Text.get "guest", label = Text.get(hint.word), next = Text.get "tap_to_go_on"}, true)
    local x, y, below = middleOf(hint.target(bars))
    view:GetChild("hole"):SetPlace(x, y)
    view:GetChild("hand"):SetPlace(x, y + below)
    view.touchable = false
    lastHint = hint.word
end

--- Whether the hint of now, or the last one, asks for this.
function Tutorial.isLastHint(word) return lastHint == word end

--- Now and then.
function Tutorial.update(bars)
    if waitsForMonsters and (hasLearnt() or GameMgr.GetInstance.mTime > MaxWait) then
        waitsForMonsters = false
        UnitMgr.GetInstance:SetInitMapFlag()
    end
    if not shownHints or PausingWindows.isOpen() then return end
    for _, hint in ipairs(hints) do
        if not shownHints[hint] and hint.condition() then
            shownHints[hint] = true
            return PausingWindows.enqueue(function() showHint(hint, bars) end)
        end
    end
end

return Tutorial
