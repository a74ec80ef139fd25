-- Prices and rewards: sequences of {id, count, quality}.
local Items = require "lib.items"
local List = require "lib.list"
local Text = require "lib.text"

local Price = {}

--- From a cell of the tables, [[item, count], ...].
function Price.fromCell(cell)
    return List.map(cell, function(part)
        return {id = part[0] // 1, count = part[1] // 1, quality = part.Count > 2 and part[2] // 1}
    end)
end

--- The same from a cell that is kept as text.
function Price.fromText(text)
    local price = {}
    for id, count in text:gmatch("%[(%d+),%s*(%d+)") do
        price[#price + 1] = {id = tonumber(id), count = tonumber(count)}
    end
    return price
end

--- From the records of a message.
function Price.fromRecords(items)
    return List.map(items, function(item)
        return {id = item.id, count = item.num, quality = item.quality > 0 and item.quality}
    end)
end

--- Each kind of thing once, with all that there is of it.
function Price.merge(price)
    local all, known = {}, {}
    for _, part in ipairs(price) do
        local kind = ("%s %s"):format(part.id, part.quality)
        if not known[kind] then
            known[kind] = {id = part.id, count = 0, quality = part.quality}
            all[#all + 1] = known[kind]
        end
        known[kind].count = known[kind].count + part.count
    end
    return all
end

--- "🪙 800"
function Price.toText(price)
    local parts = {}
    for i, part in ipairs(price) do parts[i] = Items.iconCharacter(part.id) .. " " .. Text.number(part.count) end
    return table.concat(parts, "  ")
end

local MaxNameBytes = 12  -- bytes that fit onto a button, with the words around it

--- What the player lacks for it, in words; nil when he can pay.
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
