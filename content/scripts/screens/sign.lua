-- A gift for every day on which the player comes by. A missed day can be made up for, one on each day.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Sign = Page:new{title = "sign", events = {"UpdateSign"}}

function Sign:cells()
    local taken = SignMgr.GetInstance.mGetDay
    return List.of(SignConfig.GetInstance.mCfgDict, function(row, day)
        local cell = Price.ofTable(row.rewards)[1]
        cell.day = day
        cell.tag = day <= taken and "✓" or nil
        cell.dot = day == taken + 1 and SignMgr.GetInstance.mIsGet == 0
        return cell
    end)
end

function Sign:detail(cell)
    local sign = SignMgr.GetInstance
    local missed = sign.mDay - sign.mGetDay - (sign.mIsGet == 0 and 1 or 0)
    return {
        item = cell, name = Items.name(cell.id), kind = Text.say("day", cell.day),
        text = Text.of(ItemConfig.GetInstance:GetConfigItem(cell.id).desc),
        actions = {
            {text = Text.say("claim"), ask = {"SignGet"}, reason = sign.mIsGet ~= 0 and Text.say("tomorrow") or nil},
            {text = Text.say("make_up"), ask = {"SignReGet"},
             reason = missed < 1 and Text.say("none_missed") or sign.mIsReGet ~= 0 and Text.say("tomorrow") or nil},
        },
    }
end

return Sign
