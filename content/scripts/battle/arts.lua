-- Arts and what strengthens them, as the tables describe them to a player.
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Arts = {}
local Most = 5  -- dots
local schools = {[2] = "sword", [3] = "thunder", [4] = "ice"}
local colours = {[5] = 2, [6] = 3}  -- of strengthenings: blue and purple

--- Nil where a draw found nothing.
function Arts.row(id) return id > 0 and SkillConfig.GetInstance:GetConfigItem(id) or nil end

function Arts.name(id)
    local row = Arts.row(id)
    return row and Text.of(row.name) or ""
end
function Arts.icon(id)
    local row = Arts.row(id)
    return row and Items.picture(row.icon) or "glyph://🗡"
end

--- Whether it strikes by itself and needs a place of its own.
function Arts.isArt(row) return row.skillpool and not row.passive end

--- What the hero holds, in the order of its places: {id, icon, name, level, slot}.
function Arts.held()
    local hero = UnitMgr.GetInstance.Major
    return List.of(hero and hero.SkillDataLst, function(slot)
        local id = slot.mCfg.id
        return {id = id, icon = Arts.icon(id), name = Arts.name(id), level = math.min(slot.mLv, Most), slot = slot}
    end)
end

--- The art that an entry strengthens, if it is only one and the hero holds it.
local function strengthened(row)
    local passive = row.passive and PassiveSkillConfig.GetInstance:GetConfigItem(row.id)
    local arts = List.of(passive and passive.posiveskills)
    local place = #arts == 1 and List.find(Arts.held(), function(art) return art.id == arts[1] end)
    return place and Arts.held()[place]
end

--- What stands out: how often an art strikes, or whom the entry strengthens.
local function fact(row)
    local art = Arts.isArt(row) and PositiveSkillConfig.GetInstance:GetConfigItem(row.id)
    return art and Text.say("strikes_every", art.cd) or Text.of(row.influenceInfo)
end

--- A card for an entry: what it is, what it does, and how far it brings an art.
function Arts.card(row)
    local art = strengthened(row)
    local level = art and math.min(art.level + 1, Most) or Arts.isArt(row) and 1 or 0
    local colour = colours[row.detailCtr]
    return {
        icon = Items.picture(row.icon), title = Text.of(row.name), body = Text.of(row.desc), school = schools[row.sect] or "dragon",
        schoolName = schools[row.sect] and Text.of(1300 + row.sect) or "",
        isNew = Arts.isArt(row), tag = Arts.isArt(row) and Text.say("new") or colour and Text.of(1100 + colour) or "",
        level = level, dots = level > 0, result = fact(row),
    }
end

--- What was learnt on the way, each once with its number: {id, icon, quality, count}.
function Arts.boosts()
    local boosts, known = {}, {}
    for _, id in ipairs(List.of(GameMgr.GetInstance.mLearnSkills)) do
        local row = Arts.row(id)
        if row and not Arts.isArt(row) then
            if not known[id] then
                known[id] = {id = id, icon = Items.picture(row.icon), quality = colours[row.detailCtr] or 1, count = 0}
                boosts[#boosts + 1] = known[id]
            end
            known[id].count = known[id].count + 1
        end
    end
    return boosts
end

--- What each art did, the most harmful first: {id, icon, name, part of the first, part of all, damage}.
function Arts.shares()
    local game = GameMgr.GetInstance
    local all, most = math.max(1, game:GetTotalDamage()), nil
    return List.of(game:GetSkillBattleDataLst(), function(data)
        most = most or math.max(1, data.mDamage)
        return {id = data.mId, icon = Arts.icon(data.mId), name = Arts.name(data.mId), damage = data.mDamage,
                ofMost = math.min(1, data.mDamage / most), percent = ("%d%%"):format(data.mDamage * 100 // all)}
    end)
end

--- The arts of the hero's school, which no draw offers: only a boss's fall does.
function Arts.ofSchool()
    local school = GameMgr.GetInstance.mMajorSchType
    return List.of(PassiveSkillConfig.GetInstance.mCfgDict, function(passive)
        local row = passive.issect and Arts.row(passive.id)
        return row and row.sect == school and row.id or nil
    end)
end

return Arts
