-- The alchemy page: recipes by type of pill, and the furnaces.
local Items = require "lib.items"
local List = require "lib.list"
local Navigation = require "lib.navigation"
local Page = require "lib.page"
local Price = require "lib.price"
local Text = require "lib.text"

local Alchemy = Page:new{title = "alchemy", stage = "alchemy", amount = 1, extras = false}
local kinds = {54, 55, 52, 56}  -- item types of pills, one for each tab
local nextAmount = {[1] = 5, [5] = 10, [10] = 1}
local TopLevel = 5

function Alchemy:tabs()
    local tabs = List.map(kinds, function(kind) return Text.byId(1000 + kind) end)
    tabs[#tabs + 1] = Text.get("furnaces")
    return tabs
end

function Alchemy:rows(tab)
    return kinds[tab] and self:recipeRows(kinds[tab]) or self:furnaceRows()
end

--- Returns by how many percent the furnaces reduce the coins of a recipe.
local function discountPercent() return math.floor(AlchemyMgr.GetInstance:GetManaCostPercet()) end

--- Splits a price into coins and other items.
local function splitCoins(price)
    local coins, others = {}, {}
    for _, part in ipairs(price) do table.insert(part.id == Items.Coins and coins or others, part) end
    return coins, others
end

-- ------------------------------------------------------------------ recipes

--- Returns the cost of `self.amount` pills: coins and other items.
function Alchemy:cost(cell)
    local price = Price.fromCell(cell)
    for _, part in ipairs(price) do
        if part.id == Items.Coins then part.count = part.count - part.count * discountPercent() // 100 end
        part.count = part.count * self.amount
    end
    return splitCoins(price)
end

function Alchemy:recipeRows(kind)
    return List.map(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        local pill = recipe.produceMinID
        if ItemConfig.GetInstance:GetConfigItem(pill).type ~= kind then return end
        local coins, needs = self:cost(recipe.meterial)
        local _, extra = self:cost(recipe.optionMeterial)
        local useExtra = self.extras and #extra > 0
        return {
            item = {id = pill, count = self.amount > 1 and self.amount}, name = Items.name(pill), needs = needs,
            text = useExtra and Text.get("extra_chance", Price.toText(extra), recipe.percentMeterial[0])
                or Text.byId(recipe.desc),
            action = {text = Text.get("brew"), price = coins,
                      request = {"AlchemyMake", recipe.id, self.amount, useExtra and 1 or 0},
                      reason = Navigation.dungeonLockReason(recipe.dungeon) or Price.shortageText(needs)
                          or useExtra and Price.shortageText(extra)},
        }
    end)
end

function Alchemy:footer(tab)
    if not kinds[tab] then return end
    local function option(text, change)
        return {text = text, onClick = function()
            change()
            self:refresh()
        end}
    end
    return {text = Text.get("brew_text"), actions = {
        option(Text.get("at_a_time", self.amount), function() self.amount = nextAmount[self.amount] end),
        option(Text.get(self.extras and "extras_on" or "extras_off"), function() self.extras = not self.extras end),
    }}
end

-- ------------------------------------------------------------------ furnaces

function Alchemy:furnaceRows()
    local rows = {}
    for key = 0, AlchemyMgr.GetInstance.FurnaceMaxNum - 1 do
        local furnace = AlchemyMgr.GetInstance:GetFurnace(key)
        local next = furnace.mLv < TopLevel and furnace:GetFurnaceLvCfg(furnace.mLv + 1)
        local level = furnace.mFurnaceLvCfg  -- nil for a furnace that is not built yet
        local coins, needs = splitCoins(Price.fromCell(next and next.costMeterial))
        rows[#rows + 1] = {
            item = {icon = Items.iconById(furnace.mCfg.icon), quality = furnace.mLv - 1, count = "+" .. furnace.mLv},
            name = Text.byId(furnace.mCfg.name), text = level and Text.byId(level.levelDes), needs = needs,
            action = {text = Text.get("raise"), price = coins, request = {"AlchemyFurnaceLvUp", furnace.mId},
                      onSuccess = function() furnace:UpLv() self:refresh() end,
                      reason = Navigation.dungeonLockReason(furnace.mCfg.dungeon) or not next and Text.get("highest")
                          or Price.shortageText(needs)},
        }
    end
    return rows
end

function Alchemy:card()
    local alchemy = AlchemyMgr.GetInstance
    local first = alchemy:GetFurnace(0)
    local level = first.mFurnaceLvCfg
    return {
        item = {icon = Items.iconById(first.mCfg.icon), quality = first.mLv - 1}, name = Text.byId(first.mCfg.name),
        value = level and Text.byId(level.name), text = Text.byId(first.mCfg.furnaceDes), progress = first.mLv / TopLevel,
        left = discountPercent() > 0 and Text.get("cheaper", discountPercent()) or "",
        right = Text.get("twice", alchemy:GetDoublePercent()),
    }
end

return Alchemy
