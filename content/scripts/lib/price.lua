-- Prices and rewards as sequences of {id, count, quality}.
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Price = {}

--- Converts a table cell: [[item, count], ...].
function Price.fromCell(cell)
    return List.map(cell, function(part)
        return {id = part[0] // 1, count = part[1] // 1, quality = part.Count > 2 and part[2] // 1}
    end)
end

--- Converts a table cell that was loaded as text: [[item, count], ...].
function Price.fromText(text)
    local price = {}
    for id, count in text:gmatch("%[(%d+),%s*(%d+)") do
        price[#price + 1] = {id = tonumber(id), count = tonumber(count)}
    end
    return price
end

--- Converts the records of a message.
function Price.fromRecords(items)
    return List.map(items, function(item)
        return {id = item.id, count = item.num, quality = item.quality > 0 and item.quality}
    end)
end

--- Merges entries with the same item and quality.
function Price.merge(price)
    local merged, byKey = {}, {}
    for _, part in ipairs(price) do
        local key = ("%s %s"):format(part.id, part.quality)
        if not byKey[key] then
            byKey[key] = {id = part.id, count = 0, quality = part.quality}
            merged[#merged + 1] = byKey[key]
        end
        byKey[key].count = byKey[key].count + part.count
    end
    return merged
end

--- Returns a short text: "🪙 800".
function Price.toText(price)
    local parts = {}
    for i, part in ipairs(price) do parts[i] = Items.iconCharacter(part.id) .. " " .. Text.number(part.count) end
    return table.concat(parts, "  ")
end

local function countedName(part)
    local name = Items.name(part.id)
    return part.count > 1 and Text.number(part.count) .. " × " .. name or name
end

--- Returns the names of all items: "2 × Bamboo Hat, Formless Jade".
function Price.toNames(price) return table.concat(List.map(price, countedName), Text.get "comma") end

--- Returns the name of a single item, or icons where names would not fit on a button.
function Price.toShortNames(price) return #price == 1 and countedName(price[1]) or Price.toText(price) end

local MaxNameBytes = 12  -- longest name that fits on a button with the text around it

--- Returns what the player lacks to pay the price, or nil.
function Price.shortageText(price)
    for _, part in ipairs(price) do
        local short = part.count - Items.countOwned(part.id)
        if short > 0 then
            local name = Items.name(part.id)
            return Text.get("short", Text.number(short), #name > MaxNameBytes and Items.iconCharacter(part.id) or name)
        end
    end
end

return Price
