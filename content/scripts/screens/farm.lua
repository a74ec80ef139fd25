-- The spirit field, and the two springs that help it.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Dew = 3
local Farm = Page:new{title = "farm", cell = "ui://halls/Plot", everySecond = true,
                      events = {"FarmUpdate", "UpdateFarmSkills"},
                      purse = {{id = Dew, tab = 1}, {id = 2, tab = 5}, {id = 1, tab = 6}}}
local SecondsForDew = 600
local Field = 1  -- tab
local Springs = {{name = "water_spring", icon = "glyph://💧"}, {name = "warm_spring", icon = "glyph://♨"}}  -- by type
local Warmth = 2

function Farm:tabs() return {Text.say("field"), Text.say("springs")} end

local function levelOf(spring)
    local skill = FarmPlantMgr.GetInstance.mFarmSkillDic[spring]
    return skill and skill.lv or 1
end
local function springRow(spring, level)
    return SpringConfig.GetInstance:GetConfigItem(spring * 10 + level)
end

--- Seconds from seed to harvest.
local function growth(seed) return seed.time * 100 // (100 + springRow(Warmth, levelOf(Warmth)).vars[0]) end

--- Seconds until a plot is ripe. The server's clock may be a little ahead of this one.
local function leftOf(plot) return math.min(Clock.left(plot.mTime), growth(plot.mCfg)) end

-- ------------------------------------------------------------------ the field

--- How a plot looks: the seed comes up small, and turns into what it will be.
function Farm:showCell(cell, item)
    local plot = item.plot
    local looks = {ground = "closed", icon = {url = "glyph://🔒", scale = 1}, label = Text.say("plot", item.key),
                   bar = {visible = false}, dot = false}
    if plot.mUnlock ~= 0 then
        looks.ground, looks.icon.url = "soil", ""
    end
    if plot:IsHavePlant() then
        local left = leftOf(plot)
        local grown = 1 - left / math.max(growth(plot.mCfg), 1)
        local size = 0.6 + 0.4 * grown
        looks.icon = {url = Items.icon(grown < 0.4 and plot.mId or plot.mCfg.iconId), scale = size}
        looks.ground, looks.label = left == 0 and "ripe" or "soil", left == 0 and Text.say("ripe_now") or Text.time(left)
        looks.bar, looks.dot = {visible = left > 0, value = grown}, left == 0
    end
    cell:Fill(looks)
end

function Farm:cells(tab)
    if tab ~= Field then return end
    return List.of(FarmPlantMgr.GetInstance.mFramDic, function(plot, index) return {key = index, plot = plot} end)
end

--- Seeds that the player has, each with what it becomes.
local function seeds(index)
    local rows = List.of(SeedConfig.GetInstance.mCfgDict, function(seed)
        local held = Items.held(seed.id)
        if held == 0 then return end
        return {
            item = {id = seed.id, count = held}, name = Items.name(seed.iconId),
            text = ("×%d · %s"):format(seed.produceNumber, Text.time(growth(seed))),
            action = {text = Text.say("plant"), price = {{id = Dew, count = seed.cost}},
                      ask = {"FarmPlant", index, seed.id},
                      reason = PlayerDataMgr.GetInstance.mFortLv < seed.unlock and Text.say("from_fort_level", seed.unlock)},
        }
    end)
    return rows, #rows == 0
end

function Farm:plot(cell)
    local plot, index = cell.plot, cell.key
    local detail = {item = {icon = "glyph://🌱", quality = 0}, name = Text.say("plot", index)}
    if plot.mUnlock == 0 then
        detail.item.icon, detail.text = "glyph://🔒", Text.say("closed_plot")
        local cost = FarmConfig.GetInstance:GetConfigItem(index).cost
        detail.actions = {{text = Text.say("open"), price = Price.ofTable(cost), ask = {"FarmUnlock", {index}}}}
        return detail
    end
    if not plot:IsHavePlant() then
        local rows, isEmpty = seeds(index)
        detail.text, detail.rows = Text.say(isEmpty and "no_seeds" or "empty_plot"), rows
        local function buySeeds() require("screens.shop"):show() end
        detail.actions = isEmpty and {{text = Text.say("go_to", Text.say("shop")), act = buySeeds}}
        return detail
    end
    local left, seed = leftOf(plot), plot.mCfg
    local drops = (left + SecondsForDew - 1) // SecondsForDew
    detail.item, detail.kind = {id = seed.iconId, count = seed.produceNumber}, Items.name(seed.iconId)
    detail.text = Text.of(seed.desc)
    detail.values = {{Text.say("until_ripe"), left > 0 and Text.time(left) or Text.say("ripe_now")}}
    detail.actions = {
        {text = Text.say("harvest"), reason = left > 0 and Text.time(left), ask = {"FarmGain", {index}}},
        {text = Text.say("water"), price = left > 0 and {{id = Dew, count = drops}},
         reason = left <= 0 and Text.say("ripe"), ask = {"FarmRipening", {index}}},
        {text = Text.say(plot.mAutoPlant ~= 0 and "replant_off" or "replant_on"),
         ask = {"FarmAuto", index, plot.mAutoPlant ~= 0 and 0 or 1}},
    }
    return detail
end

-- ------------------------------------------------------------------ the springs

function Farm:rows()
    return List.of(Springs, function(spring, type)
        return {key = spring.name, spring = type, item = {icon = spring.icon, quality = 2},
                name = Text.say(spring.name), text = Text.say("level", levelOf(type))}
    end)
end

local function spring(row)
    local type, level = row.spring, levelOf(row.spring)
    local now, next = springRow(type, level), springRow(type, level + 1)
    local name = Springs[type].name
    local values = List.of(now.vars, function(value, place)
        local more = next and next.vars[place] - value
        return {Text.say(name .. "_" .. place + 1), Text.number(value), more and "+" .. more or nil}
    end)
    return {
        item = row.item, name = row.name, kind = row.text, text = Text.say(name .. "_text"), values = values,
        actions = {{text = Text.say("raise"), price = next and Price.ofTable(next.cost),
                    reason = not next and Text.say("highest"),
                    ask = {"FarmSkillUp", type}}},
    }
end

function Farm:detail(thing) return thing.spring and spring(thing) or self:plot(thing) end

function Farm:foot(tab)
    if tab ~= Field then return end
    local ripe = List.of(FarmPlantMgr.GetInstance.mFramDic, function(plot, index)
        return plot:IsHarvest() and index or nil
    end)
    return {text = Text.say("dew_text"),
            actions = {{text = Text.say("harvest_all"), reason = #ripe == 0 and Text.say("nothing_ripe"),
                        ask = {"FarmGain", ripe}}}}
end

return Farm
