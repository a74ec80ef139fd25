-- One of three: at every level, from things that lie about, and after a boss.
local Arts = require "battle.arts"
local Halt = require "battle.halt"
local Kit = require "lib.kit"
local List = require "lib.list"
local Text = require "lib.text"

local Choice = {}
local Light = 1410  -- a model
local view, redraw  -- of the one that is open

local function game() return GameMgr.GetInstance end

--- A row of cells in the middle of the screen.
local function row(count, size, gap)
    local width = count * (size + gap) - gap
    return {gap = gap, width = width, x = (view.width - width) / 2}
end

--- Golden light rises around him once the battle goes on.
local function celebrate(hero)
    local light = PoolMgr.GetInstance:LoadPrefab(Light)
    if not light then return end
    light.transform:SetParent(hero:GetEffectPoint(1))
    light.transform.localPosition = {0, 0, 0}
end

function Choice.learn(id)
    local hero = UnitMgr.GetInstance.Major
    hero:AddSkill(id)
    game():LearnSkill(id)
    celebrate(hero)
end

local function leave()
    view, redraw = nil, nil
    Halt.close()
end

local function decline()
    game():SetOutLearn()
    leave()
end

--- All places are taken: one of the arts makes room, or he keeps what he has and looks at the cards once more.
local function makeRoom(art, choice)
    redraw = nil
    Halt.settle()
    view:Fill{title = Text.say "make_room", body = Text.say("make_room_text", Text.of(art.name)), reroll = false,
              keep = {visible = true, text = Text.say "keep_arts"}}
    view:GetChild("keep").onClick:Set(function()
        if List.find(choice.entries, function(entry) return not Arts.isArt(entry) end) then
            Halt.next(function() Choice.show(choice) end)
            leave()
        else
            decline()
        end
    end)
    local cards, held, shares = view:GetChild("cards"), Arts.held(), {}
    for _, share in ipairs(Arts.shares()) do shares[share.id] = share.percent end
    local place = row(#held, 132, 16)
    place.item, place.y = "ui://battle/Held", cards.y + 100
    Kit.list(cards, held, function(cell, old)
        cell:Fill{cell = {icon = old.icon, quality = ("%d"):format(old.level), count = shares[old.id] or "0%"}, label = old.name, level = old.level}
    end, place)
    cards.onClickItem:Set(function(event)
        UnitMgr.GetInstance.Major:SwitchSkill(art.id, held[event.data + 1].id)
        game():LearnSkill(art.id)
        leave()
    end)
end

local function choose(entry, choice)
    if Arts.isArt(entry) and #Arts.held() >= game().mSkillSlotsCount then return makeRoom(entry, choice) end
    Choice.learn(entry.id)
    leave()
end

local function showCards(choice)
    local cards, entries = view:GetChild("cards"), choice.entries
    Kit.list(cards, entries, function(card, entry)
        card:Fill(Arts.card(entry))
        card:Play("in")
    end, row(#entries, 280, 28))
    cards.onClickItem:Set(function(event) choose(entries[event.data + 1], choice) end)
    local left = game().mCurReRollTimes
    Kit.button(view:GetChild("reroll"), {text = Text.say "reroll", detail = Text.say("rerolls_left", left),
                                         reason = left < 1 and Text.say "no_rerolls" or nil, ask = {"ReRoll"}})
end

--- {title, body, entries, draw}
function Choice.show(choice)
    view = Halt.open("Choice", {title = choice.title, body = choice.body, keep = false})
    showCards(choice)
    redraw = function()
        local others = List.of(choice.draw(), Arts.row)
        if #others == 0 then return end
        choice.entries = others
        showCards(choice)
    end
end

--- `draw()` gives three entries, 0 for none; `text(entries)` says what they are.
function Choice.open(title, text, draw)
    Halt.next(function()
        local entries = List.of(draw(), Arts.row)
        if #entries == 0 then return game():SetOutLearn() end
        Choice.show{title = Text.say(title), body = text(entries), entries = entries, draw = draw}
    end)
end

--- The server has granted other cards.
function Choice.reroll()
    if not redraw then return end
    game().mCurReRollTimes = game().mCurReRollTimes - 1
    redraw()
end

return Choice
