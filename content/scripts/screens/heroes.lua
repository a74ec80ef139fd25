-- One hero at a time: how he grows, what he wears, his acupoints and his pills.
local Gear = require "lib.gear"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Trial = require "lib.trial"

local Heroes = Page.new{title = "heroes", stage = "hero", everySecond = true, events = {
    "UpdateActor", "UpdateEquip", "UpdateHoleUpdate", "SelectCurRole",
}}
local Health, Attack = 0, 1  -- attributes
local StageLevels, Places, Slots = 36, 6, 6
local StandIn = {icon = "glyph://➕"}

function Heroes:open(tab)
    self.id = PlayerDataMgr.GetInstance.mCurRoleId
    Page.open(self, tab)
end

function Heroes:hero() return PlayerDataMgr.GetInstance:GetHero(self.id) end

function Heroes:tabs()
    return {Text.say("growth"), Text.say("gear"), Text.say("acupoints"), Text.say("pills"), Text.say("companions")}
end

function Heroes:rows(tab)
    Stage.stand("hero", self:hero().mCfg)
    return ({self.growth, self.gear, self.acupoints, self.pills, self.companions})[tab](self, self:hero())
end

function Heroes:card()
    local hero = self:hero()
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    return {
        item = {icon = Items.picture(hero.mCfg.iconSprite), quality = (hero.mLv - 1) // StageLevels + 2},
        name = Text.of(hero.mCfg.name), value = Text.say("level", hero.mLv), text = Text.of(30100 + hero.mId),
        progress = level and hero.mExp / level.exp or 1,
        left = Text.of(1200 + Attack) .. " " .. Text.number(hero.mAttrDict[Attack].AttrValue),
        right = Text.of(1200 + Health) .. " " .. Text.number(hero.mAttrDict[Health].AttrValue),
    }
end

-- ---------------------------------------------------------------- growth

function Heroes:growth(hero)
    local level = levelExpConfig.GetInstance:GetConfigItem(hero.mLv)
    local next = levelExpConfig.GetInstance:GetConfigItem(hero.mLv + 1)
    local short = level and level.exp - hero.mExp or 0
    local levelUp = {text = Text.say("level_up"), ask = {"RoleLvUp", hero.mId}, reason = not next and Text.say("highest")
        or short > 0 and Text.say("short", Text.number(short), Text.say("cultivation")) or nil}
    if level and level.lvupBigID > 0 then  -- a great step; the last one of a realm is greater still
        local event = hero.mLv % StageLevels == 0 and "RoleHugeLvUp" or "RoleBigLvUp"
        levelUp.act = function()
            Trial.begin(level.lvupBigID, function() Server.ask(event, {hero.mId, 1}, function() end) end)
        end
    end
    local pills = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    local gathered = pills and pills.BasePool + pills.ExpPool or 0
    return {
        {item = {icon = "glyph://🌅", quality = 4}, name = Text.say("next_level", hero.mLv + 1),
         text = Text.say("cultivation") .. " " .. Text.number(hero.mExp) .. " / " .. Text.number(level and level.exp or 0), action = levelUp},
        {item = {icon = "glyph://🧘", quality = 2}, name = Text.say("gathered"), text = Text.say("gathered_text", Text.number(gathered)),
         action = {text = Text.say("claim"), reason = gathered == 0 and Text.say("nothing") or nil, ask = {"ExpFromExpPool", hero.mId}}},
    }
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
        rows[#rows + 1] = {
            item = worn and Gear.cell(worn) or StandIn, name = worn and Items.name(worn.mResId) or Text.of(1000 + slot),
            text = worn and Text.of(1200 + worn.mMainAttr.attr) .. " " .. Text.number(worn.mMainAttr.value) or Text.say("empty_slot"),
            action = best and {text = Text.say("wear"), icon = Items.icon(best.mResId), ask = {"Equip", hero.mId, best.mId}}
                or {text = Text.say("take_off"), ask = {"Equip", hero.mId, worn and worn.mId}, reason = not worn and Text.say("nothing_fits") or nil},
        }
    end
    return rows
end

-- ---------------------------------------------------------------- acupoints

function Heroes:acupoints(hero)
    local open, free = {}, 0
    for place, point in pairs(hero.mAcupoints) do open[point] = place end
    free = open[0] or hero.mAcupoints.Count < Places and hero.mAcupoints.Count
    return List.of(AcupointConfig.GetInstance.mCfgDict, function(point)
        local place = open[point.id]
        return {
            item = {icon = Items.picture(point.acupointIcon), quality = place and 3 or 0, tag = place and "✓" or nil},
            name = Text.of(point.name), text = Text.of(AttrColourConfig.GetInstance:GetConfigItem(point.attrId).name),
            action = place and {text = Text.say("close"), ask = {"RoleChangeAcupoint", hero.mId, 0, place}}
                or {text = Text.say("open"), ask = {"RoleChangeAcupoint", hero.mId, point.id, free or 0},
                    reason = hero.mLv < point.unlockLevel and Text.say("from_level", point.unlockLevel)
                        or not free and Text.say("no_place") or nil},
        }
    end)
end

-- ---------------------------------------------------------------- pills

local function raise(name, icon, level, next, event, hero)
    return {item = {icon = icon, quality = 3, count = "+" .. level}, name = Text.say(name), text = Text.say(name .. "_text"),
            action = {text = Text.say("raise"), price = next and Price.ofTable(next.cost), reason = not next and Text.say("highest") or nil,
                      ask = {event, hero.mId}}}
end

function Heroes:pills(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    if not state then return {} end
    local stage = (hero.mLv - 1) // StageLevels
    local rows = List.of(state.DrugHoles, function(pill, place)
        return {item = {id = pill}, name = Items.name(pill), text = place == 0 and Text.say("works", Text.time(state.DrugTime)) or Text.say("waits"),
                action = {text = Text.say("take_out"), ask = {"DrugGetOut", hero.mId, place}}}
    end)
    local function pillRow(event, verb)
        return function(pill)
            local isFull = event == "DrugPutIn" and not state:CheckAutoPutDrug()
            return {item = {id = pill.mResId, count = pill.mNum}, name = Items.name(pill.mResId), text = Text.of(60000 + pill.mResId),
                    action = {text = Text.say(verb), ask = {event, pill.mResId, hero.mId}, reason = isFull and Text.say("no_hole") or nil}}
        end
    end
    return List.join(rows, List.of(GoodDataMgr.GetInstance:GetCultDrugs(stage), pillRow("DrugPutIn", "put_in")),
        List.of(GoodDataMgr.GetInstance:GetMedicinesByLevel(ItemType.MediProperty, stage), pillRow("DrugUse", "swallow")), {
            raise("holes", "glyph://🕳", state.HoleCountLv, state:GetCountLvCfg(state.HoleCountLv + 1), "DrugHoleCountLvUp", hero),
            raise("warmth", "glyph://♨", state.HoleEffectLv, state:GetEffectLvCfg(state.HoleEffectLv + 1), "DrugHoleEffectLvUp", hero),
        })
end

-- ---------------------------------------------------------------- companions

function Heroes:companions()
    return List.of(HeroConfig.GetInstance.mCfgDict, function(row)
        local held = PlayerDataMgr.GetInstance:GetHero(row.id)
        local action = {text = Text.say("invite"), ask = {"RoleUnlock", row.id, 1}}
        if held then
            action = {text = Text.say("choose"), ask = {"RoleSelect", row.id}, reason = row.id == self.id and Text.say("chosen_one") or nil,
                      done = function() self.id = row.id self:refresh() end}
        end
        return {item = {icon = Items.picture(row.iconSprite), quality = held and 3 or 0, tag = row.id == self.id and "✓" or nil},
                name = Text.of(row.name), text = Text.of(30100 + row.id), action = action}
    end)
end

return Heroes
