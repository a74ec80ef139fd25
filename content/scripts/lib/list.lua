-- Lists and maps of the program as plain sequences.
local List = {}

--- Every item, or what `transform(item, key)` makes of it; nothing where it gives nil.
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

--- Where the first item stands for which `test(item)` holds; nil without one.
function List.findIndex(list, test)
    for place, item in ipairs(list) do
        if test(item) then return place end
    end
end

return List
