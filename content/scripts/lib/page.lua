-- Pages: a header, tabs, and below them what a tab shows. Most of them differ in nothing but what they list, so that is
-- what a page says:
--   title          the name of its words
--   tabs()         words above the list, or {label, dot}; nothing without tabs
--   rows(tab)      what Kit.row takes. Those with a `key` keep their places while the player looks on
--   values(tab)    what Kit.value takes, for the tabs where it gives something
--   cells(tab)     the same with what Kit.item takes, in a grid. Where they need a `cell` of their own, `showCell(cell, item)`
--                  fills it.
--   detail(thing)  tells more about the chosen row or cell; its `key` finds it again in a list that has changed
--   summary(tab)   stands there instead where nothing can be chosen
--   foot(tab, n)   a line below the n things: {text, actions}
--   stage          a stage of the scene beside the list, with what `card()` says below it
--   everySecond    true where times run down
--   purse          the items at the top right, each with the tab of the shop that sells it
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Screen = require "lib.screen"
local Text = require "lib.text"
local Window = require "lib.window"

local Page = Screen:new{purse = {{id = 2, tab = 5}, {id = 1, tab = 6}}}  -- coins and stones
local CellGap, CellPitch = 16, 112

function Page:show(...)
    self.component = self.stage and "pages/StagePage"
        or (self.detail or self.summary) and "pages/GridPage" or "pages/ListPage"
    return Screen.show(self, ...)
end

--- `tab` counts from 1. The thing with this key is chosen, else the first one.
function Page:open(tab, key)
    self.tab, self.place, self.key, self.order = tab or 1, 1, key, nil
    self.lists = self.ui:GetChild("lists")
    self.ui:GetChild("header.back").onClick:Add(function() self:close() end)
    for i, part in ipairs(self.purse) do
        self.ui:GetChild("header.pill" .. i).onClick:Add(function() require("screens.shop"):show(part.tab) end)
    end
    local tabs = self.lists:GetChild("tabs")
    tabs.onChanged:Add(function()
        self.tab, self.place, self.key, self.order = tabs.selectedIndex + 1, 1, nil, nil
        self.lists:GetChild("list"):ScrollToItem(0)
        self:refresh()
    end)
    if self.everySecond then self:every(1, function() self:changed() end) end
end

function Page:press(key)
    if key == "Escape" and not Window.isOpen() then self:close() end
end

--- Over the stage, or in the header.
function Page:newsPlace()
    if self.stage then return UI.Root.notch + 216, 104 end
    return UI.Root.width / 2, 20
end

function Page:refresh()
    self.ui:Fill{header = {title = Text.say(self.title)}}
    for i, part in ipairs(self.purse) do
        local held = Text.number(Items.held(part.id))
        self.ui:Fill{header = {["pill" .. i] = {visible = true, icon = Items.icon(part.id), label = held}}}
    end
    local tabs = self.tabs and self:tabs() or {}
    local tabBar = self.lists:GetChild("tabs")
    tabBar.visible = #tabs > 0
    tabBar.items = tabs
    if #tabs > 0 then tabBar.selectedIndex = self.tab - 1 end

    local things, kind = self:things()
    local foot = self.foot and self:foot(self.tab, #things)
    local actions = foot and foot.actions or {}
    self.lists:Fill{
        foot = {visible = foot ~= nil, height = #actions > 0 and 64 or 48, note = foot and foot.text or ""},
        nothing = {visible = #things == 0, text = Text.say("nothing")},
    }
    for i = 1, 2 do Kit.button(self.lists:GetChild("foot.action" .. i), actions[i]) end

    self:showThings(things, kind)
    if self.card then self:showCard(self:card()) end
end

--- In the order in which they were first seen, new ones last: none slides under a finger that presses twice.
function Page:settled(rows)
    local order = self.order or {last = 0}
    self.order = order
    for _, row in ipairs(rows) do
        if row.key == nil then return rows end
        if not order[row.key] then order.last, order[row.key] = order.last + 1, order.last + 1 end
    end
    table.sort(rows, function(a, b) return order[a.key] < order[b.key] end)
    return rows
end

--- What the tab lists, and in which form.
function Page:things()
    for _, kind in ipairs{"values", "cells", "rows"} do
        local things = self[kind] and self[kind](self, self.tab)
        if things then return kind == "rows" and self:settled(things) or things, kind end
    end
end

function Page:showThings(things, kind)
    local list = self.lists:GetChild("list")
    if self.detail then
        local place = self.key and List.find(things, function(thing) return thing.key == self.key end) or self.place
        self:choose(things, math.max(1, math.min(place, #things)))
    end
    if kind == "values" then
        Kit.list(list, things, Kit.value, {item = "ui://pages/Value", layout = "grid", gap = 8})
    elseif kind == "cells" then
        self:showCells(list, things)
    else
        Kit.list(list, things, function(cell, row)
            Kit.row(cell, row)
            cell:Fill{chosen = self.detail ~= nil and row == things[self.place]}
        end, {item = "ui://common/ListRow", layout = "column", gap = 11})
    end
    if self.summary then return self:showDetail(self:summary(self.tab)) end
    if not self.detail then return end
    list.selectedIndex = self.place - 1
    list.onClickItem:Set(function()
        self:choose(things, list.selectedIndex + 1)
        self:refresh()
    end)
    local chosen = things[self.place]
    self:showDetail(chosen and self:detail(chosen))
end

--- Common cells fill the panel: those without a thing are empty.
function Page:showCells(list, things)
    local function fitting(length) return (length + CellGap) // CellPitch end
    local count = self.cell and 0 or (fitting(list.width) * fitting(list.height)) // 1
    Kit.list(list, things, function(cell, item)
        self:showCell(cell, item)
        cell.touchable = item ~= nil
    end, {item = self.cell or "ui://common/ItemCell", layout = "grid", gap = CellGap,
          numItems = math.max(#things, count)})
end

function Page:showCell(cell, item) cell:Fill(Kit.item(item)) end

function Page:choose(things, place)
    self.place, self.key = place, things[place] and things[place].key
end

--- {item, name, kind, stars, values = {{label, number, change}}, text, rows, set = {name, text, items}, actions}
function Page:showDetail(detail)
    local view = self.ui:GetChild("detail")
    view:Fill{filled = detail ~= nil}
    if not detail then return end
    local item = Kit.item(detail.item)
    local values, rows, actions = detail.values or {}, detail.rows or {}, detail.actions or {}
    view:Fill{
        cell = item, quality = item.quality, title = detail.name, kind = detail.kind or "",
        stars = {visible = detail.stars ~= nil, level = detail.stars or 0}, body = detail.text or "",
        values = {visible = #values > 0, height = 34 * #values + 12},
        rows = {visible = #rows > 0, height = 76 * #rows - 8},
        set = {visible = detail.set ~= nil},
        buttons = {visible = #actions > 0, height = (#actions + 1) // 2 * 76 - 12},
    }
    if detail.set then
        view:Fill{set = {title = detail.set.name, effect = detail.set.text}}
        Kit.list(view:GetChild("set.items"), detail.set.items, function(cell, piece)
            cell:Fill(Kit.item(piece))
            cell:Fill{icon = {alpha = piece.missing and 0.35 or 1, grey = piece.missing or false}}
        end)
    end
    Kit.list(view:GetChild("values"), values, Kit.value)
    Kit.list(view:GetChild("rows"), rows, Kit.row)
    Kit.list(view:GetChild("buttons"), actions, Kit.button)
end

--- {item, name, value, text, progress, left, right}
function Page:showCard(card)
    self.ui:Fill{card = {
        cell = Kit.item(card.item), title = card.name, value = card.value or "", effect = card.text or "",
        bar = card.progress or 0, left = card.left or "", right = card.right or "",
    }}
end

return Page
