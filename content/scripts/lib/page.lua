-- Pages: a header, tabs, and a list of rows or a grid of cells. Most of them differ in nothing but what they list, so
-- that is what a page says:
--   title             the name of its words
--   tabs()            words above the list, nothing without tabs
--   rows(tab)         what Kit.row takes, or
--   cells(tab)        what Kit.item takes, with anything else that `detail(cell)` wants to know of the chosen one
--   foot(tab)         a line below: {text, action}
--   stage             a stage of the scene beside the list, with what `card()` says below it
local Items = require "lib.items"
local Kit = require "lib.kit"
local Screen = require "lib.screen"
local Stage = require "lib.stage"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Page = Screen:extend{}
local purse = {2, 1}  -- coins and stones

function Page.new(page)
    page.events = page.events or {}
    for _, event in ipairs{"UpdatePlayerData", "RefreshPackage"} do table.insert(page.events, event) end
    return setmetatable(page, Page)
end

function Page:show(...)
    self.component = self.stage and "pages/StagePage" or self.cells and "pages/GridPage" or "pages/ListPage"
    Screen.show(self, ...)
end

--- `tab` counts from 1.
function Page:open(tab)
    self.tab, self.chosen = tab or 1, 1
    self.lists = self.ui:GetChild("lists")
    self.ui:Fill{header = {title = Text.say(self.title)}}
    self.ui:GetChild("header.back").onClick:Add(function() self:close() end)
    local tabs = self.lists:GetChild("tabs")
    tabs.onChanged:Add(function()
        self.tab, self.chosen = tabs.selectedIndex + 1, 1
        self.lists:GetChild("list"):ScrollToItem(0)
        self:refresh()
    end)
    if self.everySecond then self.timer = Timer.every(1, function() self:refresh() end) end
    Stage.show(self.stage)
end

function Page:close()
    Timer.stop(self.timer)
    self.timer = nil
    Screen.close(self)
    Stage.show("island")
end

function Page:refresh()
    for i, id in ipairs(purse) do
        self.ui:Fill{header = {["pill" .. i] = {visible = true, icon = Items.icon(id), label = Text.number(Items.held(id))}}}
    end
    local tabs = self.tabs and self:tabs() or {}
    local tabBar = self.lists:GetChild("tabs")
    tabBar.visible = #tabs > 0
    tabBar.items = tabs
    if #tabs > 0 then tabBar.selectedIndex = self.tab - 1 end

    local things = (self.cells or self.rows)(self, self.tab)
    if self.cells then
        self:showCells(things)
    else
        Kit.list(self.lists:GetChild("list"), things, Kit.row)
    end
    self.lists:Fill{nothing = {visible = #things == 0, text = Text.say("nothing")}}

    local foot = self.foot and self:foot(self.tab)
    self.lists:Fill{foot = {visible = foot ~= nil, note = foot and foot.text or ""}}
    Kit.button(self.lists:GetChild("foot.action"), foot and foot.action)
    if self.card then self:showCard(self:card()) end
end

function Page:showCells(cells)
    self.chosen = math.min(self.chosen, #cells)
    local list = self.lists:GetChild("list")
    Kit.list(list, cells, function(cell, item) cell:Fill(Kit.item(item)) end)
    list.selectedIndex = self.chosen - 1
    list.onClickItem:Set(function()
        self.chosen = list.selectedIndex + 1
        self:refresh()
    end)
    self:showDetail(cells[self.chosen] and self:detail(cells[self.chosen]))
end

--- {item, name, kind, stars, values = {{label, number, change}}, text, actions}
function Page:showDetail(detail)
    local view = self.ui:GetChild("detail")
    view.visible = detail ~= nil
    if not detail then return end
    local item = Kit.item(detail.item)
    local values, actions = detail.values or {}, detail.actions or {}
    view:Fill{
        cell = item, quality = item.quality, name = detail.name, kind = detail.kind or "",
        stars = ("⭐"):rep(detail.stars or 0), text = detail.text or "",
        values = {visible = #values > 0, height = 34 * #values + 14},
        buttons = {visible = #actions > 0, height = (#actions + 1) // 2 * 76 - 12},
    }
    Kit.list(view:GetChild("values"), values, function(cell, value)
        cell:Fill{label = value[1], number = value[2] or "", change = value[3] or ""}
    end)
    Kit.list(view:GetChild("buttons"), actions, Kit.button)
end

--- {item, name, value, text, progress, left, right}
function Page:showCard(card)
    self.ui:Fill{card = {cell = Kit.item(card.item), name = card.name, value = card.value or "", text = card.text or "",
                         bar = card.progress or 0, left = card.left or "", right = card.right or ""}}
end

return Page
