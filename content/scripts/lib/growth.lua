-- How a hero grows: level by level, with a trial before every great step, and from realm to realm.
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Server = require "lib.server"
local Text = require "lib.text"
local Trials = require "screens.trials"

local Growth = {}
local RealmLevels = 36
local RealmPill = 56  -- kind of item

--- The realm that a hero has reached, from 0.
function Growth.realm(hero) return (hero.mLv - 1) // RealmLevels end

--- The pill that opens the next realm.
local function realmPill(realm)
    return List.of(DrugConfig.GetInstance.mCfgDict, function(pill)
        local opens = pill.costState == realm and ItemConfig.GetInstance:GetConfigItem(pill.id).type == RealmPill
        return opens and {id = pill.id, count = 1} or nil
    end)
end

--- The step to the next level. Some are trials: they succeed when the player does.
local function levelUp(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local isLast = not levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    local short = level.exp - hero.mExp
    local action = {
        text = Text.say("level_up"), ask = {"RoleLvUp", hero.mId},
        reason = isLast and Text.say("highest")
            or short > 0 and Text.say("short", Text.number(short), Text.say("cultivation")),
    }
    local function take(step) Server.ask(step, {hero.mId, 1}, function() end) end
    if hero.mLv % RealmLevels == 0 then
        action.price = realmPill(Growth.realm(hero))
        action.act = function() Trials.storm(Growth.realm(hero) + 1, function() take("RoleHugeLvUp") end) end
    elseif level.lvupBigID > 0 then
        action.act = function() Trials.lights(level.lvupBigID, function() take("RoleBigLvUp") end) end
    end
    return action
end

local function nextLevel(hero)
    local needed = levelExpConfig.GetInstance:GetConfigItem(hero.mLv).exp
    return {
        item = {icon = "glyph://🌅", quality = 4}, name = Text.say("next_level", hero.mLv + 1),
        text = ("%s %s / %s"):format(Text.say("cultivation"), Text.number(hero.mExp), Text.number(needed)),
        action = levelUp(hero),
    }
end

function Growth.canRise(hero) return Kit.isOpen(levelUp(hero)) end

--- What the hero gathered by himself, and from the pills that work in him.
local function pool(hero)
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return pills and pills.BasePool + pills.ExpPool or 0
end

--- Whether it is enough for his next level.
function Growth.canGather(hero)
    local level, next = levelExpConfig.GetInstance:GetConfigItem(hero.mLv), levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    return next ~= nil and hero.mExp < level.exp and hero.mExp + pool(hero) >= level.exp
end

local function gathered(hero)
    local amount = pool(hero)
    return {
        item = {icon = "glyph://🧘", quality = 2}, name = Text.say("gathered"),
        text = Text.say("gathered_text", Text.number(amount)),
        action = {text = Text.say("claim"), ask = {"ExpFromExpPool", hero.mId},
                  reason = amount == 0 and Text.say("nothing_gathered")},
    }
end

--- The two ways on, and below them the realms with what they give.
function Growth.rows(hero)
    return List.join({nextLevel(hero), gathered(hero)}, List.of(LevelNameConfig.GetInstance.mCfgDict, function(realm)
        local isReached = hero.mLv >= realm.minLevel
        return {
            item = {icon = Items.picture(realm.maxLevelIcon), quality = isReached and realm.id + 1 or 0,
                    tag = isReached and "✓"},
            name = Text.of(38100 + realm.id) .. " · " .. Text.say("levels", realm.minLevel, realm.maxLevel),
            text = table.concat(List.of(realm.effect, Text.effect), " · "),
        }
    end))
end

return Growth
