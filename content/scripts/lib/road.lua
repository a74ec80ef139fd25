-- The road from the first day to beyond the last realm: the one thing that is most worth doing now. Never a closed place.
local Gear = require "lib.gear"
local Growth = require "lib.growth"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Places = require "lib.places"
local Text = require "lib.text"
local Heroes = require "screens.heroes"
local Relics = require "screens.relics"

local Road = {}
local Passed, Health, Attack = 2, 0, 1
local Weapon = 6  -- a slot
local Daily, Growing, Missions = 1, 2, 3  -- tabs of the tasks
-- Health and attack with which most who enter a realm clear it soon; tools/player/play measures that.
local strong = {{300, 26}, {650, 45}, {1150, 80}, {1850, 135}, {2600, 195}, {3400, 250}}

--- The realm that comes next, nil once all that cost something are passed.
local function nextRealm()
    return List.of(PlayerDataMgr.GetInstance.mDungeonLst, function(realm)
        return realm.mCfg and realm.mStatus ~= Passed and realm.mCfg.cost > 0 and realm or nil
    end)[1]
end

--- How much health and attack the hero still lacks for it.
local function weakness(realm, hero)
    local wanted = strong[realm.mId] or {0, 0}
    local function lacks(attribute, number)
        local has = hero.mAttrDict[attribute]
        return math.max(0, number - (has and has.AttrValue or 0))
    end
    return lacks(Health, wanted[1]), lacks(Attack, wanted[2])
end

--- A piece that nobody wears any more and that was worth some coins once.
local function retired()
    for slot = 1, 6 do
        for _, piece in ipairs(List.of(GoodDataMgr.GetInstance:GetEquipDataByType(slot))) do
            if piece.Level > 0 and not piece:CheckEquiped() then return piece end
        end
    end
end

--- What he wears, can be made stronger at once and brings what he lacks. The weakest first, of equals the weapon.
local function improvable(hero, health, attack)
    local weakest, least
    for _, piece in ipairs(List.of(hero:GetEquips())) do
        local isWeapon = piece.mItemCfg.equipSlot == Weapon
        local level = piece.Level - (isWeapon and 0.5 or 0)
        if (isWeapon and attack or health) > 0 and Kit.isOpen(Gear.enhance(piece)) and (not weakest or level < least) then
            weakest, least = piece, level
        end
    end
    return weakest
end

-- From what only needs to be taken to what takes the most effort: {page, its arguments, text}, or nothing.
local steps = {
    function()
        local realm = List.of(PlayerDataMgr.GetInstance.mDungeonLst, function(one)
            return one.mCfg and one:CheckHaveReward() and one or nil
        end)[1]
        return realm and {"realms", 1, realm.mId, text = Text.say("road_realm_reward", Text.of(realm.mCfg.name))}
    end,
    function()
        local tasks = TaskMgr.GetInstance
        local tab = tasks:GetDaliyRewards().Count > 0 and Daily or tasks:GetOneTimeRewards().Count > 0 and Growing
        return tab and {"tasks", tab, text = Text.say("road_task")}
    end,
    function()
        local back = List.of(MissionMgr.GetInstance:GetMissions(), function(mission) return mission:isFinish() or nil end)
        return #back > 0 and {"tasks", Missions, text = Text.say("road_mission")}
    end,
    function(hero)
        return PlayerDataMgr.GetInstance:CheckCanEquip(hero.mId) and {"heroes", Heroes.Worn, text = Text.say("road_wear")}
    end,
    function(hero)
        local piece = Gear.better(hero)
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.say("road_better", Items.name(piece.mResId))}
    end,
    function()
        local piece = retired()
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.say("road_reset", Items.name(piece.mResId))}
    end,
    function(hero, realm)
        local health, attack = 0, 0
        if realm then health, attack = weakness(realm, hero) end
        local piece = improvable(hero, health, attack)
        return piece and {"gear", piece.mItemCfg.equipSlot, piece.mId, text = Text.say("road_enhance", Items.name(piece.mResId))}
    end,
    function(hero)
        return (Growth.canRise(hero) or Growth.canGather(hero)) and {"heroes", text = Text.say("road_rise", hero.mLv + 1)}
    end,
    function() return Heroes:waits(Heroes.Meridians) and {"heroes", Heroes.Meridians, text = Text.say("road_meridian")} end,
    function() return Heroes:waits(Heroes.Pills) and {"heroes", Heroes.Pills, text = Text.say("road_pill")} end,
    function()
        local relic = Relics.next()
        return relic and {"relics", 1, relic.mId, text = Text.say("road_relic")}
    end,
    function(hero, realm)
        if not realm then return end
        local name, health, attack = Text.of(realm.mCfg.name), weakness(realm, hero)
        local stamina = realm.mCfg.cost - PlayerDataMgr.GetInstance.mPowerNum
        local lack = stamina > 0 and "⚡ " .. stamina or health > 0 and "❤ " .. Text.number(health)
            or attack > 0 and "⚔ " .. Text.number(attack)
        return {"realms", text = lack and Text.say("road_lacks", name, lack) or Text.say("road_realm", name)}
    end,
    function()
        local task = List.of(TaskMgr.GetInstance:GetoneTimeTasks(), function(one)
            return one.mCfg and one.mState == ETaskState.Tasking and one or nil
        end)[1]
        return task and {"tasks", Growing, text = Text.say("road_goal", Text.of(task.mCfg.title))}
    end,
    function() return {"realms", text = Text.say("road_end")} end,
}

--- {page, arguments..., text = what it is}; nothing for a player without a hero.
function Road.next()
    local hero, realm = PlayerDataMgr.GetInstance.mCurHero, nextRealm()
    if not hero then return end
    for _, step in ipairs(steps) do
        local found = step(hero, realm)
        if found and not Places.closed(found[1]) then return found end
    end
end

return Road
