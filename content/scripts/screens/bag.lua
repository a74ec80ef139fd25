-- The bag: all items of the player.
local Gear = require "lib.gear"
local List = require "lib.list"
local Navigation = require "lib.navigation"
local Page = require "lib.page"
local Text = require "lib.text"
local Heroes = require "screens.heroes"

local Bag = Page:new{title = "bag", events = {"UpdateEquip"}}

function Bag:tabs()
    return {Text.get("all"), Text.get("gear"), Text.get("pills"), Text.get("materials"), Text.get("others")}
end

function Bag:cells(tab)
    return List.map(GoodDataMgr.GetInstance:GetDataByType(tab - 1), Gear.itemCell)
end

-- Item type to the page and tab where the item is used.
local pillTab = {"heroes", Heroes.PillTab}
local uses = {[52] = pillTab, [54] = pillTab, [55] = pillTab, [56] = {"heroes"}, [60] = {"farm"}}

function Bag:detail(cell)
    local detail = Gear.detail(cell)
    local use = uses[cell.good.mItemCfg.type]
    if use then detail.actions = {Navigation.openAction(use[1], use[2])} end
    return detail
end

function Bag:footer(_, count)
    return {text = Text.get("kinds", count)}
end

return Bag
