-- The farm: the field, and two springs that improve it.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local ServerTime = require "lib.server_time"
local Text = require "lib.text"

local Farm = Page:new{title = "farm", cell = "ui://features/PlotCell", refreshesEverySecond = true,
                      events = {"FarmUpdate", "UpdateFarmSkills"},
                      currencies = {Items.Dew, Items.Coins, Items.Stones}}
local SecondsPerDew = 600
local Field = 1  -- tab
-- The springs, by their type in SpringConfig.
local Springs = {{name = "water_spring", icon = "glyph://💧"}, {name = "warm_spring", icon = "glyph://♨"}}
local WarmSpring = 2

function Farm:tabs() return {Text.get("field"), Text.get("springs")} end

local function levelOf(spring)
    local skill = FarmPlantMgr.GetInstance.mFarmSkillDic[spring]
    return skill and skill.lv or 1
end
local function springRow(spring, level)
    return SpringConfig.GetInstance:GetConfigItem(spring * 10 + level)
end

--- Returns the seconds from planting to harvest.
local function growSeconds(seed) return seed.time * 100 // (100 + springRow(WarmSpring, levelOf(WarmSpring)).vars[0]) end

--- Returns the seconds until a plot is ripe, at most its full growth time: the server's clock may be slightly ahead.
local function secondsUntilRipe(plot) return math.min(ServerTime.secondsUntil(plot.mTime), growSeconds(plot.mCfg)) end

-- ------------------------------------------------------------------ field

--- Shows a plot: first a small seed, which grows and becomes the plant.
function Farm:showCell(cell, item)
    local plot = item.plot
    local fields = {ground = "closed", icon = {url = "glyph://🔒", scale = 1}, label = Text.get("plot", item.key),
                    bar = {visible = false}, dot = false}
    if plot.mUnlock ~= 0 then
        fields.ground, fields.icon.url = "soil", ""
    end
    if plot:IsHavePlant() then
        local left = secondsUntilRipe(plot)
        local growth = 1 - left / math.max(growSeconds(plot.mCfg), 1)
        local size = 0.6 + 0.4 * growth
        fields.icon = {url = Items.icon(growth < 0.4 and plot.mId or plot.mCfg.iconId), scale = size}
        fields.ground, fields.label = left == 0 and "ripe" or "soil", left == 0 and Text.get("ripe_now") or Text.time(left)
        fields.bar, fields.dot = {visible = left > 0, value = growth}, left == 0
    end
    cell:Fill(fields)
end

function Farm:cells(tab)
    if tab ~= Field then return end
    return List.map(FarmPlantMgr.GetInstance.mFramDic, function(plot, index) return {key = index, plot = plot} end)
end

--- Returns rows for the player's seeds, and whether there are none.
local function seedRows(index)
    local rows = List.map(SeedConfig.GetInstance.mCfgDict, function(seed)
        local ownedCount = Items.countOwned(seed.id)
        if ownedCount == 0 then return end
        return {
            item = {id = seed.id, count = ownedCount}, name = Items.name(seed.iconId),
            text = ("×%d · %s"):format(seed.produceNumber, Text.time(growSeconds(seed))),
            action = {text = Text.get("plant"), price = {{id = Items.Dew, count = seed.cost}},
                      request = {"FarmPlant", index, seed.id},
                      reason = PlayerDataMgr.GetInstance.mFortLv < seed.unlock and Text.get("from_account_level", seed.unlock)},
        }
    end)
    return rows, #rows == 0
end

function Farm:plotDetail(cell)
    local plot, index = cell.plot, cell.key
    local detail = {item = {icon = "glyph://🌱", quality = 0}, name = Text.get("plot", index)}
    if plot.mUnlock == 0 then
        detail.item.icon, detail.text = "glyph://🔒", Text.get("closed_plot")
        local cost = FarmConfig.GetInstance:GetConfigItem(index).cost
        detail.actions = {{text = Text.get("open"), price = Price.fromCell(cost), request = {"FarmUnlock", {index}}}}
        return detail
    end
    if not plot:IsHavePlant() then
        local rows, isEmpty = seedRows(index)
        detail.text, detail.rows = Text.get(isEmpty and "no_seeds" or "empty_plot"), rows
        local function buySeeds() require("screens.shop"):show() end
        detail.actions = isEmpty and {{text = Text.get("go_to", Text.get("shop")), onClick = buySeeds}}
        return detail
    end
    local left, seed = secondsUntilRipe(plot), plot.mCfg
    local drops = (left + SecondsPerDew - 1) // SecondsPerDew
    detail.item, detail.kind = {id = seed.iconId, count = seed.produceNumber}, Items.name(seed.iconId)
    detail.text = Text.byId(seed.desc)
    detail.values = {{Text.get("until_ripe"), left > 0 and Text.time(left) or Text.get("ripe_now")}}
    detail.actions = {
        {text = Text.get("harvest"), reason = left > 0 and Text.time(left), request = {"FarmGain", {index}}},
        {text = Text.get("water"), price = left > 0 and {{id = Items.Dew, count = drops}},
         reason = left <= 0 and Text.get("ripe"), request = {"FarmRipening", {index}}},
        {text = Text.get(plot.mAutoPlant ~= 0 and "replant_off" or "replant_on"),
         request = {"FarmAuto", index, plot.mAutoPlant ~= 0 and 0 or 1}},
    }
    return detail
end

-- ------------------------------------------------------------------ springs

function Farm:rows()
    return List.map(Springs, function(spring, type)
        return {key = spring.name, data = type, item = {icon = spring.icon, quality = 2},
                name = Text.get(spring.name), text = Text.get("level", levelOf(type))}
    end)
end

local function springDetail(row)
    local type, level = row.data, levelOf(row.data)
    local now, next = springRow(type, level), springRow(type, level + 1)
    local name = Springs[type].name
    local values = List.map(now.vars, function(value, index)
        local more = next and next.vars[index] - value
        return {Text.get(name .. "_" .. index + 1), Text.number(value), more and "+" .. more or nil}
    end)
    return {
        item = row.item, name = row.name, kind = row.text, text = Text.get(name .. "_text"), values = values,
        actions = {{text = Text.get("raise"), price = next and Price.fromCell(next.cost),
                    reason = not next and Text.get("highest"),
                    request = {"FarmSkillUp", type}}},
    }
end

function Farm:detail(entry) return entry.data and springDetail(entry) or self:plotDetail(entry) end

function Farm:footer(tab)
    if tab ~= Field then return end
    local ripe = List.map(FarmPlantMgr.GetInstance.mFramDic, function(plot, index)
        return plot:IsHarvest() and index or nil
    end)
    return {text = Text.get("dew_text"),
            actions = {{text = Text.get("harvest_all"), reason = #ripe == 0 and Text.get("nothing_ripe"),
                        request = {"FarmGain", ripe}}}}
end

return Farm
