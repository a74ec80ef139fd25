-- The selected hero: level-ups, attributes, equipment, acupoints and pills. The last tab shows all heroes.
local Gear = require "lib.gear"
local HeroProgression = require "lib.hero_progression"
local Items = require "lib.items"
local List = require "lib.list"
local Navigation = require "lib.navigation"
local Page = require "lib.page"
local Pills = require "lib.pills"
local Price = require "lib.price"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Widgets = require "lib.widgets"

local Heroes = Page:new{title = "heroes", stage = "hero", refreshesEverySecond = true,
                        events = {"UpdateActor", "UpdateEquip", "UpdateHoleUpdate"}}
local AttributeTab = 2
Heroes.GearTab, Heroes.AcupointTab, Heroes.PillTab, Heroes.AllHeroesTab = 3, 4, 5, 6
local Health, Attack = 0, 1  -- attributes
local Slots = 6
local Invitations = {{id = Items.Invitation, count = 1}, {id = Items.Stones, count = 500}}  -- alternative prices of a new hero
local EmptySlot = {icon = "glyph://➕"}

function Heroes:hero() return PlayerDataMgr.GetInstance.mCurHero end

function Heroes:tabs()
    local names = {"growth", "attributes", "gear", "acupoints", "pills", "companions"}
    local tabs = List.map(names, function(name) return {label = Text.get(name)} end)
    for _, tab in ipairs{self.AcupointTab, self.PillTab, self.AllHeroesTab} do tabs[tab].dot = self:hasPendingAction(tab) end
    return tabs
end

--- Returns whether the player has an invitation, and heroes are left to invite.
local function canInvite()
    return not Price.shortageText({Invitations[1]}) and #List.map(HeroConfig.GetInstance.mCfgDict, function(row)
        return not PlayerDataMgr.GetInstance:GetHero(row.id) or nil
    end) > 0
end

--- Returns whether the player can do something in a tab.
function Heroes:hasPendingAction(tab)
    local hero = self:hero()
    if not hero then return false end
    if tab == self.PillTab then return Pills.hasUsable(hero) end
    if tab == self.AllHeroesTab then return canInvite() end
    return List.findIndex(self.acupointRows(hero), function(point) return Widgets.isEnabled(point.action) end) ~= nil
end

function Heroes:rows(tab)
    local rows = {HeroProgression.rows, nil, self.gearRows, self.acupointRows, Pills.rows, self.companionRows}
    return rows[tab](self:hero())
end

function Heroes:values(tab)
    return tab == AttributeTab and self.attributeValues(self:hero()) or nil
end

--- Returns an attribute as text: "Attack 22". It is 0 for a moment after the hero was unlocked, until the server sends
--- the values.
local function attribute(hero, kind)
    local known = hero.mAttrDict[kind]
    return Text.byId(1200 + kind) .. " " .. Text.number(known and known.AttrValue or 0)
end

function Heroes:card()
    local hero, tier = self:hero(), HeroProgression.tier(self:hero())
    Stage.showHero("hero", hero.mCfg)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    return {
        item = {icon = Items.heroPortrait(hero.mCfg), quality = tier + 2}, name = Text.byId(hero.mCfg.name),
        value = Text.get("level", hero.mLv), text = Text.byId(38101 + tier),
        progress = level and math.min(1, hero.mExp / level.exp) or 1,
        left = attribute(hero, Attack), right = attribute(hero, Health),
    }
end

-- ---------------------------------------------------------------- attributes

-- Attributes (`eAttr` of the protocol) that are not whole numbers: tenths of a percent, or units for one point.
local isPercent, unitsPerPoint = {}, {[2] = 1000, [9] = 100}
for _, kind in ipairs{3, 4, 5, 6, 8, 10, 15, 22, 23} do isPercent[kind] = true end

local function amount(kind, value)
    if isPercent[kind] then return ("%g%%"):format(value / 10) end
    return unitsPerPoint[kind] and ("%g"):format(value / unitsPerPoint[kind]) or Text.number(value)
end

--- Returns the effects of equipment, relics and acupoints, each with its count.
local function effects(hero)
    local times = {}
    for _, id in pairs(hero:GetPropertys()) do times[id] = (times[id] or 0) + 1 end
    return List.map(AttrColourConfig.GetInstance.mCfgDict, function(row)
        return times[row.id] and {Text.byId(row.name), times[row.id] > 1 and "×" .. times[row.id]}
    end)
end

function Heroes.attributeValues(hero)
    local values = List.map(hero.mAttrDict, function(attribute, kind)
        return attribute.AttrValue ~= 0 and {Text.byId(1200 + kind), amount(kind, attribute.AttrValue)} or nil
    end)
    return List.concat(values, effects(hero))
end

-- ---------------------------------------------------------------- gear

local function equippedRow(hero, piece)
    return {item = Gear.itemCell(piece), name = Items.name(piece.mResId),
            text = Text.byId(1200 + piece.mMainAttr.attr) .. " " .. Text.number(piece.mMainAttr.value),
            action = {text = Text.get("take_off"), request = {"Equip", hero.mId, piece.mId}}}
end

--- Returns the row of an empty slot. Its action equips the best unused item.
local function emptyRow(hero, slot)
    local best = List.map(GoodDataMgr.GetInstance:GetArrayByHeroId(hero.mId, slot), function(piece)
        return not piece:CheckEquiped() and piece or nil
    end)[1]
    return {item = EmptySlot, name = Text.byId(1000 + slot), text = Text.get("empty_slot"),
            action = {text = Text.get("wear"), request = {"Equip", hero.mId, best and best.mId or 0},
                      reason = not best and Text.get("nothing_fits")}}
end

--- Returns a row for each slot. Empty slots for which an item is available come first, because the list is longer than
--- the screen.
function Heroes.gearRows(hero)
    local waiting, others = {}, {}
    for slot = 1, Slots do
        local worn = hero:GetEquipDataBySlot(slot)
        local row = worn and equippedRow(hero, worn) or emptyRow(hero, slot)
        row.key = slot
        row.click = function() Navigation.open("gear", slot) end
        table.insert(not worn and Widgets.isEnabled(row.action) and waiting or others, row)
    end
    return List.concat(waiting, others)
end

-- ---------------------------------------------------------------- acupoints

function Heroes.acupointRows(hero)
    local open, free = {}, hero.mAcupoints.Count
    for place, point in pairs(hero.mAcupoints) do
        if point == 0 then free = math.min(free, place) end
        open[point] = true
    end
    local row = HeroAcupointConfig.GetInstance:GetConfigItem(hero.mId)
    return List.map(row.acupointList, function(id, place)
        local point = AcupointConfig.GetInstance:GetConfigItem(id)
        return {
            item = {icon = Items.iconById(point.acupointIcon), quality = open[id] and 3 or 0, tag = open[id] and "✓"},
            name = Text.byId(point.name), text = Text.attribute(point.attrId),
            action = {text = Text.get("open"), price = {{id = Items.Needle, count = row.cost[place]}},
                      request = {"RoleChangeAcupoint", hero.mId, id, free}, finishedText = open[id] and Text.get("is_open"),
                      reason = hero.mLv < point.unlockLevel and Text.get("from_level", point.unlockLevel)},
        }
    end)
end

-- ---------------------------------------------------------------- all heroes

function Heroes.companionRows(chosen)
    local price = Price.shortageText({Invitations[1]}) and 2 or 1
    return List.map(HeroConfig.GetInstance.mCfgDict, function(row)
        local isHeld, isChosen = PlayerDataMgr.GetInstance:GetHero(row.id) ~= nil, row.id == chosen.mId
        return {
            item = {icon = Items.heroPortrait(row), quality = isHeld and 3 or 0, tag = isChosen and "✓"},
            name = Text.byId(row.name), text = Text.byId(30100 + row.id),
            action = isHeld and {text = Text.get("choose"), request = {"RoleSelect", row.id},
                                 finishedText = isChosen and Text.get("chosen_one")}
                or {text = Text.get("invite"), price = {Invitations[price]}, request = {"RoleUnlock", row.id, price}},
        }
    end)
end

return Heroes
