-- Base of full-screen pages: a header with currencies, tabs, and a list. Most pages define only some of these fields:
--   title          text key
--   tabs()         texts of the tabs, or {label, dot}; nil without tabs
--   rows(tab)      rows for Widgets.fillRow. Rows with a `key` keep their place while the tab is open
--   values(tab)    values for Widgets.fillStat; nil for tabs that show something else
--   cells(tab)     items for Widgets.itemFields in a grid. For a different `cell` component define `showCell(cell, item)`
--   detail(entry)  detail of the selected row or cell, see showDetail. An entry with a `key` stays selected when the list changes
--   summary(tab)   detail for tabs without a selection
--   footer(tab, n) a line below the n entries: {text, actions}
--   stage          a stage of the lobby scene beside the list, with `card()` below it
--   refreshesEverySecond  true for pages with countdowns
--   currencies     ids of items at the top right
local Items = require "lib.items"
local List = require "lib.list"
local Screen = require "lib.screen"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local Page = Screen:new{currencies = {Items.Coins, Items.Stones}}
local CellGap, CellPitch = 16, 112
local CardMiddle = 216  -- UI units from the left edge

function Page:show(...)
    self.component = self.stage and "pages/StagePage"
        or (self.detail or self.summary) and "pages/GridPage" or "pages/ListPage"
    local isOpen = Screen.show(self, ...)
    if isOpen then self.lists:GetChild("list"):ScrollToItem(self.selectedIndex - 1) end
    return isOpen
end

--- Opens a tab, the first one by default, and selects the entry with this key, or the first one.
function Page:onOpen(tab, key)
    self.tab, self.selectedIndex, self.selectedKey, self.shownRows = tab or 1, 1, key, nil
    self.lists = self.ui:GetChild("lists")
    self.ui:GetChild("header.back").onClick:Add(function() self:close() end)
    for i, id in ipairs(self.currencies) do
        self.ui:GetChild("header.pill" .. i).onClick:Add(function() require("screens.shop"):show(Items.shopTab[id]) end)
    end
    local tabs = self.lists:GetChild("tabs")
    tabs.onChanged:Add(function()
        self.tab, self.selectedIndex, self.selectedKey, self.shownRows = tabs.selectedIndex + 1, 1, nil, nil
        self.lists:GetChild("list"):ScrollToItem(0)
        self:refresh()
    end)
    if self.refreshesEverySecond then self:every(1, function() self:scheduleRefresh() end) end
    if self.stage then self:every(0, function() Stage.moveTo(self.stage, UI.Root.notch + CardMiddle) end) end
end

function Page:onKey(key)
    if key == "Escape" and not Window.isOpen() then self:close() end
end

--- Places toasts on the stage or the header, so that they do not cover the list.
function Page:toastPosition()
    if self.stage then return UI.Root.notch + CardMiddle, 104 end
    return UI.Root.width / 2, 20
end

function Page:refresh()
    self.ui:Fill{header = {title = Text.get(self.title)}}
    for i, id in ipairs(self.currencies) do
        local ownedCount = Text.number(Items.countOwned(id))
        self.ui:Fill{header = {["pill" .. i] = {visible = true, icon = Items.icon(id), label = ownedCount}}}
    end
    local tabs = self.tabs and self:tabs() or {}
    local tabBar = self.lists:GetChild("tabs")
    tabBar.visible = #tabs > 0
    tabBar.items = tabs
    if #tabs > 0 then
        self.tab = math.min(self.tab, #tabs)  -- the last tab may have disappeared
        tabBar.selectedIndex = self.tab - 1
    end

    local entries, kind = self:entries()
    local footer = self.footer and self:footer(self.tab, #entries)
    local actions = footer and footer.actions or {}
    self.lists:Fill{
        footer = {visible = footer ~= nil, height = #actions > 0 and 64 or 48, note = footer and footer.text or ""},
        nothing = {visible = #entries == 0, text = Text.get("nothing")},
    }
    for i = 1, 2 do Widgets.fillButton(self.lists:GetChild("footer.action" .. i), actions[i]) end

    self:showEntries(entries, kind)
    if self.card then self:showCard(self:card()) end
end

--- Keeps rows in their place while the tab is open, so that a double tap cannot hit another row: new rows are added at the
--- end, and a row that has disappeared, such as that of a used-up pill, stays without its action.
function Page:keepPlaces(rows)
    local current = {}
    for _, row in ipairs(rows) do
        if row.key == nil then return rows end
        current[row.key] = row
    end
    local shown = List.map(self.shownRows, function(row)
        local new = current[row.key]
        current[row.key] = nil
        if new or row.isGone then return new or row end
        local count = row.item and row.item.count
        if row.action then row.action = {finishedText = Text.get(count and "used_up" or "done")} end
        if count then row.item.count = nil end
        row.isGone, row.text = true, nil  -- the text may be outdated, such as how many pills were taken
        return row
    end)
    self.shownRows = List.concat(shown, List.map(rows, function(row) return current[row.key] end))
    return self.shownRows
end

--- Returns the entries of the current tab and their kind: "values", "cells" or "rows".
function Page:entries()
    for _, kind in ipairs{"values", "cells", "rows"} do
        local entries = self[kind] and self[kind](self, self.tab)
        if entries then return kind == "rows" and self:keepPlaces(entries) or entries, kind end
    end
end

function Page:showEntries(entries, kind)
    local list = self.lists:GetChild("list")
    if self.detail then
        local index = self.selectedKey and List.findIndex(entries, function(entry) return entry.key == self.selectedKey end)
        self:select(entries, math.max(1, math.min(index or self.selectedIndex, #entries)))
    end
    if kind == "values" then
        Widgets.fillList(list, entries, Widgets.fillStat, {item = "ui://pages/StatCell", layout = "grid", gap = 8})
    elseif kind == "cells" then
        self:showCells(list, entries)
    else
        Widgets.fillList(list, entries, function(cell, row)
            Widgets.fillRow(cell, row)
            cell:Fill{chosen = self.detail ~= nil and row == entries[self.selectedIndex]}
        end, {item = "ui://common/ListRow", layout = "column", gap = 11})
    end
    if self.summary then return self:showDetail(self:summary(self.tab)) end
    if not self.detail then return end
    list.selectedIndex = self.selectedIndex - 1
    list.onClickItem:Set(function()
        self:select(entries, list.selectedIndex + 1)
        self:refresh()
    end)
    local chosen = entries[self.selectedIndex]
    self:showDetail(chosen and self:detail(chosen))
end

--- Shows items in a grid. Common cells fill the whole panel, so some of them are empty.
function Page:showCells(list, entries)
    local function fitting(length) return (length + CellGap) // CellPitch end
    local count = self.cell and 0 or (fitting(list.width) * fitting(list.height)) // 1
    Widgets.fillList(list, entries, function(cell, item)
        self:showCell(cell, item)
        cell.touchable = item ~= nil
    end, {item = self.cell or "ui://common/ItemCell", layout = "grid", gap = CellGap,
          numItems = math.max(#entries, count)})
end

function Page:showCell(cell, item) cell:Fill(Widgets.itemFields(item)) end

function Page:select(entries, index)
    self.selectedIndex, self.selectedKey = index, entries[index] and entries[index].key
end

--- Shows a detail: {item, name, kind, stars, values = {{label, number, change}}, text, rows, set = {name, text, items},
--- actions}
function Page:showDetail(detail)
    local view = self.ui:GetChild("detail")
    view:Fill{filled = detail ~= nil}
    if not detail then return end
    local item = Widgets.itemFields(detail.item)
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
        Widgets.fillList(view:GetChild("set.items"), detail.set.items, function(cell, piece)
            cell:Fill(Widgets.itemFields(piece))
            cell:Fill{icon = {alpha = piece.missing and 0.35 or 1, grey = piece.missing or false}}
        end)
    end
    local valueList = view:GetChild("values")
    -- Rows come first: their buttons must not move when the values change, nor need scrolling.
    valueList.parent:AddChildAt(valueList, #rows > 0 and valueList.parent.numChildren - 1 or 0)
    Widgets.fillList(valueList, values, Widgets.fillStat)
    Widgets.fillList(view:GetChild("rows"), rows, Widgets.fillRow)
    Widgets.fillList(view:GetChild("buttons"), actions, Widgets.fillButton)
end

--- Shows the card below the stage: {item, name, value, text, progress, left, right}
function Page:showCard(card)
    self.ui:Fill{card = {
        cell = Widgets.itemFields(card.item), title = card.name, value = card.value or "", effect = card.text or "",
        bar = card.progress or 0, left = card.left or "", right = card.right or "",
    }}
end

return Page
