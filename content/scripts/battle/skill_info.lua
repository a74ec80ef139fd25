-- Arts and what strengthens them, as the tables describe them to a player.
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local SkillInfo = {}
local MaxShownLevel = 5  -- dots
local schools = {[2] = "sword", [3] = "thunder", [4] = "ice"}
local colours = {[5] = 2, [6] = 3}  -- of strengthenings: blue and purple

--- Nil where a draw found nothing.
function SkillInfo.row(id) return id > 0 and SkillConfig.GetInstance:GetConfigItem(id) or nil end

function SkillInfo.name(id)
    local row = SkillInfo.row(id)
    return row and Text.byId(row.name) or ""
end
function SkillInfo.icon(id)
    local row = SkillInfo.row(id)
    return row and Items.iconById(row.icon) or "glyph://🗡"
end

--- Whether it strikes by itself and needs a place of its own.
function SkillInfo.isActive(row) return row.skillpool and not row.passive end

--- What the hero holds, in the order of its places: {id, icon, name, level, slot}.
function SkillInfo.equipped()
    local hero = UnitMgr.GetInstance.Major
    return List.map(hero and hero.SkillDataLst, function(slot)
        local id = slot.mCfg.id
        return {id = id, icon = SkillInfo.icon(id), name = SkillInfo.name(id), level = math.min(slot.mLv, MaxShownLevel), slot = slot}
    end)
end

--- The art that an entry strengthens, if it is only one and the hero holds it.
local function upgradedSkill(row)
    local passive = row.passive and PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    local arts = List.map(passive and passive.posiveskills)
    local place = #arts == 1 and List.findIndex(SkillInfo.equipped(), function(art) return art.id == arts[1] end)
    return place and SkillInfo.equipped()[place]
end

--- What stands out: how often an art strikes, or whom the entry strengthens.
local function summary(row)
    local art = SkillInfo.isActive(row) and PositiveSkillConfig.GetInstance:GetConfigItem(row.id)
    return art and Text.get("strikes_every", art.cd) or Text.byId(row.influenceInfo)
end

--- A card for an entry: what it is, what it does, and how far it brings an art.
function SkillInfo.card(row)
    local art = upgradedSkill(row)
    local level = art and math.min(art.level + 1, MaxShownLevel) or SkillInfo.isActive(row) and 1 or 0
    local colour = colours[row.detailCtr]
    return {
        icon = Items.iconById(row.icon), title = Text.byId(row.name), body = Text.byId(row.desc), school = schools[row.sect] or "dragon",
        schoolName = schools[row.sect] and Text.byId(1300 + row.sect) or "",
        isNew = SkillInfo.isActive(row), tag = SkillInfo.isActive(row) and Text.get("new") or colour and Text.byId(1100 + colour) or "",
        level = level, dots = level > 0, result = summary(row),
    }
end

--- What was learnt on the way, each once with its number: {id, icon, quality, count}.
function SkillInfo.learnedUpgrades()
    local boosts, known = {}, {}
    for _, id in ipairs(List.map(GameMgr.GetInstance.mLearnSkills)) do
        local row = SkillInfo.row(id)
        if row and not SkillInfo.isActive(row) then
            if not known[id] then
                known[id] = {id = id, icon = Items.iconById(row.icon), quality = colours[row.detailCtr] or 1, count = 0}
                boosts[#boosts + 1] = known[id]
            end
            known[id].count = known[id].count + 1
        end
    end
    return boosts
end

--- What each art did, the most harmful first: {id, icon, name, part of the first, part of all, damage}.
function SkillInfo.damageShares()
    local game = GameMgr.GetInstance
    local all, most = math.max(1, game:GetTotalDamage()), nil
    return List.map(game:GetSkillBattleDataLst(), function(data)
        most = most or math.max(1, data.mDamage)
        return {id = data.mId, icon = SkillInfo.icon(data.mId), name = SkillInfo.name(data.mId), damage = data.mDamage,
                ofMost = math.min(1, data.mDamage / most), percent = ("%d%%"):format(data.mDamage * 100 // all)}
    end)
end

--- The arts of the hero's school, which no draw offers: only a boss's fall does.
function SkillInfo.schoolUpgrades()
    local school = GameMgr.GetInstance.mMajorSchType
    return List.map(PassiveSkillConfig.GetInstance.mCfgDict, function(passive)
        local row = passive.issect and SkillInfo.row(passive.id)
        return row and row.sect == school and row.id or nil
    end)
end

return SkillInfo
