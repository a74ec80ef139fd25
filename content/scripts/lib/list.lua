-- Converts lists and maps of the program to Lua sequences.
local List = {}

--- Returns `transform(item, key)` for every item, without nil results. Without `transform` it copies the items. The key of the
--- first item is 0 in a list of the program and 1 in a Lua sequence.
function List.map(items, transform)
    local mapped = {}
    for key, item in pairs(items or {}) do
        if transform then item = transform(item, key) end
        mapped[#mapped + 1] = item
    end
    return mapped
end

function List.concat(...)
    local joined = {}
    for _, list in ipairs({...}) do table.move(list, 1, #list, #joined + 1, joined) end
    return joined
end

--- Returns the index of the first item for which `test(item)` is true, or nil.
function List.findIndex(list, test)
    for index, item in ipairs(list) do
        if test(item) then return index end
    end
end

return List
