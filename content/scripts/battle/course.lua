-- The course of a battle: what the program tells of it, and what the player then sees.
local Arts = require "battle.arts"
local Choice = require "battle.choice"
local FirstBattle = require "battle.first_battle"
local Halt = require "battle.halt"
local List = require "lib.list"
local Omen = require "battle.omen"
local Result = require "battle.result"
local Revival = require "battle.revival"
local Screen = require "lib.screen"
local Text = require "lib.text"
local Wheel = require "battle.wheel"
local on = require "lib.on"
local Battle = require "screens.battle"

local function game() return GameMgr.GetInstance end
local function giveUp() game():FailGameOver() end
local function chooseNothing() game():SetOutLearn() end

on("PreOpenBattleUI", function() Screen.closeAll() end)
on("OpenBattleVideoUI", FirstBattle.start, Halt.leave)
on("OpenBattleUI", function() if not Battle.ui and not Battle:show() then Halt.leave() end end, Halt.leave)
on("PlayBossUIEffect", function(args) if Battle.ui then Omen.show(Battle.ui:GetChild("omen"), args[0]) end end)

-- what he may choose
on("HeroLvUp", function()
    Choice.open("rose", function(entries)
        local arts = #List.of(entries, function(entry) return Arts.isArt(entry) or nil end)
        local word = arts == #entries and "choose_art" or arts == 0 and "choose_boost" or "choose_any"
        return Text.say(word, UnitMgr.GetInstance.Major.mHeroData.mLv)
    end, function()
        local _, offer = game():Random3Skills()
        return offer
    end)
end, chooseNothing)
--- Things that lie about and what a boss leaves: all alike but for the draw.
local function find(event, title, text, draw)
    on(event, function(args)
        Choice.open(title, function() return Text.say(text) end, function() return draw(game(), List.of(args)[1]) end)
    end, chooseNothing)
end
find("HandleRandomPositiveSkill", "a_find", "find_art", function(game, chance) return game:Random3PositiveSkills(chance) end)
find("HandleRandomPassiveSkill", "a_find", "find_text", function(game) return game:Random3SchPasstiveSkills() end)
find("HandleRandomSchSkill", "school_letter", "school_text", function(game, arts) return game:Random3SchStengthSkills(arts) end)
on("HandleReRoll", Choice.reroll)
on("HandleLunPanSkill", Wheel.open, chooseNothing)
on("HandleKillBoss", function() if not game().mGameOver then game():HandleRandomSchSkill(Arts.ofSchool()) end end)

-- how it ends
on("OpenReviveUI", function() Halt.next(Revival.offer, giveUp) end, giveUp)
on("CloseReviveUI", Revival.close, Halt.close)
on("OpenBattleResultUI", function(args) Result.show(List.of(args)[1]) end, Halt.leave)
on("CloseBattleResultUI", Result.close, Halt.clear)
on("OpenLobbyUI", Result.cameBack)
