-- Fills the building blocks from what a screen wants to say.
local Items = require "lib.items"
local Price = require "lib.price"
local Rescue = require "lib.rescue"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Kit = {}
local Settling = 0.12  -- seconds in which the news that follow a reply arrive
local isBusy = false  -- from a request until its news are here: the next one could rest on what they change

--- A cell for {id, count, quality, tag, dot}; `icon` stands for things that are no items. Nothing gives an empty cell.
function Kit.item(item)
    if not item then return {quality = "none", icon = "", count = "", tag = "", dot = false} end
    return {
        icon = item.icon or Items.icon(item.id),
        quality = ("%d"):format(item.quality or item.id and Items.quality(item.id) or 0),
        count = type(item.count) == "number" and Text.number(item.count) or item.count or "",
        tag = item.tag or "",
        dot = item.dot or false,
    }
end

--- What a request says, as one text: the same for the same request.
local function wordsOf(request)
    if type(request) ~= "table" then return tostring(request) end
    local words = {}
    for key, part in pairs(request) do words[#words + 1] = key .. "=" .. wordsOf(part) end
    table.sort(words)
    return table.concat(words, " ")
end

--- Whether an action would be granted now.
function Kit.isOpen(action)
    return not (action.over or action.reason or Price.missing(action.price or {}))
end

--- A button for {text, price, reason, ask, done}: grey with the reason, or with what the player lacks of the price. What
--- it costs besides items is a `detail`. Where nothing is left to do, `over` says so in place of the text.
--- `ask` is a scene event with its arguments. In its place `send` is a message with its fields, and `act` a function.
--- `done(reply)` runs once the request was granted. With a `question`, as Notice.ask takes it, the player is asked first.
function Kit.button(button, action)
    button.visible = action ~= nil
    if not action then return end
    if action.over then
        button:Fill{text = action.over, icon = "", detail = "", reason = "", waiting = false}
        button.enabled = false
        return
    end
    local price = action.price or {}
    local request = wordsOf(action.ask or action.send)
    if button.data ~= request then button.waiting = false end  -- it was another one's, whose reply is still on its way
    button.data = request
    button:Fill{
        text = action.text,
        icon = #price == 1 and Items.icon(price[1].id) or "",
        detail = action.detail or #price == 1 and Text.number(price[1].count) or Price.text(price),
        reason = action.reason or Price.missing(price) or "",
    }
    local function send()
        if isBusy then return end
        isBusy, button.waiting = true, true
        local function release()
            isBusy = false
            if not IsNull(button) and button.data == request then button.waiting = false end
        end
        local function answered(reply)
            if not reply or (reply.result or 0) ~= 0 then return release() end
            Timer.after(Settling, function()  -- not before the player sees what it has changed
                release()  -- first: a page that fails to draw itself must not keep the buttons of all others
                Screen.refreshSeen()
            end)
            if action.done then action.done(reply) end
        end
        Rescue.try(function()
            if action.send then
                Server.send(action.send[1], action.send[2], answered)
            else
                Server.ask(action.ask[1], {table.unpack(action.ask, 2)}, answered)
            end
        end, release)
    end
    button.onClick:Set(function()
        if action.act then return action.act() end
        if not action.question then return send() end
        local question = {yes = action.text, act = send}
        for key, value in pairs(action.question) do question[key] = value end
        require("lib.notice").ask(question)
    end)
end

--- One cell for each of the things, shown by `show(cell, thing)`. The list may get other fields with them.
function Kit.list(list, things, show, fields)
    fields = fields or {}
    fields.itemRenderer = function(index, cell) show(cell, things[index + 1]) end
    fields.numItems = fields.numItems or #things
    list:Fill(fields)
end

--- One thing that something takes, and how many the player has.
local function need(part)
    if not part then return {icon = "", label = ""} end
    local held = Items.held(part.id)
    return {icon = Items.icon(part.id), label = Text.number(held) .. "/" .. Text.number(part.count),
            short = held < part.count and "yes" or "no"}
end

--- A row for {item, name, text, needs, action, click}.
function Kit.row(cell, row)
    local item = Kit.item(row.item)
    cell:Fill{cell = item, quality = item.quality, title = row.name, effect = row.text or "",
              need1 = need(row.needs and row.needs[1]), need2 = need(row.needs and row.needs[2])}
    Kit.button(cell:GetChild("buy"), row.action)
    local picture = cell:GetChild("cell")
    picture.touchable = row.click ~= nil  -- else a touch means the row
    picture.onClick:Set(row.click)
end

--- Rows that list what something gives.
function Kit.contents(price)
    local rows = {}
    for i, part in ipairs(price) do
        rows[i] = {item = {id = part.id, quality = part.quality}, name = Items.name(part.id),
                   text = "× " .. Text.number(part.count)}
    end
    return rows
end

--- A line for {label, number, change}.
function Kit.value(cell, value)
    cell:Fill{label = value[1], number = value[2] or "", change = value[3] or ""}
end

return Kit
