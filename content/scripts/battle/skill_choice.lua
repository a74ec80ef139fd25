-- The window with three skills to choose from: after a level-up, a pickup or a boss.
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local SkillChoice = {}
local LevelUpEffect = 1410  -- model id
local view, redraw  -- the open window, and a function that draws new cards for it

local function game() return GameMgr.GetInstance end

--- Returns the layout of a row of cells that is centred on the screen.
local function centeredRow(count, size, gap)
    local width = count * (size + gap) - gap
    return {gap = gap, width = width, x = (view.width - width) / 2}
end

--- Returns key handlers for the list of cards: a digit takes a card, the arrows select one, and Enter takes the selected one.
--- Escape keeps all skills where that is offered.
local function cardKeys()
    local keys = {}
    local function take(index)
        local card = view:GetChild("cards"):GetCell(index)
        if card then card:Click() end
    end
    local function move(step)
        local cards = view:GetChild("cards")
        local from = cards.selectedIndex < 0 and step < 0 and 0 or cards.selectedIndex
        cards.selectedIndex = (from + step) % cards.numItems
    end
    for digit = 1, 9 do keys[tostring(digit)] = function() take(digit - 1) end end
    function keys.Left() move(-1) end
    function keys.Right() move(1) end
    function keys.Enter() take(view:GetChild("cards").selectedIndex) end
    function keys.Escape() view:GetChild("keep"):Click() end
    return keys
end

--- Plays the level-up effect on the hero.
local function celebrate(hero)
    local light = PoolMgr.GetInstance:LoadPrefab(LevelUpEffect)
    if not light then return end
    light.transform:SetParent(hero:GetEffectPoint(1))
    light.transform.localPosition = {0, 0, 0}
end

function SkillChoice.learn(id)
    local hero = UnitMgr.GetInstance.Major
    hero:AddSkill(id)
    game():LearnSkill(id)
    celebrate(hero)
end

local function close()
    view, redraw = nil, nil
    PausingWindows.close()
end

local function skip()
    game():SetOutLearn()
    close()
end

--- Asks which skill the new one replaces, because all slots are full. The player can also keep all skills. The
--- cards then return, unless all of them need a slot.
local function chooseReplacement(skill, choice)
    redraw = nil
    PausingWindows.ignoreTouchesBriefly()
    view:Fill{title = Text.get "make_room", body = Text.get("make_room_text", Text.byId(skill.name)), reroll = false,
              keep = {visible = true, text = Text.get "keep_skills"}}
    view:GetChild("keep").onClick:Set(function()
        if List.findIndex(choice.entries, function(entry) return not SkillInfo.isActive(entry) end) then
            PausingWindows.enqueue(function() SkillChoice.show(choice) end)
            close()
        else
            skip()
        end
    end)
    local cards, equipped, damageShares = view:GetChild("cards"), SkillInfo.equipped(), {}
    for _, share in ipairs(SkillInfo.damageShares()) do damageShares[share.id] = share.percent end
    cards.selectedIndex = -1
    local layout = centeredRow(#equipped, 132, 16)
    layout.item, layout.y = "ui://battle/ReplaceableSkillCell", cards.y + 100
    Widgets.fillList(cards, equipped, function(cell, old)
        cell:Fill{cell = {icon = old.icon, quality = ("%d"):format(old.level), count = damageShares[old.id] or "0%"},
                  label = old.name, level = old.level}
    end, layout)
    cards.onClickItem:Set(function(event)
        UnitMgr.GetInstance.Major:SwitchSkill(skill.id, equipped[event.data + 1].id)
        game():LearnSkill(skill.id)
        close()
    end)
end

local function choose(entry, choice)
    local isFull = #SkillInfo.equipped() >= game().mSkillSlotsCount
    if SkillInfo.isActive(entry) and isFull then return chooseReplacement(entry, choice) end
    SkillChoice.learn(entry.id)
    close()
end

local function showCards(choice)
    local cards, entries = view:GetChild("cards"), choice.entries
    cards.selectedIndex = -1
    Widgets.fillList(cards, entries, function(card, entry)
        card:Fill(SkillInfo.card(entry))
        card:Play("in")
    end, centeredRow(#entries, 280, 28))
    cards.onClickItem:Set(function(event) choose(entries[event.data + 1], choice) end)
    local left = game().mCurReRollTimes
    Widgets.fillButton(view:GetChild("reroll"), {text = Text.get "reroll", detail = Text.get("rerolls_left", left),
                                                 reason = left < 1 and Text.get "no_rerolls" or nil, request = {"ReRoll"}})
end

--- Opens the window with a choice: {title, body, entries, rollSkills}, see SkillChoice.open.
function SkillChoice.show(choice)
    view = PausingWindows.open("Choice", {title = choice.title, body = choice.body, keep = false}, false, cardKeys())
    showCards(choice)
    redraw = function()
        local newEntries = List.map(choice.rollSkills(), SkillInfo.row)
        if #newEntries == 0 then return end
        choice.entries = newEntries
        showCards(choice)
    end
end

--- Opens a choice when no other window is open. `rollSkills()` returns up to three ids of SkillConfig, 0 for none.
--- `text(entries)` returns the text below the title.
function SkillChoice.open(title, text, rollSkills)
    PausingWindows.enqueue(function()
        local entries = List.map(rollSkills(), SkillInfo.row)
        if #entries == 0 then return game():SetOutLearn() end
        SkillChoice.show{title = Text.get(title), body = text(entries), entries = entries, rollSkills = rollSkills}
    end)
end

--- Draws new cards after the server has granted them.
function SkillChoice.reroll()
    game().mCurReRollTimes = game().mCurReRollTimes - 1
    if redraw then redraw() end  -- not if the player has taken a card in the meantime
end

return SkillChoice
