-- What can be done with a piece of gear, and what it is worth.
local Items = require "lib.items"
local List = require "lib.list"
local Notice = require "lib.notice"
local Price = require "lib.price"
local Text = require "lib.text"

local Gear = {}
local WeaponSlot, TopQuality, TopStar = 6, 4, 5
local columns = {[0] = "hp", [1] = "atk", [14] = "qi"}  -- of the enhancement table, by attribute

local function enhancement(piece, level)
    local kind = piece.mItemCfg.equipSlot == WeaponSlot and 2 or 1
    return EnhanceConfig.GetInstance:GetConfigItem(kind * 100 + level)
end

--- Cells for pieces and other things of the bag.
function Gear.cell(good)
    local isGear = good.mItemCfg.equipSlot > 0
    return {
        id = good.mResId, quality = isGear and good.mQuality or nil, good = good,
        count = not isGear and good.mNum or good.Level > 0 and "+" .. good.Level or nil,
        tag = good:CheckEquiped() and Text.say("worn") or nil,
    }
end

local function values(piece)
    local main = piece.mMainAttr
    if not main then return {} end
    local now, next = enhancement(piece, piece.Level), enhancement(piece, piece.Level + 1)
    local column = columns[main.attr]
    local more = next and next[column] - (now and now[column] or 0)
    return List.join({{Text.of(1200 + main.attr), Text.number(main.value), more and more > 0 and "+" .. more}},
        List.of(piece.mProperties, function(id)
            local attribute = AttrColourConfig.GetInstance:GetConfigItem(id)
            return attribute and {Text.of(attribute.name)}
        end))
end

--- Copies of the piece and what stands for them, as the ids that a request names.
local function copies(piece)
    return List.of(GoodDataMgr.GetInstance:GetEquipAdvances(piece, piece.Star), function(copy) return copy.mId end)
end

local function actions(piece)
    local next = enhancement(piece, piece.Level + 1)
    local materials = copies(piece)
    local needed = GoodDataMgr.GetInstance.mEquipAdvanceNum
    local isTop = piece.mQuality >= TopQuality
    return {
        {text = Text.say("enhance"), price = next and Price.ofText(next.meterial), reason = not next and Text.say("highest") or nil,
         ask = {"EquipEnhance", piece.mId, 1}},
        {text = Text.say("upgrade"),
         reason = isTop and Text.say("highest") or #materials < needed and Text.say("copies", needed - #materials) or nil,
         ask = {"EquipAdvance", piece.mId, {table.unpack(materials, 1, needed)}}},
        {text = Text.say("star"),
         reason = piece.Star >= TopStar and Text.say("highest") or #materials < 1 and Text.say("copies", 1) or nil,
         ask = {"EquipStar", piece.mId, materials[1]}},
        {text = Text.say("reset"), reason = piece.Level == 0 and Text.say("not_enhanced") or nil, act = function()
            Notice.ask{icon = Items.icon(piece.mResId), title = Text.say("reset_question", Items.name(piece.mResId)),
                       text = Text.say("reset_result"), yes = Text.say("reset"),
                       act = function() SceneMgr.GetInstance:SendMsg(ESceneEvent.EquipReset, {piece.mId}) end}
        end},
    }
end

--- Everything about one thing of the bag, for a page's detail.
function Gear.detail(cell)
    local good = cell.good
    local isGear = good.mItemCfg.equipSlot > 0
    local quality = cell.quality or good.mItemCfg.quality
    return {
        item = cell, name = Items.name(good.mResId), stars = good.Star,
        kind = Text.of(1100 + quality) .. " · " .. Text.of(good.mItemCfg.typeName),
        text = Text.of(good.mItemCfg.desc),
        values = isGear and values(good) or {}, actions = isGear and actions(good) or {},
    }
end

return Gear
