-- What comes up over any screen: a short line, a question, something to write, what the player was given.
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Price = require "lib.price"
local Screen = require "lib.screen"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Window = require "lib.window"

local Notice = {}
local ShownFor = 2  -- seconds
local RewardsInRow, MostRows = 5, 2  -- more of them scroll
local Margin = 24
local LongestLine = 720  -- of what is told in passing
local RewardSound = 20
local line

--- Where it covers nothing of the screen below it.
local function place()
    if not line or IsNull(line) then return end
    local middle, top = Screen.whereToTell()
    line:SetPlace(math.max(Margin, middle - line.width / 2), top)
end
Screen.onSeen = place

function Notice.say(text, icon, seconds)
    if line and not IsNull(line) then line:Dispose() end
    local shown = UI.Package.Create("common", "Toast")
    line = shown
    UI.Root:AddChild(shown)
    shown:Fill{label = text, icon = icon or ""}
    local label = shown:GetChild("label")
    if label.width > LongestLine then
        local above = shown.height - label.height
        label.growsWidth = false
        label.width = LongestLine
        label.wraps = true
        shown.height = label.height + above
    end
    place()
    shown:Play("in")
    Timer.after(seconds or ShownFor, function()
        if IsNull(shown) then return end
        shown:Play("out", function() shown:Dispose() end)
    end)
end

--- A window with a main button and perhaps a plain one, each {text, act}. Enter and Escape press the main one.
local function show(question, main, plain)
    local press = Window.button "main"
    local window, dialog = Window.open("common/Dialog", {
        icon = question.icon, title = question.title, body = question.text or "",
        main = main.text, plain = {visible = plain ~= nil, text = plain and plain.text},
    }, {Enter = press, Escape = press})
    for name, button in pairs{main = main, plain = plain} do
        dialog:GetChild(name).onClick:Add(function()
            Window.close(window)
            if button.act then button.act() end
        end)
    end
end

--- {icon, title, text, yes, act}: something the player has to know. `act` runs once he does.
function Notice.tell(news) show(news, {text = news.yes, act = news.act}) end

--- {icon, title, text, yes, no, act, refuse}: `act` runs when the player agrees. What he presses without a thought is the other
--- button, which leaves everything as it is.
function Notice.ask(question)
    show(question, {text = question.no or Text.say "not_now", act = question.refuse}, {text = question.yes, act = question.act})
end

--- {icon, title, text, fields = {{prompt, text, maxLength}}, yes, no, act, refuse}: `act(form, ...)` gets what was written.
--- The form stays until `form.close()`; `form.refuse(reason)` lets the player try again.
function Notice.write(question)
    local values = {
        icon = question.icon, title = question.title, body = question.text or "",
        yes = question.yes, no = {visible = question.no ~= false, text = question.no or nil},
    }
    for i = 1, 2 do values["field" .. i] = question.fields[i] and {label = question.fields[i]} or false end
    local window, view = Window.open("lobby/Form", values, {Escape = Window.button "no"})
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
            if fields[i].text == "" then return form.refuse(Text.say("is_empty"), i) end
        end
        yes.waiting = true
        view:Fill{problem = ""}
        question.act(form, fields[1].text, fields[2].text)
    end
    yes.onClick:Add(send)
    for _, field in ipairs(fields) do
        field:GetChild("label").onSubmit:Add(send)
        field:GetChild("label").onChanged:Add(function() view:Fill{problem = ""} end)
    end
    view:GetChild("no").onClick:Add(function()
        form.close()
        if question.refuse then question.refuse() end
    end)
    fields[1]:GetChild("label"):Focus()
    return form
end

--- The same for a name that others will read: {text, no, act, refuse}.
function Notice.writeName(question)
    question.icon, question.title = "glyph://🍃", Text.say("nickname")
    question.fields = {{prompt = Text.say("your_name"), maxLength = 16}}
    local act = question.act
    question.act = function(form, name)
        if Dfa.DfaHelper.GetInstance:CheckBadWord(name) then return form.refuse(Text.say("name_forbidden")) end
        act(form, name)
    end
    return Notice.write(question)
end

--- A window with a row of cells or two, each a picture above a name: {cell, name}.
local function showThings(title, answer, things)
    local press = Window.button "ok"
    local window, view = Window.open("lobby/Rewards", {title = title, ok = answer}, {Enter = press, Escape = press})
    local width = math.min(#things, RewardsInRow) * 112 - 16
    local rows = math.min((#things + RewardsInRow - 1) // RewardsInRow, MostRows)
    Kit.list(view:GetChild("items"), things, function(cell, thing)
        cell:Fill{cell = Kit.item(thing.cell), title = thing.name}
    end, {width = width, x = (view.width - width) / 2, height = rows * 164 - 4})
    view:GetChild("ok").onClick:Add(function() Window.close(window) end)
end

local function quality(item) return item.quality or Items.quality(item.id) end

--- Shows what the player was given, the best first: the records of a message, with those that came on top.
function Notice.reward(items, more)
    local reward = Price.together(List.join(Price.ofItems(items), Price.ofItems(more)))
    if #reward == 0 then return end
    AudioManager.GetInstance:PlayUI(RewardSound)
    if #reward == 1 then
        return Notice.say(Items.name(reward[1].id) .. " × " .. Text.number(reward[1].count), Items.icon(reward[1].id))
    end
    table.sort(reward, function(a, b) return quality(a) > quality(b) end)
    showThings(Text.say("received"), Text.say("take"), List.of(reward, function(item)
        return {cell = item, name = Items.name(item.id)}
    end))
end

--- Tells of what can be used from now on: {icon, name}.
function Notice.opened(things)
    AudioManager.GetInstance:PlayUI(RewardSound)
    showThings(Text.say("now_open"), Text.say("good"), List.of(things, function(thing)
        return {cell = {icon = thing.icon, quality = 3}, name = thing.name}
    end))
end

function Server.onProblem(text) Notice.say(text, "glyph://⚠") end

return Notice
