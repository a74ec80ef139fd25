-- What can be done with a piece of gear, and what it is worth.
local Items = require "lib.items"
local List = require "lib.list"
local Notice = require "lib.notice"
local Price = require "lib.price"
local Text = require "lib.text"

local Gear = {}
local TopQuality, TopStar = 4, 5
local columns = {[0] = "hp", [1] = "atk", [14] = "qi"}  -- of the enhancement table, by attribute

local function enhancement(piece, level)
    return EnhanceConfig.GetInstance:GetConfigItem(piece.mItemCfg.equipSlot * 100 + level)
end

--- Cells for pieces and other things of the bag.
function Gear.cell(good)
    local isGear = good.mItemCfg.equipSlot > 0
    return {
        id = good.mResId, quality = good.mQuality, good = good, key = good.mId,
        count = not isGear and good.mNum or isGear and good.Level > 0 and "+" .. good.Level,
        tag = good:CheckEquiped() and Text.say("worn"),
    }
end

local function values(piece)
    local main = piece.mMainAttr
    if not main then return {} end
    local now, next = enhancement(piece, piece.Level), enhancement(piece, piece.Level + 1)
    local column = columns[main.attr]
    local more = next and next[column] - (now and now[column] or 0) or 0
    return List.join({{Text.of(1200 + main.attr), Text.number(main.value), more > 0 and "+" .. more or nil}},
        List.of(piece.mProperties, function(id)
            local row = AttrColourConfig.GetInstance:GetConfigItem(id)
            return row and row.skillLink > 0 and {Text.of(row.name)} or nil  -- the others do nothing
        end))
end

--- The set that a piece belongs to, with what the hero wears of it.
local function set(piece)
    local row = piece.mEquipAttrCfg
    local set = row and row.setsId > 0 and SetsConfig.GetInstance:GetConfigItem(row.setsId)
    if not set then return end
    local worn = 0
    local pieces = List.of(set.equips, function(id)
        local isWorn = PlayerDataMgr.GetInstance.mCurHero:CheckResIdInEquip(id)
        worn = worn + (isWorn and 1 or 0)
        return {id = id, missing = not isWorn}
    end)
    local effects = List.of(set.attrSets, function(id, place)
        return ("%d: %s"):format(2 * place + 2, Text.effect(id))
    end)
    return {name = ("%s %d/%d"):format(Text.of(set.name), worn, #pieces), text = table.concat(effects, "\n"),
            items = pieces}
end

--- What a weapon does in a battle.
local function skill(piece)
    local id = piece.mEquipAttrCfg and piece.mEquipAttrCfg.skillid or 0
    return id > 0 and "\n" .. Text.of(31000 + id) .. Text.say("colon") .. Text.of(32000 + id) or ""
end

--- What a pill does.
local function effect(good)
    local isPill = DrugConfig.GetInstance:GetConfigItem(good.mResId) ~= nil
    return isPill and "\n" .. Text.of(60000 + good.mResId) or ""
end

--- Copies of the piece and what stands for them, as the ids that a request names.
local function copies(piece)
    return List.of(GoodDataMgr.GetInstance:GetEquipAdvances(piece, piece.Star), function(copy) return copy.mId end)
end

local function wear(piece)
    if piece:CheckEquiped() then return {text = Text.say("take_off"), ask = {"Equip", piece.HeroId, piece.mId}} end
    local row = piece.mEquipAttrCfg
    local hero = PlayerDataMgr.GetInstance.mCurHero
    local owner = HeroConfig.GetInstance:GetConfigItem(row and row.professionClass or 0)
    return {text = Text.say("wear"), ask = {"Equip", hero.mId, piece.mId},
            reason = owner and owner.id ~= hero.mId and Text.say("only_for", Text.of(owner.name))}
end

local function reset(piece)
    return {text = Text.say("reset"), reason = piece.Level == 0 and Text.say("not_enhanced"), act = function()
        Notice.ask{icon = Items.icon(piece.mResId), title = Text.say("reset_question", Items.name(piece.mResId)),
                   text = Text.say("reset_result"), yes = Text.say("reset"),
                   act = function() SceneMgr.GetInstance:SendMsg(ESceneEvent.EquipReset, {piece.mId}) end}
    end}
end

--- What takes copies cannot be taken back.
local function consumes(piece, count)
    return {icon = Items.icon(piece.mResId), title = Text.say("consume_question", count, Items.name(piece.mResId)),
            text = Text.say("consume_result")}
end

function Gear.enhance(piece)
    local next = enhancement(piece, piece.Level + 1)
    return {text = Text.say("enhance"), price = next and Price.ofText(next.meterial),
            reason = not next and Text.say("highest"), ask = {"EquipEnhance", piece.mId, 1}}
end

--- Always the same ones in the same order: none slides under a finger that presses twice.
local function actions(piece)
    local materials = copies(piece)
    local needed = GoodDataMgr.GetInstance.mEquipAdvanceNum
    return {
        Gear.enhance(piece),
        {text = Text.say("upgrade"), detail = Text.say("takes_copies", needed),
         reason = piece.mQuality >= TopQuality and Text.say("highest")
             or #materials < needed and Text.say("copies", needed - #materials),
         question = consumes(piece, needed), ask = {"EquipAdvance", piece.mId, {table.unpack(materials, 1, needed)}}},
        {text = Text.say("star"), detail = Text.say("takes_copies", 1),
         reason = piece.Star >= TopStar and Text.say("highest") or #materials < 1 and Text.say("copies", 1),
         question = consumes(piece, 1), ask = {"EquipStar", piece.mId, materials[1] or 0}},
        wear(piece),
        reset(piece),
    }
end

--- Three pieces of the jade that stands for copies become a better one.
local function fuse(jade)
    local others = copies(jade)
    local missing = 2 - #others
    return {text = Text.say("fuse"), detail = Text.say("takes_copies", 2), ask = {"EquipAdvance", jade.mId, others},
            reason = jade.mQuality >= TopQuality and Text.say("highest") or missing > 0 and Text.say("copies", missing)}
end

--- A piece of the bag that is of a better quality than what the hero wears in its place.
function Gear.better(hero)
    for _, worn in ipairs(List.of(hero:GetEquips())) do
        for _, piece in ipairs(List.of(GoodDataMgr.GetInstance:GetArrayByHeroId(hero.mId, worn.mItemCfg.equipSlot))) do
            if piece.mQuality > worn.mQuality and not piece:CheckEquiped() then return piece end
        end
    end
end

--- Everything about one thing of the bag, for a page's detail.
function Gear.detail(cell)
    local good = cell.good
    local isGear = good.mItemCfg.equipSlot > 0
    return {
        item = cell, name = Items.name(good.mResId), stars = isGear and good.Star or nil,
        kind = Items.kind(good.mResId, good.mQuality),
        text = Text.of(good.mItemCfg.desc) .. (isGear and skill(good) or "") .. effect(good), set = isGear and set(good) or nil,
        values = isGear and values(good) or {},
        actions = isGear and actions(good) or good.mResId == GoodDataMgr.GetInstance.mSpecialId and {fuse(good)} or {},
    }
end

return Gear
