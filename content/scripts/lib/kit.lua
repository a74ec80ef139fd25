-- Fills the building blocks from what a screen wants to say.
local Items = require "lib.items"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Kit = {}

--- A cell for {id, count, quality, tag, dot}; `icon` stands for things that are no items.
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

--- A button for {text, price, reason, ask, act, done}: grey with the reason, or with what the player lacks of the price.
--- `ask` is a scene event with its arguments, `send` a message with its fields; `done` hears of a granted one.
function Kit.button(button, action)
    button.visible = action ~= nil
    if not action then return end
    button:Fill{
        text = action.text,
        detail = action.price and Price.text(action.price) or "",
        reason = action.reason or action.price and Price.missing(action.price) or "",
    }
    button.onClick:Set(function()
        if action.act then return action.act() end
        button.waiting = true
        local function answered(reply)
            if not IsNull(button) then button.waiting = false end
            if reply and (reply.result or 0) == 0 and action.done then action.done(reply) end
        end
        if action.send then
            Server.send(action.send[1], action.send[2], answered)
        else
            Server.ask(action.ask[1], {table.unpack(action.ask, 2)}, answered)
        end
    end)
end

--- One cell for each of the things, shown by `show(cell, thing)`.
function Kit.list(list, things, show)
    list.itemRenderer = function(index, cell) show(cell, things[index + 1]) end
    list.numItems = #things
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
    cell:Fill{cell = item, quality = item.quality, name = row.name, effect = row.text or "",
              need1 = need(row.needs and row.needs[1]), need2 = need(row.needs and row.needs[2])}
    Kit.button(cell:GetChild("buy"), row.action)
    cell:GetChild("cell").onClick:Set(row.click)
end

return Kit
