-- The pause menu: shows the hero's skills and upgrades.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"

local PauseMenu = {}

--- Shows the description of a clicked cell in the title of its list. `ids[i]` is the skill in cell i.
local function explain(view, list, ids)
    view:GetChild(list).onClickItem:Add(function(event)
        local row = SkillInfo.row(ids[event.data + 1])
        local influence = SkillInfo.isActive(row) and "" or Text.byId(row.influenceInfo) .. " · "
        view:GetChild(list .. "Title").text = influence .. Text.byId(row.name) .. ": " .. Text.byId(row.desc)
    end)
end

local function open()
    local view = PausingWindows.open("Pause", {title = Text.get "paused", artsTitle = Text.get "your_arts", boostsTitle = Text.get "strengthened",
                                               leave = Text.get "leave_realm", goOn = {text = Text.get "go_on"}})
    local damageShares = {}
    for _, share in ipairs(SkillInfo.damageShares()) do damageShares[share.id] = share.percent end
    Widgets.fillList(view:GetChild("arts"), SkillInfo.equipped(), function(cell, art)
        cell:Fill{cell = {icon = art.icon, quality = ("%d"):format(art.level)}, label = art.name, level = art.level,
                  number = damageShares[art.id] or "0%"}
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

--- Replaces the pause menu if it cannot be opened: asks only whether to leave.
local function confirmWithoutMenu()
    local game = GameMgr.GetInstance
    Timer.after(0, function() game:SetPauseGame(true) end)  -- after PausingWindows has resumed the battle
    Dialogs.confirm{icon = "glyph://🚪", title = Text.get "paused", yes = Text.get "leave_realm", no = Text.get "go_on",
                    onYes = function() game:FailGameOver() end, onNo = function() game:SetPauseGame(false) end}
end

--- Pauses the battle or continues it.
function PauseMenu.toggle()
    if PausingWindows.isShowing "Pause" or PausingWindows.isShowing "Hint" then return PausingWindows.close() end
    if not PausingWindows.isOpen() and not GameMgr.GetInstance.mGameOver then PausingWindows.enqueue(open, confirmWithoutMenu) end
end

return PauseMenu
