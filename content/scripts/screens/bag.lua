-- Everything the player holds.
local Gear = require "lib.gear"
local List = require "lib.list"
local Page = require "lib.page"
local Places = require "lib.places"
local Text = require "lib.text"

local Bag = Page:new{title = "bag", events = {"UpdateEquip"}}

function Bag:tabs()
    return {Text.say("all"), Text.say("gear"), Text.say("pills"), Text.say("materials"), Text.say("others")}
end

function Bag:cells(tab)
    return List.of(GoodDataMgr.GetInstance:GetDataByType(tab - 1), Gear.cell)
end

--- Where things are of use, by their kind: a page and its tab.
local uses = {[52] = {"heroes", 5}, [54] = {"heroes", 5}, [55] = {"heroes", 5}, [56] = {"heroes", 1}, [60] = {"farm"}}

function Bag:detail(cell)
    local detail = Gear.detail(cell)
    local use = uses[cell.good.mItemCfg.type]
    if use then detail.actions = {Places.action(use[1], use[2])} end
    return detail
end

function Bag:foot(_, count)
    return {text = Text.say("kinds", count)}
end

return Bag
