-- A player's first battle. It begins quietly: the hero stands before a scroll, and monsters come once he has read it. What he
-- needs to know is told when it matters.
local Halt = require "battle.halt"
local Text = require "lib.text"

local FirstBattle = {}
local LongestPeace, Hurt = 20, 0.7  -- seconds; part of the health or the qi
local isPeaceful = false            -- nobody comes yet
local told                          -- hints by themselves; nil in later battles
local last                          -- the word of the one that was told last

local function hasLearnt() return GameMgr.GetInstance.mTotalLearnTimes > 1 end

-- Each: its words, what it speaks of, and when it is time for it.
local hints = {
    {word = "hint_walk", about = function(bars) return bars:GetChild "stick" end, isTime = function() return true end},
    {word = "hint_arts", about = function(bars) return bars:GetChild("slots"):GetCell(0) end, isTime = hasLearnt},
    {word = "hint_qi", about = function(bars) return bars:GetChild "qi" end, isTime = function() return UnitMgr.GetInstance.HeroQiRatio < Hurt end},
    {word = "hint_dash", about = function(bars) return bars:GetChild "dash" end, isTime = function() return UnitMgr.GetInstance.HeroHpRadio < Hurt end},
}

--- The program leaves the start of this battle to the scripts.
function FirstBattle.start()
    local game, news = GameMgr.GetInstance, NotifyMgr.GetInstance
    news:SendMsg(GameEvent.PreOpenBattleUI, {})
    game:BeginGame()
    news:SendMsg(GameEvent.CloseLoadingUI, {})
    isPeaceful = true
    game:PauseLogic(false)
    news:SendMsg(GameEvent.OpenBattleUI, {})
end

--- The bars are there.
function FirstBattle.begin() told = GuideDataMgr.GetInstance:CheckInBattle() and {} or nil end

--- The middle of an element on the screen, and how far below it a hand hides nothing.
local function middleOf(element)
    local x, y, below = element.width / 2, element.height / 2, math.min(element.height / 2, 30)
    while element ~= UI.Root do
        x, y, element = x + element.x, y + element.y, element.parent
    end
    return x, y, below
end

--- Whatever is pressed meanwhile is what lies below: the stick that it speaks of can be pushed at once.
local function tell(hint, bars)
    local view = Halt.open("Hint", {title = Text.say "guest", label = Text.say(hint.word), next = Text.say "tap_to_go_on"}, true)
    local x, y, below = middleOf(hint.about(bars))
    view:GetChild("hole"):SetPlace(x, y)
    view:GetChild("hand"):SetPlace(x, y + below)
    view.touchable = false
    last = hint.word
end

--- Whether the hint of now, or the last one, asks for this.
function FirstBattle.speaksOf(word) return last == word end

--- Now and then.
function FirstBattle.step(bars)
    if isPeaceful and (hasLearnt() or GameMgr.GetInstance.mTime > LongestPeace) then
        isPeaceful = false
        UnitMgr.GetInstance:SetInitMapFlag()
    end
    if not told or Halt.isOpen() then return end
    for _, hint in ipairs(hints) do
        if not told[hint] and hint.isTime() then
            told[hint] = true
            return Halt.next(function() tell(hint, bars) end)
        end
    end
end

return FirstBattle
