-- Rows for a hero's pills: active pills in their slots, pills that can be used, and upgrades of the slots.
local HeroProgression = require "lib.hero_progression"
local Items = require "lib.items"
local List = require "lib.list"
local Price = require "lib.price"
local ServerTime = require "lib.server_time"
local Text = require "lib.text"

local Pills = {}
local WonderPill = 52  -- item type
local SecondsPerDew = 300

--- Returns a row for each slot, empty ones included, so that the rows below do not move when a pill is added. The last
--- row speeds up the first pill.
local function activePillRows(hero, state)
    -- DrugTime is relative to the last server time.
    local left = ServerTime.secondsUntil(state.DrugTime + LobbyMessageMgr.GetInstance.mTime)
    local rows = {}
    for slot = 0, state:GetCountLvCfg(state.HoleCountLv).number - 1 do
        local pill = slot < state.DrugHoles.Count and state.DrugHoles[slot]
        rows[#rows + 1] = pill and {
            key = "slot" .. slot, item = {id = pill}, name = Items.name(pill),
            text = slot == 0 and Text.get("works", Text.time(left)) or Text.get("waits"),
            action = {text = Text.get("take_out"), request = {"DrugGetOut", hero.mId, slot}},
        } or {
            key = "slot" .. slot, item = {icon = "glyph://🕳"},
            name = Text.get("free_pill_slot"), text = Text.get("free_pill_slot_text"),
        }
    end
    local drops = (left + SecondsPerDew - 1) // SecondsPerDew
    rows[#rows + 1] = {
        key = "dew", item = {id = Items.Dew}, name = Items.name(Items.Dew), text = Text.get("hurry_text"),
        action = {text = Text.get("hurry"), price = {{id = Items.Dew, count = drops}},
                  request = {"DrugSpeedUp", hero.mId, drops, 0}, reason = drops == 0 and Text.get("no_pill")},
    }
    return rows
end

--- Returns a row for a pill in the bag. `more` is added to its description.
local function pillRow(pill, more, action)
    return {key = pill.mResId, item = {id = pill.mResId, count = pill.mNum}, name = Items.name(pill.mResId),
            text = Text.byId(60000 + pill.mResId) .. more, action = action}
end

--- Returns the pills that give experience. They need a free slot and some time.
local function cultivationPillRows(hero, state)
    local reason = not state:CheckAutoPutDrug() and Text.get("no_free_pill_slot")
    return List.map(GoodDataMgr.GetInstance:GetCultDrugs(HeroProgression.tier(hero)), function(pill)
        return pillRow(pill, "", {text = Text.get("put_in"), request = {"DrugPutIn", pill.mResId, hero.mId}, reason = reason})
    end)
end

--- Returns the pills that improve attributes permanently. Each can be used a limited number of times.
local function permanentPillRows(hero, state)
    local pills = GoodDataMgr.GetInstance:GetMedicinesByLevel(ItemType.MediProperty, HeroProgression.tier(hero))
    return List.map(pills, function(pill)
        local taken, most = state.mDrugCount[pill.mResId] or 0, pill.mCfg.useMax
        return pillRow(pill, (" · %d/%d"):format(taken, most), {
            text = Text.get("swallow"), request = {"DrugUse", pill.mResId, hero.mId},
            reason = taken >= most and Text.get("highest"),
        })
    end)
end

--- Returns the pills that improve the effect of other pills for some time.
local function wonderPillRows(hero)
    return List.map(GoodDataMgr.GetInstance:GetMedicinesByType(WonderPill), function(pill)
        if not DrugBuffConfig.GetInstance:GetConfigItem(pill.mResId) then return end
        return pillRow(pill, "", {text = Text.get("swallow"), request = {"DrugHoleAddBuff", hero.mId, pill.mResId, 1}})
    end)
end

--- Returns a row for an upgrade of the slots. `next` is the row of its next level, nil at the maximum.
local function upgradeRow(name, icon, level, next, request)
    return {key = name, item = {icon = icon, quality = 3, count = "+" .. level},
            name = Text.get(name), text = Text.get(name .. "_text"),
            action = {text = Text.get("raise"), price = next and Price.fromCell(next.cost), request = request,
                      reason = not next and Text.get("highest")}}
end

function Pills.rows(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    if not state then return {} end
    local slots, effect = state.HoleCountLv, state.HoleEffectLv  -- levels
    local pills = List.concat(cultivationPillRows(hero, state), permanentPillRows(hero, state), wonderPillRows(hero))
    return List.concat(activePillRows(hero, state), pills, {
        upgradeRow("pill_slots", "glyph://🕳", slots, state:GetCountLvCfg(slots + 1), {"DrugHoleCountLvUp", hero.mId}),
        upgradeRow("pill_effect", "glyph://♨", effect, state:GetEffectLvCfg(effect + 1), {"DrugHoleEffectLvUp", hero.mId}),
    })
end

--- Returns whether the hero can use a pill that improves attributes permanently.
function Pills.hasUsable(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return state ~= nil and state:CheckPropertyDrugs()
end

return Pills
