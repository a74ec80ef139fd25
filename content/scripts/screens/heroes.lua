-- One hero at a time: how he grows, what he can do, what he wears, his acupoints and his pills.
local Clock = require "lib.clock"
local Gear = require "lib.gear"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Trials = require "screens.trials"

local Heroes = Page:new{title = "heroes", stage = "hero", everySecond = true, events = {
    "UpdateActor", "UpdateEquip", "UpdateHoleUpdate",
}}
Heroes.Meridians, Heroes.Pills = 4, 5  -- tabs
local Health, Attack = 0, 1  -- attributes
local RealmLevels, Slots = 36, 6
local RealmPill, WonderPill = 56, 52  -- kinds of items
local Needle, Dew = 5112, 3
local SecondsForDew = 300
local Invitations = {{id = 5111, count = 1}, {id = 1, count = 500}}  -- either brings a new hero
local StandIn = {icon = "glyph://➕"}

function Heroes:hero() return PlayerDataMgr.GetInstance.mCurHero end

function Heroes:tabs()
    local tabs = List.of({"growth", "attributes", "gear", "meridians", "pills", "companions"}, function(name) return {label = Text.say(name)} end)
    for _, tab in ipairs{self.Meridians, self.Pills} do tabs[tab].dot = self:waits(tab) end
    return tabs
end

function Heroes:rows(tab)
    return ({[1] = self.growth, [3] = self.gear, [self.Meridians] = self.acupoints, [self.Pills] = self.pills, [6] = self.companions})[tab](self, self:hero())
end

--- Whether something can be done for the hero in a tab.
function Heroes:waits(tab)
    local hero = self:hero()
    if tab == self.Meridians then
        return List.find(self:acupoints(hero), function(point) return Kit.isOpen(point.action) end) ~= nil
    end
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return pills ~= nil and pills:CheckPropertyDrugs()
end

function Heroes:values(tab)
    return tab == 2 and self:attributes(self:hero()) or nil
end

--- "Attack 22". What a new hero can do is told a moment after he came.
local function attribute(hero, kind)
    local known = hero.mAttrDict[kind]
    return Text.of(1200 + kind) .. " " .. Text.number(known and known.AttrValue or 0)
end

local function realmOf(hero) return (hero.mLv - 1) // RealmLevels end

function Heroes:card()
    local hero = self:hero()
    Stage.stand("hero", hero.mCfg)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    return {
        item = {icon = Items.face(hero.mCfg), quality = realmOf(hero) + 2},
        name = Text.of(hero.mCfg.name), value = Text.say("level", hero.mLv), text = Text.of(38101 + realmOf(hero)),
        progress = level and math.min(1, hero.mExp / level.exp) or 1,
        left = attribute(hero, Attack), right = attribute(hero, Health),
    }
end

-- ---------------------------------------------------------------- growth

--- The pill that opens the next realm.
local function realmPill(realm)
    return List.of(DrugConfig.GetInstance.mCfgDict, function(pill)
        return pill.costState == realm and ItemConfig.GetInstance:GetConfigItem(pill.id).type == RealmPill and {id = pill.id, count = 1} or nil
    end)
end

--- The step to the next level. Some are trials: they succeed when the player does.
local function levelUp(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local next = levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    local short = level.exp - hero.mExp
    local action = {text = Text.say("level_up"), ask = {"RoleLvUp", hero.mId}, reason = not next and Text.say("highest")
        or short > 0 and Text.say("short", Text.number(short), Text.say("cultivation")) or nil}
    local function take(step) Server.ask(step, {hero.mId, 1}, function() end) end
    if hero.mLv % RealmLevels == 0 then
        action.price = realmPill(realmOf(hero))
        action.act = function() Trials.storm(realmOf(hero) + 1, function() take("RoleHugeLvUp") end) end
    elseif level.lvupBigID > 0 then
        action.act = function() Trials.lights(level.lvupBigID, function() take("RoleBigLvUp") end) end
    end
    return action
end

function Heroes:growth(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    local gathered = pills and pills.BasePool + pills.ExpPool or 0
    local rows = {
        {item = {icon = "glyph://🌅", quality = 4}, name = Text.say("next_level", hero.mLv + 1),
         text = Text.say("cultivation") .. " " .. Text.number(hero.mExp) .. " / " .. Text.number(level.exp), action = levelUp(hero)},
        {item = {icon = "glyph://🧘", quality = 2}, name = Text.say("gathered"), text = Text.say("gathered_text", Text.number(gathered)),
         action = {text = Text.say("claim"), reason = gathered == 0 and Text.say("nothing_gathered") or nil, ask = {"ExpFromExpPool", hero.mId}}},
    }
    return List.join(rows, List.of(LevelNameConfig.GetInstance.mCfgDict, function(realm)
        local gifts = List.of(realm.effect, function(id) return Text.of(AttrColourConfig.GetInstance:GetConfigItem(id).name) end)
        local isReached = hero.mLv >= realm.minLevel
        return {item = {icon = Items.picture(realm.maxLevelIcon), quality = isReached and realm.id + 1 or 0, tag = isReached and "✓" or nil},
                name = Text.of(38100 + realm.id) .. " · " .. Text.say("levels", realm.minLevel, realm.maxLevel), text = table.concat(gifts, " · ")}
    end))
end

-- ---------------------------------------------------------------- attributes

-- How the server counts what is no whole number: tenths of a percent, or parts of a unit.
local percents = {[3] = true, [4] = true, [5] = true, [6] = true, [8] = true, [10] = true, [15] = true, [22] = true, [23] = true}
local parts = {[2] = 1000, [9] = 100}

local function amount(kind, value)
    if percents[kind] then return ("%g%%"):format(value / 10) end
    return parts[kind] and ("%g"):format(value / parts[kind]) or Text.number(value)
end

--- What gear, relics and acupoints add, each once with how often it counts.
local function properties(hero)
    local times = {}
    for _, id in pairs(hero:GetPropertys()) do times[id] = (times[id] or 0) + 1 end
    return List.of(AttrColourConfig.GetInstance.mCfgDict, function(row)
        return times[row.id] and {Text.of(row.name), times[row.id] > 1 and "×" .. times[row.id] or nil}
    end)
end

function Heroes:attributes(hero)
    local values = List.of(hero.mAttrDict, function(attribute, kind)
        return attribute.AttrValue ~= 0 and {Text.of(1200 + kind), amount(kind, attribute.AttrValue)} or nil
    end)
    return List.join(values, properties(hero))
end

-- ---------------------------------------------------------------- gear

function Heroes:gear(hero)
    local rows = {}
    for slot = 1, Slots do
        local worn = hero:GetEquipDataBySlot(slot)
        local others = List.of(GoodDataMgr.GetInstance:GetArrayByHeroId(hero.mId, slot), function(piece)
            return not piece:CheckEquiped() and piece or nil
        end)
        local best = others[1]
        rows[slot] = {
            item = worn and Gear.cell(worn) or StandIn, name = worn and Items.name(worn.mResId) or Text.of(1000 + slot),
            click = function() require("screens.gear"):show(slot) end,
            text = worn and Text.of(1200 + worn.mMainAttr.attr) .. " " .. Text.number(worn.mMainAttr.value) or Text.say("empty_slot"),
            action = worn and {text = Text.say("take_off"), ask = {"Equip", hero.mId, worn.mId}}
                or {text = Text.say("wear"), ask = {"Equip", hero.mId, best and best.mId or 0}, reason = not best and Text.say("nothing_fits") or nil},
        }
    end
    return rows
end

-- ---------------------------------------------------------------- acupoints

function Heroes:acupoints(hero)
    local open, free = {}, hero.mAcupoints.Count
    for place, point in pairs(hero.mAcupoints) do
        if point == 0 then free = math.min(free, place) end
        open[point] = true
    end
    local row = HeroAcupointConfig.GetInstance:GetConfigItem(hero.mId)
    return List.of(row.acupointList, function(id, place)
        local point = AcupointConfig.GetInstance:GetConfigItem(id)
        return {
            item = {icon = Items.picture(point.acupointIcon), quality = open[id] and 3 or 0, tag = open[id] and "✓" or nil},
            name = Text.of(point.name), text = Text.of(AttrColourConfig.GetInstance:GetConfigItem(point.attrId).name),
            action = {text = Text.say("open"), price = {{id = Needle, count = row.cost[place]}}, ask = {"RoleChangeAcupoint", hero.mId, id, free},
                      over = open[id] and Text.say("is_open") or nil,
                      reason = hero.mLv < point.unlockLevel and Text.say("from_level", point.unlockLevel) or nil},
        }
    end)
end

-- ---------------------------------------------------------------- pills

local function raise(name, icon, level, next, event, hero)
    return {item = {icon = icon, quality = 3, count = "+" .. level}, name = Text.say(name), text = Text.say(name .. "_text"),
            action = {text = Text.say("raise"), price = next and Price.ofTable(next.cost), reason = not next and Text.say("highest") or nil,
                      ask = {event, hero.mId}}}
end

--- What works at the moment, and how it could be done sooner.
local function atWork(hero, state)
    local left = Clock.left(state.DrugTime + LobbyMessageMgr.GetInstance.mTime)  -- reckoned from the server's last word
    local rows = List.of(state.DrugHoles, function(pill, place)
        return {item = {id = pill}, name = Items.name(pill), text = place == 0 and Text.say("works", Text.time(left)) or Text.say("waits"),
                action = {text = Text.say("take_out"), ask = {"DrugGetOut", hero.mId, place}}}
    end)
    if #rows > 0 then
        local drops = math.max(1, (left + SecondsForDew - 1) // SecondsForDew)
        rows[#rows + 1] = {item = {id = Dew}, name = Items.name(Dew), text = Text.say("hurry_text"),
                           action = {text = Text.say("hurry"), price = {{id = Dew, count = drops}}, ask = {"DrugSpeedUp", hero.mId, drops, 0}}}
    end
    return rows
end

local function pillRow(pill, text, action)
    return {item = {id = pill.mResId, count = pill.mNum}, name = Items.name(pill.mResId), text = text, action = action}
end

function Heroes:pills(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    if not state then return {} end
    local bag, realm = GoodDataMgr.GetInstance, realmOf(hero)
    local noHole = not state:CheckAutoPutDrug() and Text.say("no_hole") or nil
    return List.join(atWork(hero, state),
        List.of(bag:GetCultDrugs(realm), function(pill)
            return pillRow(pill, Text.of(60000 + pill.mResId), {text = Text.say("put_in"), ask = {"DrugPutIn", pill.mResId, hero.mId}, reason = noHole})
        end),
        List.of(bag:GetMedicinesByLevel(ItemType.MediProperty, realm), function(pill)
            local taken, most = state.mDrugCount[pill.mResId] or 0, pill.mCfg.useMax
            return pillRow(pill, ("%s · %d/%d"):format(Text.of(60000 + pill.mResId), taken, most), {
                text = Text.say("swallow"), ask = {"DrugUse", pill.mResId, hero.mId}, reason = taken >= most and Text.say("highest") or nil})
        end),
        List.of(bag:GetMedicinesByType(WonderPill), function(pill)
            local buff = DrugBuffConfig.GetInstance:GetConfigItem(pill.mResId)
            return buff and pillRow(pill, Text.of(60000 + pill.mResId), {text = Text.say("swallow"), ask = {"DrugHoleAddBuff", hero.mId, pill.mResId, 1}})
        end), {
            raise("holes", "glyph://🕳", state.HoleCountLv, state:GetCountLvCfg(state.HoleCountLv + 1), "DrugHoleCountLvUp", hero),
            raise("warmth", "glyph://♨", state.HoleEffectLv, state:GetEffectLvCfg(state.HoleEffectLv + 1), "DrugHoleEffectLvUp", hero),
        })
end

-- ---------------------------------------------------------------- companions

function Heroes:companions(chosen)
    local price = Price.missing({Invitations[1]}) and 2 or 1
    return List.of(HeroConfig.GetInstance.mCfgDict, function(row)
        local held = PlayerDataMgr.GetInstance:GetHero(row.id)
        return {
            item = {icon = Items.face(row), quality = held and 3 or 0, tag = row.id == chosen.mId and "✓" or nil},
            name = Text.of(row.name), text = Text.of(30100 + row.id),
            action = held and {text = Text.say("choose"), ask = {"RoleSelect", row.id}, over = row.id == chosen.mId and Text.say("chosen_one") or nil}
                or {text = Text.say("invite"), price = {Invitations[price]}, ask = {"RoleUnlock", row.id, price}},
        }
    end)
end

return Heroes
