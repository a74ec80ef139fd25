-- Fills the building blocks from what a screen wants to say.
local Errors = require "lib.error_handling"
local Items = require "lib.items"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Widgets = {}
local PushDelay = 0.12  -- seconds in which the news that follow a reply arrive
local isRequestPending = false  -- from a request until its news are here: the next one could rest on what they change

--- A cell for {id, count, quality, tag, dot}; `icon` stands for things that are no items. Nothing gives an empty cell.
function Widgets.itemFields(item)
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
local function requestKey(request)
    if type(request) ~= "table" then return tostring(request) end
    local words = {}
    for key, part in pairs(request) do words[#words + 1] = key .. "=" .. requestKey(part) end
    table.sort(words)
    return table.concat(words, " ")
end

--- Whether an action would be granted now.
function Widgets.isEnabled(action)
    return not (action.finishedText or action.reason or Price.shortageText(action.price or {}))
end

--- A button for {text, price, reason, request, onSuccess}: grey with the reason, or with what the player lacks of the price. What
--- it costs besides items is a `detail`. Where nothing is left to do, `finishedText` says so in place of the text.
--- `request` is a scene event with its arguments. In its place `message` is a message with its fields, and `onClick` a function.
--- `onSuccess(reply)` runs once the request was granted. With a `confirmation`, as Dialogs.confirm takes it, the player is asked first.
function Widgets.fillButton(button, action)
    button.visible = action ~= nil
    if not action then return end
    if action.finishedText then
        button:Fill{text = action.finishedText, icon = "", detail = "", reason = "", waiting = false}
        button.enabled = false
        return
    end
    local price = action.price or {}
    local request = requestKey(action.request or action.message)
    if button.data ~= request then button.waiting = false end  -- it was another one's, whose reply is still on its way
    button.data = request
    button:Fill{
        text = action.text,
        icon = #price == 1 and Items.icon(price[1].id) or "",
        detail = action.detail or #price == 1 and Text.number(price[1].count) or Price.toText(price),
        reason = action.reason or Price.shortageText(price) or "",
    }
    local function send()
        if isRequestPending then return end
        isRequestPending, button.waiting = true, true
        local function enableAgain()
            isRequestPending = false
            if not IsNull(button) and button.data == request then button.waiting = false end
        end
        local function onReply(reply)
            if not reply or (reply.result or 0) ~= 0 then return enableAgain() end
            Timer.after(PushDelay, function()  -- not before the player sees what it has changed
                enableAgain()  -- first: a page that fails to draw itself must not keep the buttons of all others
                Screen.refreshTop()
            end)
            if action.onSuccess then action.onSuccess(reply) end
        end
        Errors.try(function()
            if action.message then
                Server.sendMessage(action.message[1], action.message[2], onReply)
            else
                Server.request(action.request[1], {table.unpack(action.request, 2)}, onReply)
            end
        end, enableAgain)
    end
    button.onClick:Set(function()
        if action.onClick then return action.onClick() end
        if not action.confirmation then return send() end
        local question = {yes = action.text, onYes = send}
        for key, value in pairs(action.confirmation) do question[key] = value end
        require("lib.dialogs").confirm(question)
    end)
end

--- One cell for each of the things, shown by `show(cell, thing)`. The list may get other fields with them.
function Widgets.fillList(list, things, show, fields)
    fields = fields or {}
    fields.itemRenderer = function(index, cell) show(cell, things[index + 1]) end
    fields.numItems = fields.numItems or #things
    list:Fill(fields)
end

--- One thing that something takes, and how many the player has.
local function costFields(part)
    if not part then return {icon = "", label = ""} end
    local held = Items.countOwned(part.id)
    return {icon = Items.icon(part.id), label = Text.number(held) .. "/" .. Text.number(part.count),
            short = held < part.count and "yes" or "no"}
end

--- A row for {item, name, text, needs, action, click}.
function Widgets.fillRow(cell, row)
    local item = Widgets.itemFields(row.item)
    cell:Fill{cell = item, quality = item.quality, title = row.name, effect = row.text or "",
              need1 = costFields(row.needs and row.needs[1]), need2 = costFields(row.needs and row.needs[2])}
    Widgets.fillButton(cell:GetChild("buy"), row.action)
    local picture = cell:GetChild("cell")
    picture.touchable = row.click ~= nil  -- else a touch means the row
    picture.onClick:Set(row.click)
end

--- Rows that list what something gives.
function Widgets.rewardRows(price)
    local rows = {}
    for i, part in ipairs(price) do
        rows[i] = {item = {id = part.id, quality = part.quality}, name = Items.name(part.id),
                   text = "× " .. Text.number(part.count)}
    end
    return rows
end

--- A line for {label, number, change}.
function Widgets.fillStat(cell, value)
    cell:Fill{label = value[1], number = value[2] or "", change = value[3] or ""}
end

return Widgets
