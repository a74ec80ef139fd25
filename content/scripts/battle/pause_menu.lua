-- The player takes a break, and looks at what he has.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"

local PauseMenu = {}

--- The line above a list says what the touched one of it does, and for whom: `ids[i]` stands for its cells.
local function explain(view, list, ids)
    view:GetChild(list).onClickItem:Add(function(event)
        local row = SkillInfo.row(ids[event.data + 1])
        local whom = SkillInfo.isActive(row) and "" or Text.byId(row.influenceInfo) .. " · "
        view:GetChild(list .. "Title").text = whom .. Text.byId(row.name) .. ": " .. Text.byId(row.desc)
    end)
end

local function open()
    local view = PausingWindows.open("Pause", {title = Text.get "paused", artsTitle = Text.get "your_arts", boostsTitle = Text.get "strengthened",
                                               leave = Text.get "leave_realm", goOn = {text = Text.get "go_on"}})
    local did = {}
    for _, share in ipairs(SkillInfo.damageShares()) do did[share.id] = share.percent end
    Widgets.fillList(view:GetChild("arts"), SkillInfo.equipped(), function(cell, art)
        cell:Fill{cell = {icon = art.icon, quality = ("%d"):format(art.level)}, label = art.name, level = art.level, number = did[art.id] or "0%"}
    end)
    explain(view, "arts", List.map(SkillInfo.equipped(), function(art) return art.id end))
    local boosts = SkillInfo.learnedUpgrades()
    Widgets.fillList(view:GetChild("boosts"), boosts, function(cell, boost)
        cell:Fill{icon = boost.icon, quality = ("%d"):format(boost.quality), count = boost.count > 1 and boost.count or ""}
    end)
    explain(view, "boosts", List.map(boosts, function(boost) return boost.id end))
    view:Fill{nothing = {visible = #boosts == 0, text = Text.get "nothing_learnt"}}
    view:GetChild("goOn").onClick:Add(PausingWindows.close)
    view:GetChild("leave").onClick:Add(function()
        Dialogs.confirm{icon = "glyph://🚪", title = Text.get "leave_question", text = Text.get "leave_text", yes = Text.get "leave_realm",
                        no = Text.get "go_on", onYes = function()
            PausingWindows.closeAll()
            GameMgr.GetInstance:FailGameOver()
        end}
    end)
end

--- All that counts of it, in case it cannot be shown.
local function confirmWithoutMenu()
    local game = GameMgr.GetInstance
    Timer.after(0, function() game:SetPauseGame(true) end)  -- it has just been told to go on
    Dialogs.confirm{icon = "glyph://🚪", title = Text.get "paused", yes = Text.get "leave_realm", no = Text.get "go_on",
                    onYes = function() game:FailGameOver() end, onNo = function() game:SetPauseGame(false) end}
end

--- Stops the battle, or goes on with it.
function PauseMenu.toggle()
    if PausingWindows.isShowing "Pause" or PausingWindows.isShowing "Hint" then return PausingWindows.close() end
    if not PausingWindows.isOpen() and not GameMgr.GetInstance.mGameOver then PausingWindows.enqueue(open, confirmWithoutMenu) end
end

return PauseMenu
