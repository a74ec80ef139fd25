-- Descriptions and actions of equipment.
local Items = require "lib.items"
local List = require "lib.list"
local Price = require "lib.price"
local Text = require "lib.text"

local Gear = {}
local TopQuality, TopStar = 4, 5
local columns = {[0] = "hp", [1] = "atk", [14] = "qi"}  -- attribute to column of EnhanceConfig

local function enhancementRow(piece, level)
    return EnhanceConfig.GetInstance:GetConfigItem(piece.mItemCfg.equipSlot * 100 + level)
end

--- Returns the quality of an item. A server can leave it to the item's row.
local function qualityOf(good) return good.mQuality > 0 and good.mQuality or good.mItemCfg.quality end

--- Returns the fields of a cell for an item of the bag.
function Gear.itemCell(good)
    local isGear = good.mItemCfg.equipSlot > 0
    return {
        id = good.mResId, quality = qualityOf(good), good = good, key = good.mId,
        count = not isGear and good.mNum or isGear and good.Level > 0 and "+" .. good.Level,
        tag = good:CheckEquiped() and Text.get("worn"),
    }
end

local function statRows(piece)
    local main = piece.mMainAttr
    if not main then return {} end
    local now, next = enhancementRow(piece, piece.Level), enhancementRow(piece, piece.Level + 1)
    local column = columns[main.attr]
    local more = next and next[column] - (now and now[column] or 0) or 0
    return List.concat({{Text.byId(1200 + main.attr), Text.number(main.value), more > 0 and "+" .. more or nil}},
        List.map(piece.mProperties, function(id)
            local row = AttrColourConfig.GetInstance:GetConfigItem(id)
            -- The other properties have no effect yet.
            return row and row.skillLink > 0 and {Text.byId(row.name)} or nil
        end))
end

--- Returns the set that an item belongs to and which of its items the hero has equipped, or nil.
local function setDetail(piece)
    local row = piece.mEquipAttrCfg
    local set = row and row.setsId > 0 and SetsConfig.GetInstance:GetConfigItem(row.setsId)
    if not set then return end
    local worn = 0
    local pieces = List.map(set.equips, function(id)
        local isWorn = PlayerDataMgr.GetInstance.mCurHero:CheckResIdInEquip(id)
        worn = worn + (isWorn and 1 or 0)
        return {id = id, missing = not isWorn}
    end)
    local effects = List.map(set.attrSets, function(id, place)  -- every two items activate one
        return ("%d: %s"):format(2 * place + 2, Text.attribute(id))
    end)
    return {name = ("%s %d/%d"):format(Text.byId(set.name), worn, #pieces), text = table.concat(effects, "\n"),
            items = pieces}
end

--- Returns the description of a weapon's skill, or an empty text.
local function weaponSkillText(piece)
    local id = piece.mEquipAttrCfg and piece.mEquipAttrCfg.skillid or 0
    return id > 0 and "\n" .. Text.byId(31000 + id) .. Text.get("colon") .. Text.byId(32000 + id) or ""
end

--- Returns the description of a pill, or an empty text.
local function pillEffectText(good)
    local isPill = DrugConfig.GetInstance:GetConfigItem(good.mResId) ~= nil
    return isPill and "\n" .. Text.byId(60000 + good.mResId) or ""
end

--- Returns the items that can be consumed to upgrade this item: copies of it, then units of the material that replaces
--- copies.
local function upgradeMaterials(piece)
    return List.map(GoodDataMgr.GetInstance:GetEquipAdvances(piece, piece.Star))
end

local function equipAction(piece)
    if piece:CheckEquiped() then return {text = Text.get("take_off"), request = {"Equip", piece.HeroId, piece.mId}} end
    local row = piece.mEquipAttrCfg
    local hero = PlayerDataMgr.GetInstance.mCurHero
    local owner = HeroConfig.GetInstance:GetConfigItem(row and row.professionClass or 0)
    return {text = Text.get("wear"), request = {"Equip", hero.mId, piece.mId},
            reason = owner and owner.id ~= hero.mId and Text.get("only_for", Text.byId(owner.name))}
end

local function resetAction(piece)
    return {text = Text.get("reset"), reason = piece.Level == 0 and Text.get("not_enhanced"), request = {"EquipReset", piece.mId},
            confirmation = {icon = Items.icon(piece.mResId), title = Text.get("reset_question", Items.name(piece.mResId)),
                            text = Text.get("reset_result")}}
end

--- Returns an action that consumes the first `count` materials. Its button and its confirmation name them. `toRequest`
--- converts their uids to the request.
local function consumingAction(key, isHighest, materials, count, toRequest)
    local consumed = {table.unpack(materials, 1, count)}
    local price = Price.merge(List.map(consumed, function(material) return {id = material.mResId, count = 1} end))
    local missing = count - #consumed
    return {
        text = Text.get(key), detail = Price.toShortNames(price),
        request = toRequest(List.map(consumed, function(material) return material.mId end)),
        reason = isHighest and Text.get("highest") or missing > 0 and Text.get("missing_copies", missing),
        confirmation = #price > 0 and {icon = Items.icon(price[1].id), title = Text.get("consume_question", Price.toNames(price)),
                                       text = Text.get("consume_result")},
    }
end

function Gear.enhanceAction(piece)
    local next = enhancementRow(piece, piece.Level + 1)
    return {text = Text.get("enhance"), price = next and Price.fromText(next.meterial),
            reason = not next and Text.get("highest"), request = {"EquipEnhance", piece.mId, 1}}
end

--- Returns all actions in a fixed order, so that a double tap cannot hit another button.
local function gearActions(piece)
    local materials = upgradeMaterials(piece)
    return {
        Gear.enhanceAction(piece),
        consumingAction("upgrade", qualityOf(piece) >= TopQuality, materials, GoodDataMgr.GetInstance.mEquipAdvanceNum,
                        function(uids) return {"EquipAdvance", piece.mId, uids} end),
        consumingAction("star", piece.Star >= TopStar, materials, 1,
                        function(uids) return {"EquipStar", piece.mId, uids[1] or 0} end),
        equipAction(piece),
        resetAction(piece),
    }
end

--- Returns the action for the material that replaces copies of equipment: three units become one of the next quality.
local function fuseAction(material)
    local others = List.map(upgradeMaterials(material), function(unit) return unit.mId end)
    local missing = 2 - #others
    return {text = Text.get("fuse"), detail = Text.get("takes_copies", 2), request = {"EquipAdvance", material.mId, others},
            reason = qualityOf(material) >= TopQuality and Text.get("highest")
                or missing > 0 and Text.get("missing_copies", missing)}
end

--- Returns an unused item that has a better quality than the one in its slot, or nil.
function Gear.findUpgrade(hero)
    for _, worn in ipairs(List.map(hero:GetEquips())) do
        for _, piece in ipairs(List.map(GoodDataMgr.GetInstance:GetArrayByHeroId(hero.mId, worn.mItemCfg.equipSlot))) do
            if qualityOf(piece) > qualityOf(worn) and not piece:CheckEquiped() then return piece end
        end
    end
end

--- Returns the detail of a cell for Page:showDetail.
function Gear.detail(cell)
    local good = cell.good
    local isGear = good.mItemCfg.equipSlot > 0
    return {
        item = cell, name = Items.name(good.mResId), stars = isGear and good.Star or nil,
        kind = Items.kindText(good.mResId, qualityOf(good)),
        text = Text.byId(good.mItemCfg.desc) .. (isGear and weaponSkillText(good) or "") .. pillEffectText(good),
        set = isGear and setDetail(good) or nil, values = isGear and statRows(good) or {},
        actions = isGear and gearActions(good) or good.mResId == GoodDataMgr.GetInstance.mSpecialId and {fuseAction(good)} or {},
    }
end

return Gear
