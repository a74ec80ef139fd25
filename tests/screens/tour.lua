-- A player's way through all screens. Whatever it yields is the name of a moment: there the picture is taken.
local Patience = 1500  -- frames

local function wait(what, condition)
    for _ = 1, Patience do
        local found = condition()
        if found then return found end
        coroutine.yield()
    end
    error("it never comes: " .. what)
end

--- The topmost thing of this name that can be seen.
local function find(path)
    for i = UI.Root.numChildren - 1, 0, -1 do
        local screen = UI.Root:GetChildAt(i)
        local isWindow, content = pcall(function() return screen.contentPane end)
        local found = screen.visible and (isWindow and content or screen):GetChild(path)
        if found and found.visible then return found end
    end
end

local function click(path)
    local button = wait(path, function() return find(path) end)
    wait(path .. " cannot be touched", function() return button:Click() end)
end

--- Opens a page from the lobby and takes a picture of each of its tabs.
local function visit(place)
    click(place)
    wait(place, function() return find("header") end)
    local tabs = find("lists"):GetChild("tabs")
    coroutine.yield(place)
    for tab = 1, tabs.visible and tabs.numItems - 1 or 0 do
        tabs:GetCell(tab):Click()
        coroutine.yield(place .. "-" .. tab + 1)
    end
    click "header.back"
end

return function()
    local shot = coroutine.yield
    wait("sign-in", function() return find("enter") end)
    shot "sign-in"
    click "enter"
    wait("form", function() return find("field1") end)
    if find("field2") then
        shot "register"
        find("field1").text = "王小明"
        find("field2").text = "110101199003070011"
        click "yes"
        wait("nickname", function() return find("field1") and not find("field2") end)
    end
    find("field1").text = "Qinglan"
    shot "nickname"
    click "yes"
    wait("lobby", function() return find("places") end)
    shot "lobby"
    for _, place in ipairs{"bag", "heroes", "gear", "mail", "settings", "tasks", "sign", "seven", "alchemy", "farm", "relics", "wishes", "shop", "realms"} do
        visit(place)
    end
end
