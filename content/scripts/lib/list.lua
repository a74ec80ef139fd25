-- Lists and maps of the program as plain sequences.
local List = {}

--- Every item, or what `change(item, key)` makes of it; nothing where it gives nil.
function List.of(all, change)
    local items = {}
    for key, item in pairs(all or {}) do
        if change then item = change(item, key) end
        items[#items + 1] = item
    end
    return items
end

function List.join(...)
    local joined = {}
    for _, list in ipairs({...}) do table.move(list, 1, #list, #joined + 1, joined) end
    return joined
end

--- Where the first item stands for which `test(item)` holds; nil without one.
function List.find(list, test)
    for place, item in ipairs(list) do
        if test(item) then return place end
    end
end

return List
