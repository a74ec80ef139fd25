-- Fills common UI components with data.
local Errors = require "lib.error_handling"
local Items = require "lib.items"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Widgets = {}
local PushDelay = 0.12  -- seconds after a reply in which its pushes arrive
-- True from a request until its pushes have arrived: the next request may depend on them.
local isRequestPending = false

--- Returns the fields of a cell for {id, count, quality, tag, dot}. `icon` replaces the icon for things that are no
--- items. Nil gives an empty cell.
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

--- Returns a text that identifies a request: equal requests have equal keys.
local function requestKey(request)
    if type(request) ~= "table" then return tostring(request) end
    local parts = {}
    for key, part in pairs(request) do parts[#parts + 1] = key .. "=" .. requestKey(part) end
    table.sort(parts)
    return table.concat(parts, " ")
end

--- Returns whether the player can use an action now.
function Widgets.isEnabled(action)
    return not (action.finishedText or action.reason or Price.shortageText(action.price or {}))
end

--- Shows an action on a button: {text, price, reason, request, onSuccess}. Nil hides the button.
---   reason        disables the button and is shown on it. A price that the player cannot pay does the same
---   detail        shown instead of the price, for example for costs that are not items
---   finishedText  replaces `text` when nothing is left to do
---   request       a scene event with its arguments. Alternatives: `message`, a message with its fields; `onClick`, a function
---   onSuccess     receives the reply if the request was granted
---   confirmation  a question for Dialogs.confirm, asked before the request is sent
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
    -- The button showed another action, whose reply is still pending.
    if button.data ~= request then button.waiting = false end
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
            Timer.after(PushDelay, function()  -- refresh only after the pushes have arrived
                enableAgain()  -- first, because an error in the refresh must not disable all buttons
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

--- Fills a list: calls `show(cell, entry)` for each of the entries. `fields` are further fields of the list.
function Widgets.fillList(list, entries, show, fields)
    fields = fields or {}
    fields.itemRenderer = function(index, cell) show(cell, entries[index + 1]) end
    fields.numItems = fields.numItems or #entries
    list:Fill(fields)
end

--- Returns the fields for an item that something costs, and how many the player has.
local function costFields(part)
    if not part then return {icon = "", label = ""} end
    local ownedCount = Items.countOwned(part.id)
    return {icon = Items.icon(part.id), label = Text.number(ownedCount) .. "/" .. Text.number(part.count),
            short = ownedCount < part.count and "yes" or "no"}
end

-- The fields of a row. lib.page uses `key` and `isGone`; `data` is for the page that has created the row.
local rowFields = {item = true, name = true, text = true, needs = true, action = true, click = true,
                   key = true, isGone = true, data = true}

--- Fills a row: {item, name, text, needs, action, click}. `needs` are up to two items that the action costs besides its price;
--- `click` runs when the player clicks the item.
function Widgets.fillRow(cell, row)
    for field in pairs(row) do
        if not rowFields[field] then error(("the row %q has an unknown field, %s"):format(row.name, field)) end
    end
    local item = Widgets.itemFields(row.item)
    cell:Fill{cell = item, quality = item.quality, title = row.name, effect = row.text or "",
              need1 = costFields(row.needs and row.needs[1]), need2 = costFields(row.needs and row.needs[2])}
    Widgets.fillButton(cell:GetChild("buy"), row.action)
    local icon = cell:GetChild("cell")
    icon.touchable = row.click ~= nil  -- otherwise touches select the row
    icon.onClick:Set(row.click)
end

--- Returns rows that list the items of a reward.
function Widgets.rewardRows(price)
    local rows = {}
    for i, part in ipairs(price) do
        rows[i] = {item = {id = part.id, quality = part.quality}, name = Items.name(part.id),
                   text = "× " .. Text.number(part.count)}
    end
    return rows
end

--- Fills a line with an attribute: {label, number, change}.
function Widgets.fillStat(cell, value)
    cell:Fill{label = value[1], number = value[2] or "", change = value[3] or ""}
end

return Widgets
