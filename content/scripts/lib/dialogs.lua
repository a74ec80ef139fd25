-- Toasts, messages, confirmations, forms and reward windows. They open above any screen.
local Items = require "lib.items"
local List = require "lib.list"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local Dialogs = {}
local ToastSeconds = 2
local RewardColumns, MaxRewardRows = 5, 2  -- further rows scroll
local Margin = 24
local MaxToastWidth = 720  -- UI units
local RewardSound = 20
local toast

--- Moves the toast to where it covers nothing important on the top screen.
local function placeToast()
    if not toast or IsNull(toast) then return end
    local middle, top = Screen.currentToastPosition()
    toast:SetPlace(math.max(Margin, middle - toast.width / 2), top)
end
Screen.onTopChanged = placeToast

function Dialogs.toast(text, icon, seconds)
    if toast and not IsNull(toast) then toast:Dispose() end
    local shown = UI.Package.Create("common", "Toast")
    toast = shown
    UI.Root:AddChild(shown)
    shown:Fill{label = text, icon = icon or ""}
    local label = shown:GetChild("label")
    if label.width > MaxToastWidth then
        local above = shown.height - label.height
        label.growsWidth = false
        label.width = MaxToastWidth
        label.wraps = true
        shown.height = label.height + above
    end
    placeToast()
    shown:Play("in")
    Timer.after(seconds or ToastSeconds, function()
        if IsNull(shown) then return end
        shown:Play("out", function() shown:Dispose() end)
    end)
end

--- Opens a dialog with a main button and an optional plain one, each {text, onClick}. Enter and Escape click the main
--- one.
local function openDialog(question, main, plain)
    local press = Window.clickAction "main"
    local window, dialog = Window.open("common/Dialog", {
        icon = question.icon, title = question.title, body = question.text or "",
        main = main.text, plain = {visible = plain ~= nil, text = plain and plain.text},
    }, {Enter = press, Escape = press})
    for name, button in pairs{main = main, plain = plain} do
        dialog:GetChild(name).onClick:Add(function()
            Window.close(window)
            if button.onClick then button.onClick() end
        end)
    end
end

--- Shows a message: {icon, title, text, yes, onYes}. `onYes` runs when the player closes it.
function Dialogs.message(message) openDialog(message, {text = message.yes, onClick = message.onYes}) end

--- Asks the player to confirm an action: {icon, title, text, yes, no, onYes, onNo}. The highlighted button is `no`,
--- which changes nothing.
function Dialogs.confirm(question)
    openDialog(question, {text = question.no or Text.get "not_now", onClick = question.onNo},
               {text = question.yes, onClick = question.onYes})
end

--- Opens a form: {icon, title, text, fields = {{prompt, text, maxLength}}, yes, onYes, onNo}. `onYes(form, ...)`
--- receives the texts of the one or two fields. It must call `form.close()`, or `form.refuse(reason)` to let the player
--- try again.
function Dialogs.form(question)
    local values = {icon = question.icon, title = question.title, body = question.text or "", yes = question.yes}
    for i = 1, 2 do values["field" .. i] = question.fields[i] and {label = question.fields[i]} or false end
    local window, view = Window.open("lobby/Form", values, {Escape = Window.clickAction "no"})
    local fields, yes = {view:GetChild("field1"), view:GetChild("field2")}, view:GetChild("yes")
    local form = {}
    function form.isOpen() return not IsNull(view) end
    function form.close() Window.close(window) end
    function form.refuse(reason, field)
        if IsNull(view) then return end
        yes.waiting = false
        view:Fill{problem = reason}
        fields[field or 1]:GetChild("label"):Focus()
    end
    local function send()
        if yes.waiting then return end  -- the key was pressed twice
        for i in ipairs(question.fields) do
            if fields[i].text == "" then return form.refuse(Text.get("is_empty"), i) end
        end
        yes.waiting = true
        view:Fill{problem = ""}
        question.onYes(form, fields[1].text, fields[2].text)
    end
    yes.onClick:Add(send)
    for _, field in ipairs(fields) do
        field:GetChild("label").onSubmit:Add(send)
        field:GetChild("label").onChanged:Add(function() view:Fill{problem = ""} end)
    end
    view:GetChild("no").onClick:Add(function()
        form.close()
        if question.onNo then question.onNo() end
    end)
    fields[1]:GetChild("label"):Focus()
    return form
end

--- Opens a form for a name that other players see: {text, name, onYes, onNo}. `name` is a suggestion. Forbidden words are
--- refused.
function Dialogs.nameForm(question)
    question.icon, question.title = "glyph://🍃", Text.get("nickname")
    question.fields = {{prompt = Text.get("your_name"), text = question.name, maxLength = 16}}
    local onYes = question.onYes
    question.onYes = function(form, name)
        if Dfa.DfaHelper.GetInstance:CheckBadWord(name) then return form.refuse(Text.get("name_forbidden")) end
        onYes(form, name)
    end
    return Dialogs.form(question)
end

--- Opens a window with a grid of cells: {cell, name}.
local function openItemWindow(title, buttonText, entries)
    local press = Window.clickAction "ok"
    local window, view = Window.open("lobby/Rewards", {title = title, ok = buttonText}, {Enter = press, Escape = press})
    local width = math.min(#entries, RewardColumns) * 112 - 16
    local rows = math.min((#entries + RewardColumns - 1) // RewardColumns, MaxRewardRows)
    Widgets.fillList(view:GetChild("items"), entries, function(cell, entry)
        cell:Fill{cell = Widgets.itemFields(entry.cell), title = entry.name}
    end, {width = width, x = (view.width - width) / 2, height = rows * 164 - 4})
    view:GetChild("ok").onClick:Add(function() Window.close(window) end)
end

local function quality(item) return item.quality or Items.quality(item.id) end

--- Shows received items, best quality first. `items` and `more` are records of a message. A single item is shown as a
--- toast.
function Dialogs.rewards(items, more)
    local reward = Price.merge(List.concat(Price.fromRecords(items), Price.fromRecords(more)))
    if #reward == 0 then return end
    AudioManager.GetInstance:PlayUI(RewardSound)
    if #reward == 1 then
        return Dialogs.toast(Items.name(reward[1].id) .. " × " .. Text.number(reward[1].count), Items.icon(reward[1].id))
    end
    table.sort(reward, function(a, b) return quality(a) > quality(b) end)
    openItemWindow(Text.get("received"), Text.get("take"), List.map(reward, function(item)
        return {cell = item, name = Items.name(item.id)}
    end))
end

--- Shows features that were unlocked: {icon, name}.
function Dialogs.unlocked(features)
    AudioManager.GetInstance:PlayUI(RewardSound)
    openItemWindow(Text.get("now_open"), Text.get("good"), List.map(features, function(feature)
        return {cell = {icon = feature.icon, quality = 3}, name = feature.name}
    end))
end

function Server.onError(text) Dialogs.toast(text, "glyph://⚠") end

return Dialogs
