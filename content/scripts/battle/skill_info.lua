-- Descriptions of skills and upgrades for the player.
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local SkillInfo = {}
local MaxShownLevel = 5  -- number of dots
local qualities = {[5] = 2, [6] = 3}  -- `detailCtr` of upgrades to quality; others have quality 1

--- Returns the row of SkillConfig, or nil for the id 0.
function SkillInfo.row(id) return id > 0 and SkillConfig.GetInstance:GetConfigItem(id) or nil end

function SkillInfo.name(id)
    local row = SkillInfo.row(id)
    return row and Text.byId(row.name) or ""
end
function SkillInfo.icon(id)
    local row = SkillInfo.row(id)
    return row and Items.iconById(row.icon) or "glyph://🗡"
end

--- Returns what a skill or an upgrade does. Replaces the placeholders for the values of an upgrade, see tables/README.md;
--- one without a value stays visible.
function SkillInfo.description(row)
    local upgrade = row.passive and PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    if not upgrade then return Text.byId(row.desc) end
    local values, skills = List.map(upgrade.attrvalue), List.map(upgrade.posiveskills)
    return (Text.byId(row.desc):gsub("{(%d)([./]?)(%a*)(%%?)}", function(index, operator, column, percent)
        local value = values[tonumber(index)]
        if not value then return end
        if operator == "." then value = BuffConfig.GetInstance:GetConfigItem(value // 1)[column] end
        if operator == "/" then value = value / PositiveSkillConfig.GetInstance:GetConfigItem(skills[1])[column] end
        value = math.abs(percent == "%" and value * 100 or value)
        return ("%.4g%s"):format(value < 10 and value or (value + 0.5) // 1, percent)
    end))
end

--- Returns whether the skill is active: the hero casts it automatically, and it needs a slot.
function SkillInfo.isActive(row) return row.skillpool and not row.passive end

--- Returns the hero's active skills in the order of their slots: {id, icon, name, level, slot}.
function SkillInfo.equipped()
    local hero = UnitMgr.GetInstance.Major
    return List.map(hero and hero.SkillDataLst, function(slot)
        local id = slot.mCfg.id
        return {id = id, icon = SkillInfo.icon(id), name = SkillInfo.name(id), slot = slot,
                level = math.min(slot.mLv, MaxShownLevel)}
    end)
end

--- Returns the skill that an entry upgrades, if it is exactly one and the hero has it.
local function upgradedSkill(row)
    local passive = row.passive and PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    local skills = List.map(passive and passive.posiveskills)
    local index = #skills == 1 and List.findIndex(SkillInfo.equipped(), function(skill) return skill.id == skills[1] end)
    return index and SkillInfo.equipped()[index]
end

--- Returns the cooldown of an active skill, or what an upgrade affects.
local function summary(row)
    local skill = SkillInfo.isActive(row) and PositiveSkillConfig.GetInstance:GetConfigItem(row.id)
    return skill and Text.get("strikes_every", skill.cd) or Text.byId(row.influenceInfo)
end

--- Returns the fields of a card: name, effect, and the level that the skill will have.
function SkillInfo.card(row)
    local skill = upgradedSkill(row)
    local level = skill and math.min(skill.level + 1, MaxShownLevel) or SkillInfo.isActive(row) and 1 or 0
    local quality = qualities[row.detailCtr]
    return {
        icon = Items.iconById(row.icon), title = Text.byId(row.name), body = SkillInfo.description(row),
        school = Items.schools[row.sect] or "dragon", schoolName = Items.schools[row.sect] and Text.byId(1300 + row.sect) or "",
        isNew = SkillInfo.isActive(row),
        tag = SkillInfo.isActive(row) and Text.get("new") or quality and Text.byId(1100 + quality) or "",
        level = level, dots = level > 0, result = summary(row),
    }
end

--- Returns the upgrades that the hero has learned in this run, each with its count: {id, icon, quality, count}.
function SkillInfo.learnedUpgrades()
    local upgrades, known = {}, {}
    for _, id in ipairs(List.map(GameMgr.GetInstance.mLearnSkills)) do
        local row = SkillInfo.row(id)
        if row and not SkillInfo.isActive(row) then
            if not known[id] then
                known[id] = {id = id, icon = Items.iconById(row.icon), quality = qualities[row.detailCtr] or 1, count = 0}
                upgrades[#upgrades + 1] = known[id]
            end
            known[id].count = known[id].count + 1
        end
    end
    return upgrades
end

--- Returns the damage of each skill, highest first: {id, icon, name, damage, ofMost = ratio to the highest, percent =
--- share of the total}.
function SkillInfo.damageShares()
    local game = GameMgr.GetInstance
    local total, skills = game:GetTotalDamage(), List.map(game:GetSkillBattleDataLst())
    table.sort(skills, function(a, b) return a.mDamage > b.mDamage end)  -- the list of the program ends with replaced skills
    return List.map(skills, function(data)
        return {id = data.mId, icon = SkillInfo.icon(data.mId), name = SkillInfo.name(data.mId), damage = data.mDamage,
                ofMost = data.mDamage / skills[1].mDamage, percent = ("%d%%"):format(data.mDamage * 100 // total)}
    end)
end

--- Returns the ids of the upgrades of the hero's school. They are offered only after killing a boss.
function SkillInfo.schoolUpgrades()
    local school = GameMgr.GetInstance.mMajorSchType
    return List.map(PassiveSkillConfig.GetInstance.mCfgDict, function(passive)
        local row = passive.issect and SkillInfo.row(passive.id)
        return row and row.sect == school and row.id or nil
    end)
end

return SkillInfo
