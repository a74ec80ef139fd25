-- The pause menu: shows the hero's skills and upgrades.
local Dialogs = require "lib.dialogs"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"
local Window = require "lib.window"

local PauseMenu = {}

--- Shows the description of a clicked cell in the title of its list. `ids[i]` is the skill in cell i.
local function explain(view, list, ids)
    view:GetChild(list).onClickItem:Add(function(event)
        local row = SkillInfo.row(ids[event.data + 1])
        local influence = SkillInfo.isActive(row) and "" or Text.byId(row.influenceInfo) .. " · "
        view:GetChild(list .. "Title").text = influence .. Text.byId(row.name) .. Text.get "colon" .. SkillInfo.description(row)
    end)
end

local function open()
    local view = PausingWindows.open("Pause", {
        title = Text.get "paused", skillsTitle = Text.get "your_skills", upgradesTitle = Text.get "learned_upgrades",
        leave = Text.get "leave_dungeon", goOn = {text = Text.get "go_on"},
    }, false, {Enter = Window.clickAction "goOn"})
    local damageShares = {}
    for _, share in ipairs(SkillInfo.damageShares()) do damageShares[share.id] = share.percent end
    Widgets.fillList(view:GetChild("skills"), SkillInfo.equipped(), function(cell, skill)
        cell:Fill{cell = {icon = skill.icon, quality = ("%d"):format(skill.level)}, label = skill.name, level = skill.level,
                  number = damageShares[skill.id] or "0%"}
    end)
    explain(view, "skills", List.map(SkillInfo.equipped(), function(skill) return skill.id end))
    local upgrades = SkillInfo.learnedUpgrades()
    Widgets.fillList(view:GetChild("upgrades"), upgrades, function(cell, upgrade)
        cell:Fill{icon = upgrade.icon, quality = ("%d"):format(upgrade.quality),
                  count = upgrade.count > 1 and upgrade.count or ""}
    end)
    explain(view, "upgrades", List.map(upgrades, function(upgrade) return upgrade.id end))
    view:Fill{nothing = {visible = #upgrades == 0, text = Text.get "nothing_learnt"}}
    view:GetChild("goOn").onClick:Add(PausingWindows.close)
    view:GetChild("leave").onClick:Add(function()
        Dialogs.confirm{icon = "glyph://🚪", title = Text.get "leave_question", text = Text.get "leave_text",
                        yes = Text.get "leave_dungeon", no = Text.get "go_on", onYes = function()
            PausingWindows.closeAll()
            GameMgr.GetInstance:FailGameOver()
        end}
    end)
end

--- Replaces the pause menu if it cannot be opened: asks only whether to leave.
local function confirmWithoutMenu()
    local game = GameMgr.GetInstance
    Timer.after(0, function() game:SetPauseGame(true) end)  -- after PausingWindows has resumed the battle
    Dialogs.confirm{icon = "glyph://🚪", title = Text.get "paused", yes = Text.get "leave_dungeon", no = Text.get "go_on",
                    onYes = function() game:FailGameOver() end, onNo = function() game:SetPauseGame(false) end}
end

--- Pauses the battle, unless it is already paused by another window or has ended.
function PauseMenu.open()
    if not PausingWindows.isOpen() and not GameMgr.GetInstance.mGameOver then PausingWindows.enqueue(open, confirmWithoutMenu) end
end

--- Pauses the battle or continues it.
function PauseMenu.toggle()
    if PausingWindows.isShowing "Pause" or PausingWindows.isShowing "Hint" then return PausingWindows.close() end
    PauseMenu.open()
end

return PauseMenu
