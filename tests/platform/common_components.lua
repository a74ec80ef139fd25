-- Shows each component of the package `common` as a screen would use it. Returns the screen.
local screen = UI.Component()
UI.Root:AddChild(screen)
screen:MakeFullScreen()

local function put(name, x, y, values, width, height)
    local element = UI.Package.Create("common", name)
    screen:AddChild(element)
    element.name = name .. screen.numChildren
    if width then element:SetSize(width, height or element.height) end
    if values then element:Fill(values) end
    element:SetPlace(x, y)
    return element
end

local icons = {"🪨", "🌿", "🪷", "📿", "🗡", "🐉"}
for i, icon in ipairs(icons) do
    put("ItemCell", 24 + (i - 1) * 108, 40,
        {quality = tostring(i - 1), icon = "glyph://" .. icon, count = i < 4 and 12 or "+3", selected = i == 5, dot = i == 3,
         tag = i == 5 and (LANGUAGE == "en" and "On" or "已穿") or ""})
end
put("ItemCell", 672, 40)
put("SmallCell", 780, 40, {quality = "3", icon = "ui://common/PillIcon#3", count = 4}, 64, 64)
put("TinyCell", 780, 116, {quality = "4", icon = "glyph://🗡"})

local text = LANGUAGE == "en"
    and {"Enhance", "8 shards short", "Enter Realm", "All", "Gear", "Pills", "Quests", "Farm", "Relics", "Made 2 Vigour Pills",
         "Reset Flowing Cloud?", "Its level returns to 0 and you get 80% of the materials back.", "Reset", "Spirit Pill",
         "Cultivation +500", "Brew"}
    or {"强化", "还差 8 碎片", "进入秘境", "全部", "装备", "丹药", "任务", "灵田", "法宝", "炼成 养元丹 ×2", "重置流云剑？",
        "强化等级归零，返还八成材料。", "重置", "聚灵丹", "修为 +500", "炼制"}

local price = {text = text[1], icon = "glyph://🪙", detail = "3,200"}
put("PriceButton", 24, 206, price)
put("PriceButton", 208, 206, price):GetController("state").selectedPage = "pressed"
put("PriceButton", 392, 206, {text = text[1], icon = "glyph://🪙", detail = "3,200", reason = text[2]})
local waiting = put("PriceButton", 576, 206, price)
waiting.waiting = true

put("MainButton", 24, 316, {text = text[3], icon = "glyph://⚡", detail = 6})
put("Button", 312, 332, nil, 168).text = "OK"
put("PlainButton", 496, 332, nil, 168).text = "Cancel"
local tabs = put("TabBar", 24, 450, {items = {text[4], text[5], text[6]}, selectedIndex = 0})
tabs:GetCell(2):Fill{dot = true}
put("CurrencyPill", 448, 454, {icon = "glyph://🪙", label = "128,460"})
put("Bar", 628, 460, {value = 0.6}, 132)
put("Bar", 628, 480, {value = 0.4, color = "gold"}, 132, 14)
put("LobbyEntry", 30, 524, {icon = "glyph://📜", label = text[7], badge = 3})
put("LobbyEntry", 126, 524, {icon = "glyph://🌱", label = text[8], dot = true})
put("LobbyEntry", 222, 524, {icon = "glyph://🔮", label = text[9], enabled = false})
put("Portrait", 324, 528, nil, 64, 64)
put("Toast", 440, 536, {icon = "glyph://🎉", label = text[10]})
put("Dialog", 776, 316, {icon = "glyph://🔥", title = text[11], body = text[12], main = text[13]})
put("ListRow", 776, 608, {quality = "2", cell = {icon = "ui://common/PillIcon#2"}, title = text[14], effect = text[15],
                          buy = {text = text[16], icon = "glyph://🪙", detail = "800"}}, 480)
put("LobbyBar", 24, 624, {items = {{icon = "glyph://🥋", label = text[1]}, {icon = "glyph://🎒", label = text[5], badge = 2},
                               {icon = "glyph://🛍", label = text[6], dot = true}}}, 304)
for i, icon in ipairs{"🗡", "⚡", "🔒"} do
    local ratio = i == 2 and 0.62 or 0
    put("SkillSlot", 872 + 84 * i, 44, {icon = "glyph://" .. icon, level = 5 - i, cooldown = {from = 1 - ratio, sweep = ratio},
                                       seconds = i == 2 and 3 or "", enabled = i < 3})
end
return screen
