-- A hero's pills: those that work in him, those that he can still take, and the holes that hold them.
local Clock = require "lib.clock"
local Growth = require "lib.growth"
local Items = require "lib.items"
local List = require "lib.list"
local Price = require "lib.price"
local Text = require "lib.text"

local Pills = {}
local WonderPill = 52  -- kind of item
local Dew, SecondsForDew = 3, 300

--- The holes, also free ones: what is below them stays where it is when a pill goes in or out. And how they work sooner.
local function atWork(hero, state)
    local left = Clock.left(state.DrugTime + LobbyMessageMgr.GetInstance.mTime)  -- reckoned from the server's last word
    local rows = {}
    for place = 0, state:GetCountLvCfg(state.HoleCountLv).number - 1 do
        local pill = place < state.DrugHoles.Count and state.DrugHoles[place]
        rows[#rows + 1] = pill and {
            item = {id = pill}, name = Items.name(pill), text = place == 0 and Text.say("works", Text.time(left)) or Text.say("waits"),
            action = {text = Text.say("take_out"), ask = {"DrugGetOut", hero.mId, place}},
        } or {item = {icon = "glyph://🕳"}, name = Text.say("free_hole"), text = Text.say("free_hole_text")}
    end
    local drops = (left + SecondsForDew - 1) // SecondsForDew
    rows[#rows + 1] = {
        item = {id = Dew}, name = Items.name(Dew), text = Text.say("hurry_text"),
        action = {text = Text.say("hurry"), price = {{id = Dew, count = drops}}, reason = drops == 0 and Text.say("no_pill"),
                  ask = {"DrugSpeedUp", hero.mId, drops, 0}},
    }
    return rows
end

--- A pill of the bag. `more` follows what it does.
local function row(pill, more, action)
    return {item = {id = pill.mResId, count = pill.mNum}, name = Items.name(pill.mResId),
            text = Text.of(60000 + pill.mResId) .. more, action = action}
end

--- Those that bring cultivation go into a hole and take their time.
local function slow(hero, state)
    local reason = not state:CheckAutoPutDrug() and Text.say("no_hole")
    return List.of(GoodDataMgr.GetInstance:GetCultDrugs(Growth.realm(hero)), function(pill)
        return row(pill, "", {text = Text.say("put_in"), ask = {"DrugPutIn", pill.mResId, hero.mId}, reason = reason})
    end)
end

--- Those that strengthen him for good, so many times.
local function lasting(hero, state)
    local pills = GoodDataMgr.GetInstance:GetMedicinesByLevel(ItemType.MediProperty, Growth.realm(hero))
    return List.of(pills, function(pill)
        local taken, most = state.mDrugCount[pill.mResId] or 0, pill.mCfg.useMax
        return row(pill, (" · %d/%d"):format(taken, most), {
            text = Text.say("swallow"), ask = {"DrugUse", pill.mResId, hero.mId},
            reason = taken >= most and Text.say("highest"),
        })
    end)
end

--- Those that let the others work better for a while.
local function wonders(hero)
    return List.of(GoodDataMgr.GetInstance:GetMedicinesByType(WonderPill), function(pill)
        if not DrugBuffConfig.GetInstance:GetConfigItem(pill.mResId) then return end
        return row(pill, "", {text = Text.say("swallow"), ask = {"DrugHoleAddBuff", hero.mId, pill.mResId, 1}})
    end)
end

--- One of the two things that make all pills better; `next` is the row of its next level.
local function improvement(name, icon, level, next, ask)
    return {item = {icon = icon, quality = 3, count = "+" .. level},
            name = Text.say(name), text = Text.say(name .. "_text"),
            action = {text = Text.say("raise"), price = next and Price.ofTable(next.cost), ask = ask,
                      reason = not next and Text.say("highest")}}
end

function Pills.rows(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    if not state then return {} end
    local holes, warmth = state.HoleCountLv, state.HoleEffectLv
    return List.join(atWork(hero, state), slow(hero, state), lasting(hero, state), wonders(hero), {
        improvement("holes", "glyph://🕳", holes, state:GetCountLvCfg(holes + 1), {"DrugHoleCountLvUp", hero.mId}),
        improvement("warmth", "glyph://♨", warmth, state:GetEffectLvCfg(warmth + 1), {"DrugHoleEffectLvUp", hero.mId}),
    })
end

--- Whether he could take one that strengthens him for good.
function Pills.wait(hero)
    local state = DrugRoleMgr.GetInstance:GetDrugRoleById(hero.mId)
    return state ~= nil and state:CheckPropertyDrugs()
end

return Pills
