-- One of three: at every level, from things that lie about, and after a boss.
local Arts = require "battle.arts"
local Halt = require "battle.halt"
local Kit = require "lib.kit"
local List = require "lib.list"
local Text = require "lib.text"

local Choice = {}
local view, redraw  -- of the one that is open

local function game() return GameMgr.GetInstance end

function Choice.learn(id)
    UnitMgr.GetInstance.Major:AddSkill(id)
    game():LearnSkill(id)
end

local function leave()
    view, redraw = nil, nil
    Halt.close()
end

local function decline()
    game():SetOutLearn()
    leave()
end

--- All places are taken: one of the arts makes room, or he keeps what he has.
local function makeRoom(row)
    redraw = nil
    view:Fill{title = Text.say "make_room", body = Text.say("make_room_text", Text.of(row.name)), reroll = false,
              keep = {visible = true, text = Text.say "keep_arts"}}
    view:GetChild("keep").onClick:Set(decline)
    local cards = view:GetChild("cards")
    local held = Arts.held()
    Kit.list(cards, held, function(cell, art)
        cell:Fill{cell = {icon = art.icon, quality = ("%d"):format(art.level)}, label = art.name, level = art.level}
    end, {item = "ui://battle/Held", gap = 16})
    cards.onClickItem:Set(function(event)
        UnitMgr.GetInstance.Major:SwitchSkill(row.id, held[event.data + 1].id)
        game():LearnSkill(row.id)
        leave()
    end)
end

local function choose(row)
    if Arts.isArt(row) and #Arts.held() >= game().mSkillSlotsCount then return makeRoom(row) end
    Choice.learn(row.id)
    leave()
end

local function showCards(entries)
    local cards = view:GetChild("cards")
    Kit.list(cards, entries, function(card, row)
        local shown = Arts.card(row)
        card:Fill(shown)
        card:Play("in")
    end)
    cards.onClickItem:Set(function(event) choose(entries[event.data + 1]) end)
    local left = game().mCurReRollTimes
    Kit.button(view:GetChild("reroll"), {text = Text.say "reroll", detail = Text.say("rerolls_left", left),
                                         reason = left < 1 and Text.say "no_rerolls" or nil, ask = {"ReRoll"}})
end

--- `draw()` gives three entries, 0 for none, and whether they are new arts.
function Choice.open(title, text, draw)
    Halt.next(function()
        local function entries()
            local offer, isArt = draw()
            return List.of(offer, Arts.row), isArt
        end
        local offered, isArt = entries()
        if #offered == 0 then return game():SetOutLearn() end
        view = Halt.open("Choice", {title = Text.say(title), body = text(isArt), keep = false})
        showCards(offered)
        redraw = function()
            local others = entries()
            if #others > 0 then showCards(others) end
        end
    end)
end

--- The server has granted other cards.
function Choice.reroll()
    if not redraw then return end
    game().mCurReRollTimes = game().mCurReRollTimes - 1
    redraw()
end

return Choice
