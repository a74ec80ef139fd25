-- What comes up over any screen: a short line, a question, what the player was given.
local Items = require "lib.items"
local Kit = require "lib.kit"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Notice = {}
local ShownFor = 2  -- seconds
local line

function Notice.say(text, icon)
    if line and not IsNull(line) then line:Dispose() end
    local shown = UI.Package.Create("common", "Toast")
    line = shown
    UI.Root:AddChild(shown)
    shown:Fill{label = text, icon = icon or ""}
    shown:SetPlace((UI.Root.width - shown.width) / 2, 104)
    shown:SetRelations("center")
    shown:Play("in")
    Timer.after(ShownFor, function()
        if IsNull(shown) then return end
        shown:Play("out", function() shown:Dispose() end)
    end)
end

local function open(package, component)
    local window = UI.Window()
    window.contentPane = UI.Package.Create(package, component)
    window:Show()
    return window, window.contentPane
end

local function close(window)
    window:Hide()
    Timer.after(0.5, function() if not IsNull(window) then window:Dispose() end end)
end

--- {icon, title, text, yes, no, act, refuse}: `act` runs when the player agrees. With `no` = false he can only agree.
function Notice.ask(question)
    local window, dialog = open("common", "Dialog")
    dialog:Fill{icon = question.icon, title = question.title, body = question.text or "",
                no = {visible = question.no ~= false}}
    if question.yes then dialog:Fill{yes = question.yes} end
    if question.no then dialog:Fill{no = question.no} end
    dialog:GetChild("no").onClick:Add(function()
        close(window)
        if question.refuse then question.refuse() end
    end)
    dialog:GetChild("yes").onClick:Add(function()
        close(window)
        if question.act then question.act() end
    end)
end

--- Shows what the player was given: the records of a message.
function Notice.reward(items)
    local reward = Price.ofItems(items)
    if #reward == 0 then return end
    AudioManager.GetInstance:PlayUI(20)
    local window, view = open("lobby", "Rewards")
    Kit.list(view:GetChild("items"), reward, function(cell, item)
        cell:Fill{cell = Kit.item(item), name = Items.name(item.id)}
    end)
    view:GetChild("ok").onClick:Add(function() close(window) end)
end

function Server.onProblem(text) Notice.say(text, "glyph://⚠") end

return Notice
