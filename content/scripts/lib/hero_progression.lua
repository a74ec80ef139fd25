-- Level-ups of heroes. Some need a minigame. After 36 levels a hero reaches the next tier, which also needs a pill.
local Items = require "lib.items"
local List = require "lib.list"
local Server = require "lib.server"
local Text = require "lib.text"
local Widgets = require "lib.widgets"
local LevelUpMinigames = require "screens.level_up_minigames"

local Cultivation = "🌅"  -- icon of the experience of heroes, as a character within a text
local HeroProgression = {CultivationIcon = "glyph://" .. Cultivation}
local LevelsPerTier = 36
local TierPill = 56  -- item type

--- Returns the tier of a hero, from 0.
function HeroProgression.tier(hero) return (hero.mLv - 1) // LevelsPerTier end

--- Returns the price of the next tier: its pill.
local function tierPillPrice(tier)
    return List.map(DrugConfig.GetInstance.mCfgDict, function(pill)
        local opens = pill.costState == tier and ItemConfig.GetInstance:GetConfigItem(pill.id).type == TierPill
        return opens and {id = pill.id, count = 1} or nil
    end)
end

--- Returns the action for the next level. Minigames send the request when the player has won.
local function levelUpAction(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local isLast = not levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    local short = level.exp - hero.mExp
    local action = {
        text = Text.get("level_up"), request = {"RoleLvUp", hero.mId},
        reason = isLast and Text.get("highest")
            or short > 0 and Text.get("short", Text.number(short), Cultivation),
    }
    local function requestLevelUp(event) Server.request(event, {hero.mId, 1}) end
    if hero.mLv % LevelsPerTier == 0 then
        action.price = tierPillPrice(HeroProgression.tier(hero))
        action.onClick = function()
            LevelUpMinigames.storm(HeroProgression.tier(hero) + 1, function() requestLevelUp("RoleHugeLvUp") end)
        end
    elseif level.lvupBigID > 0 then
        action.onClick = function() LevelUpMinigames.lights(level.lvupBigID, function() requestLevelUp("RoleBigLvUp") end) end
    end
    return action
end

local function levelUpRow(hero)
    local needed = levelExpConfig.GetInstance:GetConfigItem(hero.mLv).exp
    return {
        item = {icon = HeroProgression.CultivationIcon, quality = 4}, name = Text.get("next_level", hero.mLv + 1),
        text = ("%s %s / %s"):format(Text.get("cultivation"), Text.number(hero.mExp), Text.number(needed)),
        action = levelUpAction(hero),
    }
end

function HeroProgression.canLevelUp(hero) return Widgets.isEnabled(levelUpAction(hero)) end

--- Returns the experience that the hero has collected over time and from pills, and that was not claimed yet.
local function pooledExperience(hero)
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return pills and pills.BasePool + pills.ExpPool or 0
end

--- Returns whether the hero reaches the next level by claiming the collected experience.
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

--- Returns the rows of the page: level-up, collected experience, and all tiers with their effects.
function HeroProgression.rows(hero)
    return List.concat({levelUpRow(hero), experiencePoolRow(hero)}, List.map(LevelNameConfig.GetInstance.mCfgDict, function(tier)
        local isReached = hero.mLv >= tier.minLevel
        return {
            item = {icon = Items.iconById(tier.maxLevelIcon), quality = isReached and tier.id + 1 or 0,
                    tag = isReached and "✓"},
            name = Text.byId(38100 + tier.id) .. " · " .. Text.get("levels", tier.minLevel, tier.maxLevel),
            text = table.concat(List.map(tier.effect, Text.attribute), " · "),
        }
    end))
end

return HeroProgression
