-- Everything the player holds.
local Gear = require "lib.gear"
local List = require "lib.list"
local Page = require "lib.page"
local Text = require "lib.text"

local Bag = Page:new{title = "bag", events = {"UpdateEquip"}}

function Bag:tabs()
    return {Text.say("all"), Text.say("gear"), Text.say("pills"), Text.say("materials"), Text.say("others")}
end

function Bag:cells(tab)
    return List.of(GoodDataMgr.GetInstance:GetDataByType(tab - 1), Gear.cell)
end

function Bag:detail(cell) return Gear.detail(cell) end

function Bag:foot(_, count)
    return {text = Text.say("kinds", count)}
end

return Bag
