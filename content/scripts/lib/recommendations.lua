-- Recommends what to do next in the lobby, from the first day until all dungeons are cleared. Never recommends a locked
-- page.
local Gear = require "lib.gear"
local HeroProgression = require "lib.hero_progression"
local Items = require "lib.items"
local List = require "lib.list"
local Navigation = require "lib.navigation"
local Text = require "lib.text"
local Widgets = require "lib.widgets"
local Heroes = require "screens.heroes"
local Relics = require "screens.relics"

local Recommendations = {}
local Cleared = 2  -- state of a dungeon
local Health, Attack = 0, 1  -- attributes
local Weapon = 6  -- equipment slot
local Daily, OneTime, Missions = 1, 2, 3  -- tabs of the page `tasks`
-- Health and attack that a hero needs for each dungeon; tools/balance/measure uses the same.
local requiredStats = {{300, 26}, {650, 45}, {1150, 80}, {1850, 135}, {2600, 195}, {3400, 250}}

--- Returns the next dungeon, or nil when all are cleared. The training dungeon, which costs nothing, does not count.
local function nextDungeon()
    return List.map(PlayerDataMgr.GetInstance.mDungeonLst, function(dungeon)
        return dungeon.mCfg and dungeon.mStatus ~= Cleared and dungeon.mCfg.cost > 0 and dungeon or nil
    end)[1]
end

--- Returns the health and attack that the hero lacks for a dungeon.
local function missingStats(dungeon, hero)
    local wanted = requiredStats[dungeon.mId] or {0, 0}
    local function missing(attribute, number)
        local current = hero.mAttrDict[attribute]
        return math.max(0, number - (current and current.AttrValue or 0))
    end
    return missing(Health, wanted[1]), missing(Attack, wanted[2])
end

--- Returns an unequipped item that was enhanced: resetting it returns the coins.
local function unusedEnhancedGear()
    for slot = 1, 6 do
        for _, piece in ipairs(List.map(GoodDataMgr.GetInstance:GetEquipDataByType(slot))) do
            if piece.Level > 0 and not piece:CheckEquiped() then return piece end
        end
    end
end

--- Returns the equipped item that should be enhanced next: it improves a missing attribute and the player can pay for
--- it. Prefers the lowest level, and the weapon among equal levels.
local function gearToEnhance(hero, health, attack)
    local weakest, least
    for _, piece in ipairs(List.map(hero:GetEquips())) do
        local isWeapon = piece.mItemCfg.equipSlot == Weapon
        local level = piece.Level - (isWeapon and 0.5 or 0)
        local isUseful = (isWeapon and attack or health) > 0 and Widgets.isEnabled(Gear.enhanceAction(piece))
        if isUseful and (not weakest or level < least) then
            weakest, least = piece, level
        end
    end
    return weakest
end

-- Functions that look for something to recommend, in order of the effort for the player. Each returns {page, arguments..., text}
-- or nothing.
local candidates = {
    function()
        local dungeon = List.map(PlayerDataMgr.GetInstance.mDungeonLst, function(one)
            return one.mCfg and one:CheckHaveReward() and one or nil
        end)[1]
        return dungeon and {"dungeons", 1, dungeon.mId, text = Text.get("next_dungeon_reward", Text.byId(dungeon.mCfg.name))}
    end,
    function()
        local tasks = TaskMgr.GetInstance
        local tab = tasks:GetDaliyRewards().Count > 0 and Daily or tasks:GetOneTimeRewards().Count > 0 and OneTime
        return tab and {"tasks", tab, text = Text.get("next_task")}
    end,
    function()
        local back = List.map(MissionMgr.GetInstance:GetMissions(), function(mission) return mission:isFinish() or nil end)
        return #back > 0 and {"tasks", Missions, text = Text.get("next_mission")}
    end,
    function(hero)
        return PlayerDataMgr.GetInstance:CheckCanEquip(hero.mId) and {"heroes", Heroes.GearTab, text = Text.get("next_wear")}
    end,
    function(hero)
        local piece = Gear.findUpgrade(hero)
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.get("next_better", Items.name(piece.mResId))}
    end,
    function()
        local piece = unusedEnhancedGear()
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.get("next_reset", Items.name(piece.mResId))}
    end,
    function(hero, dungeon)
        local health, attack = 0, 0
        if dungeon then health, attack = missingStats(dungeon, hero) end
        local piece = gearToEnhance(hero, health, attack)
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.get("next_enhance", Items.name(piece.mResId))}
    end,
    function(hero)
        return (HeroProgression.canLevelUp(hero) or HeroProgression.canLevelUpFromPool(hero))
            and {"heroes", text = Text.get("next_rise", hero.mLv + 1)}
    end,
    function()
        return Heroes:hasPendingAction(Heroes.AcupointTab) and {"heroes", Heroes.AcupointTab, text = Text.get("next_acupoint")}
    end,
    function() return Heroes:hasPendingAction(Heroes.PillTab) and {"heroes", Heroes.PillTab, text = Text.get("next_pill")} end,
    function()
        local relic = Relics.findUpgradable()
        return relic and {"relics", 1, relic.mId, text = Text.get("next_relic")}
    end,
    function(hero, dungeon)
        if not dungeon then return end
        local name, health, attack = Text.byId(dungeon.mCfg.name), missingStats(dungeon, hero)
        local stamina = dungeon.mCfg.cost - PlayerDataMgr.GetInstance.mPowerNum
        local lack = stamina > 0 and "⚡ " .. stamina or health > 0 and "❤ " .. Text.number(health)
            or attack > 0 and "⚔ " .. Text.number(attack)
        return {"dungeons", text = lack and Text.get("next_lacks", name, lack) or Text.get("next_dungeon", name)}
    end,
    function()
        local task = List.map(TaskMgr.GetInstance:GetoneTimeTasks(), function(one)
            return one.mCfg and one.mState == ETaskState.Tasking and one or nil
        end)[1]
        return task and {"tasks", OneTime, text = Text.get("next_goal", Text.byId(task.mCfg.title))}
    end,
    function() return {"dungeons", text = Text.get("next_end")} end,
}

--- Returns {page, arguments..., text}, or nil without a hero.
function Recommendations.next()
    local hero, dungeon = PlayerDataMgr.GetInstance.mCurHero, nextDungeon()
    if not hero then return end
    for _, step in ipairs(candidates) do
        local found = step(hero, dungeon)
        if found and not Navigation.lockReason(found[1]) then return found end
    end
end

return Recommendations
