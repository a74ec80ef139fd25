-- The alchemy hall: recipes by the kind of pill, and the furnaces.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Places = require "lib.places"
local Price = require "lib.price"
local Text = require "lib.text"

local Alchemy = Page:new{title = "alchemy", stage = "alchemy", amount = 1, extras = false}
local kinds = {54, 55, 52, 56}  -- of pills, one for each tab
local nextAmount = {[1] = 5, [5] = 10, [10] = 1}
local Coins, TopLevel = 2, 5

function Alchemy:tabs()
    local tabs = List.of(kinds, function(kind) return Text.of(1000 + kind) end)
    tabs[#tabs + 1] = Text.say("furnaces")
    return tabs
end

function Alchemy:rows(tab)
    return kinds[tab] and self:recipes(kinds[tab]) or self:furnaces()
end

--- Percent of the coins that the furnaces save.
local function saved() return math.floor(AlchemyMgr.GetInstance:GetManaCostPercet()) end

--- The coins of a price, and everything else.
local function parts(price)
    local coins, others = {}, {}
    for _, part in ipairs(price) do table.insert(part.id == Coins and coins or others, part) end
    return coins, others
end

-- ------------------------------------------------------------------ recipes

--- For as many pills as the player wants at a time.
function Alchemy:cost(cell)
    local price = Price.ofTable(cell)
    for _, part in ipairs(price) do
        if part.id == Coins then part.count = part.count - part.count * saved() // 100 end
        part.count = part.count * self.amount
    end
    return parts(price)
end

function Alchemy:recipes(kind)
    return List.of(AlchemyConfig.GetInstance.mCfgDict, function(recipe)
        local pill = recipe.produceMinID
        if ItemConfig.GetInstance:GetConfigItem(pill).type ~= kind then return end
        local coins, needs = self:cost(recipe.meterial)
        local _, extra = self:cost(recipe.optionMeterial)
        local useExtra = self.extras and #extra > 0
        return {
            item = {id = pill, count = self.amount > 1 and self.amount}, name = Items.name(pill), needs = needs,
            text = useExtra and Text.say("extra_chance", Price.text(extra), recipe.percentMeterial[0])
                or Text.of(recipe.desc),
            action = {text = Text.say("brew"), price = coins,
                      ask = {"AlchemyMake", recipe.id, self.amount, useExtra and 1 or 0},
                      reason = Places.behind(recipe.dungeon) or Price.missing(needs) or useExtra and Price.missing(extra)},
        }
    end)
end

function Alchemy:foot(tab)
    if not kinds[tab] then return end
    local function option(text, change)
        return {text = text, act = function()
            change()
            self:refresh()
        end}
    end
    return {text = Text.say("brew_text"), actions = {
        option(Text.say("at_a_time", self.amount), function() self.amount = nextAmount[self.amount] end),
        option(Text.say(self.extras and "extras_on" or "extras_off"), function() self.extras = not self.extras end),
    }}
end

-- ------------------------------------------------------------------ furnaces

function Alchemy:furnaces()
    local rows = {}
    for key = 0, AlchemyMgr.GetInstance.FurnaceMaxNum - 1 do
        local furnace = AlchemyMgr.GetInstance:GetFurnace(key)
        local next = furnace.mLv < TopLevel and furnace:GetFurnaceLvCfg(furnace.mLv + 1)
        local coins, needs = parts(Price.ofTable(next and next.costMeterial))
        rows[#rows + 1] = {
            item = {icon = Items.picture(furnace.mCfg.icon), quality = furnace.mLv - 1, count = "+" .. furnace.mLv},
            name = Text.of(furnace.mCfg.name), text = Text.of(furnace.mFurnaceLvCfg.levelDes), needs = needs,
            action = {text = Text.say("raise"), price = coins, ask = {"AlchemyFurnaceLvUp", furnace.mId},
                      done = function() furnace:UpLv() self:refresh() end,
                      reason = Places.behind(furnace.mCfg.dungeon) or not next and Text.say("highest") or Price.missing(needs)},
        }
    end
    return rows
end

function Alchemy:card()
    local hall = AlchemyMgr.GetInstance
    local first = hall:GetFurnace(0)
    return {
        item = {icon = Items.picture(first.mCfg.icon), quality = first.mLv - 1}, name = Text.of(first.mCfg.name),
        value = Text.of(first.mFurnaceLvCfg.name), text = Text.of(first.mCfg.furnaceDes), progress = first.mLv / TopLevel,
        left = saved() > 0 and Text.say("cheaper", saved()) or "", right = Text.say("twice", hall:GetDoublePercent()),
    }
end

return Alchemy
