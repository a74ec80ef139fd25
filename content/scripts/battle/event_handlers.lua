-- Connects the events of a battle to the windows that they open.
local BossWarning = require "battle.boss_warning"
local FortuneWheel = require "battle.fortune_wheel"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local Result = require "battle.result"
local Revival = require "battle.revival"
local Screen = require "lib.screen"
local SkillChoice = require "battle.skill_choice"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Tutorial = require "battle.tutorial"
local subscribe = require "lib.subscribe"
local Battle = require "screens.battle"

local function game() return GameMgr.GetInstance end
local function giveUp() game():FailGameOver() end
local function skipChoice() game():SetOutLearn() end

subscribe("PreOpenBattleUI", function() Screen.closeAll() end)
subscribe("OpenBattleVideoUI", Tutorial.startBattle, PausingWindows.leaveBattle)
subscribe("OpenBattleUI", function()
    if not Battle.ui and not Battle:show() then PausingWindows.leaveBattle() end
end, PausingWindows.leaveBattle)
subscribe("PlayBossUIEffect", function(args)
    if Battle.ui then BossWarning.show(Battle.ui:GetChild("bossWarning"), args[0]) end
end)

-- choices
subscribe("HeroLvUp", function()
    SkillChoice.open("battle_level_up", function(entries)
        local skillCount = #List.map(entries, function(entry) return SkillInfo.isActive(entry) or nil end)
        local key = skillCount == #entries and "choose_skill" or skillCount == 0 and "choose_upgrade" or "choose_any"
        return Text.get(key, UnitMgr.GetInstance.Major.mHeroData.mLv)
    end, function()
        local _, offer = game():Random3Skills()
        return offer
    end)
end, skipChoice)
--- Offers skills on an event. The events differ in their texts and in the function that draws the skills.
local function offerOnEvent(event, title, text, rollSkills)
    subscribe(event, function(args)
        SkillChoice.open(title, function() return Text.get(text) end, function() return rollSkills(game(), List.map(args)[1]) end)
    end, skipChoice)
end
offerOnEvent("HandleRandomPositiveSkill", "a_find", "find_skill",
             function(game, chance) return game:Random3PositiveSkills(chance) end)
offerOnEvent("HandleRandomPassiveSkill", "a_find", "find_text", function(game) return game:Random3SchPasstiveSkills() end)
offerOnEvent("HandleRandomSchSkill", "school_letter", "school_text",
             function(game, skills) return game:Random3SchStengthSkills(skills) end)
subscribe("HandleReRoll", SkillChoice.reroll)
subscribe("HandleLunPanSkill", FortuneWheel.open, skipChoice)
subscribe("HandleKillBoss", function()
    if not game().mGameOver then game():HandleRandomSchSkill(SkillInfo.schoolUpgrades()) end
end)

-- end of the battle
subscribe("OpenReviveUI", function() PausingWindows.enqueue(Revival.open, giveUp) end, giveUp)
subscribe("CloseReviveUI", Revival.close, PausingWindows.close)
subscribe("OpenBattleResultUI", function(args) Result.show(List.map(args)[1]) end, PausingWindows.leaveBattle)
subscribe("CloseBattleResultUI", Result.close, PausingWindows.closeAll)
subscribe("OpenLobbyUI", Result.onLobbyOpened)
