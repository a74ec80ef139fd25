-- The equipment page: items by slot, and their upgrades.
local Gear = require "lib.gear"
local List = require "lib.list"
local Page = require "lib.page"
local Text = require "lib.text"

local GearPage = Page:new{title = "gear", events = {"UpdateEquip"}}

function GearPage:tabs()
    local tabs = {}
    for slot = 1, 6 do tabs[slot] = Text.byId(1000 + slot) end
    return tabs
end

function GearPage:cells(slot)
    return List.map(GoodDataMgr.GetInstance:GetEquipDataByType(slot), Gear.itemCell)
end

function GearPage:detail(cell) return Gear.detail(cell) end

return GearPage
