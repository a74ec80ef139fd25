-- The equipment page: items by slot, and their upgrades.
local Gear = require "lib.gear"
local List = require "lib.list"
local Page = require "lib.page"
local Text = require "lib.text"

local Forge = Page:new{title = "gear", events = {"UpdateEquip"}}

function Forge:tabs()
    local tabs = {}
    for slot = 1, 6 do tabs[slot] = Text.byId(1000 + slot) end
    return tabs
end

function Forge:cells(slot)
    return List.map(GoodDataMgr.GetInstance:GetEquipDataByType(slot), Gear.itemCell)
end

function Forge:detail(cell) return Gear.detail(cell) end

return Forge
