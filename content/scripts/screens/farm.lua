-- The spirit field, and the two springs that help it.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Farm = Page:new{title = "farm", everySecond = true, events = {"FarmUpdate", "UpdateFarmSkills"}}
local SecondsForWater, Water = 60, 3
local Springs = {{name = "growth_spring", icon = "glyph://💧"}, {name = "yield_spring", icon = "glyph://⛲"}}  -- by type

function Farm:tabs() return {Text.say("field"), Text.say("springs")} end

function Farm:cells(tab)
    if tab == 2 then
        return List.of(Springs, function(spring, type)
            local skill = FarmPlantMgr.GetInstance.mFarmSkillDic[type]
            return {icon = spring.icon, quality = 2, count = "+" .. (skill and skill.lv or 0), spring = type}
        end)
    end
    return List.of(FarmPlantMgr.GetInstance.mFramDic, function(plot, index)
        local cell = {icon = "", quality = 0, plot = plot, index = index}
        if plot.mUnlock == 0 then cell.icon = "glyph://🔒" end
        if plot:IsHavePlant() then
            cell = {id = plot.mId, plot = plot, index = index, dot = plot:IsHarvest(), count = not plot:IsHarvest()
                and Text.time(Clock.left(plot.mTime)) or nil}
        end
        return cell
    end)
end

local function seeds(index)
    return List.of(SeedConfig.GetInstance.mCfgDict, function(seed)
        local held = Items.held(seed.id)
        return held > 0 and {text = Items.name(seed.id), price = {{id = seed.id, count = 1}}, ask = {"FarmPlant", index, seed.id}} or nil
    end)
end

function Farm:spring(cell)
    local level = FarmPlantMgr.GetInstance.mFarmSkillDic[cell.spring].lv
    local now, next = SpringConfig.GetInstance:GetConfigItem(cell.spring * 10 + level), SpringConfig.GetInstance:GetConfigItem(cell.spring * 10 + level + 1)
    local name = Springs[cell.spring].name
    return {
        item = cell, name = Text.say(name), kind = Text.say("level", level), text = Text.say(name .. "_text"),
        values = {{Text.say("strength"), (now and now.vars[0] or 0) .. "%", next and "→ " .. next.vars[0] .. "%"}},
        actions = {{text = Text.say("raise"), price = next and Price.ofTable(next.cost), reason = not next and Text.say("highest") or nil,
                    ask = {"FarmSkillUp", cell.spring}}},
    }
end

function Farm:detail(cell)
    if cell.spring then return self:spring(cell) end
    local plot = cell.plot
    local detail = {item = cell, name = Text.say("plot", cell.index), actions = {}}
    if plot.mUnlock == 0 then
        detail.text = Text.say("closed_plot")
        detail.actions = {{text = Text.say("open"), price = Price.ofTable(FarmConfig.GetInstance:GetConfigItem(cell.index).cost),
                           ask = {"FarmUnlock", {cell.index}}}}
        return detail
    end
    if not plot:IsHavePlant() then
        detail.text, detail.actions = Text.say("empty_plot"), seeds(cell.index)
        return detail
    end
    local left = Clock.left(plot.mTime)
    detail.kind, detail.text = Items.name(plot.mId), Text.of(ItemConfig.GetInstance:GetConfigItem(plot.mId).desc)
    detail.actions = {
        {text = Text.say("harvest"), reason = left > 0 and Text.time(left) or nil, ask = {"FarmGain", {cell.index}}},
        {text = Text.say("water"), reason = left <= 0 and Text.say("ripe") or nil, ask = {"FarmRipening", {cell.index}},
         price = {{id = Water, count = (left + SecondsForWater - 1) // SecondsForWater}}},
        {text = Text.say(plot.mAutoPlant ~= 0 and "replant_off" or "replant_on"),
         ask = {"FarmAuto", cell.index, plot.mAutoPlant ~= 0 and 0 or 1}},
    }
    return detail
end

function Farm:foot(tab)
    if tab ~= 1 then return end
    local ripe = List.of(FarmPlantMgr.GetInstance.mFramDic, function(plot, index) return plot:IsHarvest() and index or nil end)
    return {text = Text.say("water_held", Text.number(Items.held(Water))),
            actions = {{text = Text.say("harvest_all"), reason = #ripe == 0 and Text.say("nothing_ripe") or nil, ask = {"FarmGain", ripe}}}}
end

return Farm
