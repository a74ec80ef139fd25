-- How a hero grows: level by level, with a trial before every great step, and from realm to realm.
local Items = require "lib.items"
local List = require "lib.list"
local Server = require "lib.server"
local Text = require "lib.text"
local Widgets = require "lib.widgets"
local LevelUpMinigames = require "screens.level_up_minigames"

local HeroProgression = {}
local LevelsPerTier = 36
local TierPill = 56  -- kind of item

--- The realm that a hero has reached, from 0.
function HeroProgression.tier(hero) return (hero.mLv - 1) // LevelsPerTier end

--- The pill that opens the next realm.
local function tierPillPrice(realm)
    return List.map(DrugConfig.GetInstance.mCfgDict, function(pill)
        local opens = pill.costState == realm and ItemConfig.GetInstance:GetConfigItem(pill.id).type == TierPill
        return opens and {id = pill.id, count = 1} or nil
    end)
end

--- The step to the next level. Some are trials: they succeed when the player does.
local function levelUpAction(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local isLast = not levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    local short = level.exp - hero.mExp
    local action = {
        text = Text.get("level_up"), request = {"RoleLvUp", hero.mId},
        reason = isLast and Text.get("highest")
            or short > 0 and Text.get("short", Text.number(short), Text.get("cultivation")),
    }
    local function take(step) Server.request(step, {hero.mId, 1}, function() end) end
    if hero.mLv % LevelsPerTier == 0 then
        action.price = tierPillPrice(HeroProgression.tier(hero))
        action.onClick = function() LevelUpMinigames.storm(HeroProgression.tier(hero) + 1, function() take("RoleHugeLvUp") end) end
    elseif level.lvupBigID > 0 then
        action.onClick = function() LevelUpMinigames.lights(level.lvupBigID, function() take("RoleBigLvUp") end) end
    end
    return action
end

local function levelUpRow(hero)
    local needed = levelExpConfig.GetInstance:GetConfigItem(hero.mLv).exp
    return {
        item = {icon = "glyph://🌅", quality = 4}, name = Text.get("next_level", hero.mLv + 1),
        text = ("%s %s / %s"):format(Text.get("cultivation"), Text.number(hero.mExp), Text.number(needed)),
        action = levelUpAction(hero),
    }
end

function HeroProgression.canLevelUp(hero) return Widgets.isEnabled(levelUpAction(hero)) end

--- What the hero gathered by himself, and from the pills that work in him.
local function pooledExperience(hero)
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return pills and pills.BasePool + pills.ExpPool or 0
end

--- Whether it is enough for his next level.
function HeroProgression.canLevelUpFromPool(hero)
    local level, next = levelExpConfig.GetInstance:GetConfigItem(hero.mLv), levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    return next ~= nil and hero.mExp < level.exp and hero.mExp + pooledExperience(hero) >= level.exp
end

local function experiencePoolRow(hero)
    local amount = pooledExperience(hero)
    return {
        item = {icon = "glyph://🧘", quality = 2}, name = Text.get("gathered"),
        text = Text.get("gathered_text", Text.number(amount)),
        action = {text = Text.get("claim"), request = {"ExpFromExpPool", hero.mId},
                  reason = amount == 0 and Text.get("nothing_gathered")},
    }
end

--- The two ways on, and below them the realms with what they give.
function HeroProgression.rows(hero)
    return List.concat({levelUpRow(hero), experiencePoolRow(hero)}, List.map(LevelNameConfig.GetInstance.mCfgDict, function(realm)
        local isReached = hero.mLv >= realm.minLevel
        return {
            item = {icon = Items.iconById(realm.maxLevelIcon), quality = isReached and realm.id + 1 or 0,
                    tag = isReached and "✓"},
            name = Text.byId(38100 + realm.id) .. " · " .. Text.get("levels", realm.minLevel, realm.maxLevel),
            text = table.concat(List.map(realm.effect, Text.attribute), " · "),
        }
    end))
end

return HeroProgression
