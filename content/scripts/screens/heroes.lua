-- One hero at a time: how he grows, what he can do, what he wears, his acupoints and his pills; and who else would come.
local Gear = require "lib.gear"
local Growth = require "lib.growth"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Pills = require "lib.pills"
local Places = require "lib.places"
local Price = require "lib.price"
local Stage = require "lib.stage"
local Text = require "lib.text"

local Heroes = Page:new{title = "heroes", stage = "hero", everySecond = true,
                        events = {"UpdateActor", "UpdateEquip", "UpdateHoleUpdate"}}
Heroes.Worn, Heroes.Meridians, Heroes.Pills, Heroes.All = 3, 4, 5, 6  -- tabs
local Health, Attack = 0, 1  -- attributes
local Slots = 6
local Needle = 5112
local Invitations = {{id = 5111, count = 1}, {id = 1, count = 500}}  -- either brings a new hero
local StandIn = {icon = "glyph://➕"}

function Heroes:hero() return PlayerDataMgr.GetInstance.mCurHero end

function Heroes:tabs()
    local names = {"growth", "attributes", "gear", "meridians", "pills", "companions"}
    local tabs = List.of(names, function(name) return {label = Text.say(name)} end)
    for _, tab in ipairs{self.Meridians, self.Pills, self.All} do tabs[tab].dot = self:waits(tab) end
    return tabs
end

--- Whether an invitation lies in the bag, and somebody is left who would come.
local function canInvite()
    return not Price.missing({Invitations[1]}) and #List.of(HeroConfig.GetInstance.mCfgDict, function(row)
        return not PlayerDataMgr.GetInstance:GetHero(row.id) or nil
    end) > 0
end

--- Whether something can be done for the hero in a tab.
function Heroes:waits(tab)
    local hero = self:hero()
    if not hero then return false end
    if tab == self.Pills then return Pills.wait(hero) end
    if tab == self.All then return canInvite() end
    return List.find(self.acupoints(hero), function(point) return Kit.isOpen(point.action) end) ~= nil
end

function Heroes:rows(tab)
    local rows = {Growth.rows, nil, self.gear, self.acupoints, Pills.rows, self.companions}
    return rows[tab](self:hero())
end

function Heroes:values(tab)
    return tab == 2 and self.attributes(self:hero()) or nil
end

--- "Attack 22". What a new hero can do is told a moment after he came.
local function attribute(hero, kind)
    local known = hero.mAttrDict[kind]
    return Text.of(1200 + kind) .. " " .. Text.number(known and known.AttrValue or 0)
end

function Heroes:card()
    local hero, realm = self:hero(), Growth.realm(self:hero())
    Stage.stand("hero", hero.mCfg)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    return {
        item = {icon = Items.face(hero.mCfg), quality = realm + 2}, name = Text.of(hero.mCfg.name),
        value = Text.say("level", hero.mLv), text = Text.of(38101 + realm),
        progress = level and math.min(1, hero.mExp / level.exp) or 1,
        left = attribute(hero, Attack), right = attribute(hero, Health),
    }
end

-- ---------------------------------------------------------------- attributes

-- What is no whole number comes in tenths of a percent, or in parts of one.
local isPercent, parts = {}, {[2] = 1000, [9] = 100}
for _, kind in ipairs{3, 4, 5, 6, 8, 10, 15, 22, 23} do isPercent[kind] = true end

local function amount(kind, value)
    if isPercent[kind] then return ("%g%%"):format(value / 10) end
    return parts[kind] and ("%g"):format(value / parts[kind]) or Text.number(value)
end

--- What gear, relics and acupoints add, each once with how often it counts.
local function effects(hero)
    local times = {}
    for _, id in pairs(hero:GetPropertys()) do times[id] = (times[id] or 0) + 1 end
    return List.of(AttrColourConfig.GetInstance.mCfgDict, function(row)
        return times[row.id] and {Text.of(row.name), times[row.id] > 1 and "×" .. times[row.id]}
    end)
end

function Heroes.attributes(hero)
    local values = List.of(hero.mAttrDict, function(attribute, kind)
        return attribute.AttrValue ~= 0 and {Text.of(1200 + kind), amount(kind, attribute.AttrValue)} or nil
    end)
    return List.join(values, effects(hero))
end

-- ---------------------------------------------------------------- gear

local function wornRow(hero, piece)
    return {item = Gear.cell(piece), name = Items.name(piece.mResId),
            text = Text.of(1200 + piece.mMainAttr.attr) .. " " .. Text.number(piece.mMainAttr.value),
            action = {text = Text.say("take_off"), ask = {"Equip", hero.mId, piece.mId}}}
end

--- Offers the best piece that nobody wears.
local function emptyRow(hero, slot)
    local best = List.of(GoodDataMgr.GetInstance:GetArrayByHeroId(hero.mId, slot), function(piece)
        return not piece:CheckEquiped() and piece or nil
    end)[1]
    return {item = StandIn, name = Text.of(1000 + slot), text = Text.say("empty_slot"),
            action = {text = Text.say("wear"), ask = {"Equip", hero.mId, best and best.mId or 0},
                      reason = not best and Text.say("nothing_fits")}}
end

--- What he could put on stands above the rest: the list is longer than the screen.
function Heroes.gear(hero)
    local waiting, others = {}, {}
    for slot = 1, Slots do
        local worn = hero:GetEquipDataBySlot(slot)
        local row = worn and wornRow(hero, worn) or emptyRow(hero, slot)
        row.key = slot
        row.click = function() Places.go("gear", slot) end
        table.insert(not worn and Kit.isOpen(row.action) and waiting or others, row)
    end
    return List.join(waiting, others)
end

-- ---------------------------------------------------------------- acupoints

function Heroes.acupoints(hero)
    local open, free = {}, hero.mAcupoints.Count
    for place, point in pairs(hero.mAcupoints) do
        if point == 0 then free = math.min(free, place) end
        open[point] = true
    end
    local row = HeroAcupointConfig.GetInstance:GetConfigItem(hero.mId)
    return List.of(row.acupointList, function(id, place)
        local point = AcupointConfig.GetInstance:GetConfigItem(id)
        return {
            item = {icon = Items.picture(point.acupointIcon), quality = open[id] and 3 or 0, tag = open[id] and "✓"},
            name = Text.of(point.name), text = Text.effect(point.attrId),
            action = {text = Text.say("open"), price = {{id = Needle, count = row.cost[place]}},
                      ask = {"RoleChangeAcupoint", hero.mId, id, free}, over = open[id] and Text.say("is_open"),
                      reason = hero.mLv < point.unlockLevel and Text.say("from_level", point.unlockLevel)},
        }
    end)
end

-- ---------------------------------------------------------------- companions

function Heroes.companions(chosen)
    local price = Price.missing({Invitations[1]}) and 2 or 1
    return List.of(HeroConfig.GetInstance.mCfgDict, function(row)
        local isHeld, isChosen = PlayerDataMgr.GetInstance:GetHero(row.id) ~= nil, row.id == chosen.mId
        return {
            item = {icon = Items.face(row), quality = isHeld and 3 or 0, tag = isChosen and "✓"},
            name = Text.of(row.name), text = Text.of(30100 + row.id),
            action = isHeld and {text = Text.say("choose"), ask = {"RoleSelect", row.id},
                                 over = isChosen and Text.say("chosen_one")}
                or {text = Text.say("invite"), price = {Invitations[price]}, ask = {"RoleUnlock", row.id, price}},
        }
    end)
end

return Heroes
