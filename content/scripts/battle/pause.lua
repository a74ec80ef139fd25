-- The player takes a break, and looks at what he has.
local Arts = require "battle.arts"
local Halt = require "battle.halt"
local Kit = require "lib.kit"
local List = require "lib.list"
local Notice = require "lib.notice"
local Text = require "lib.text"
local Timer = require "lib.timer"

local Pause = {}

--- The line above a list says what the touched one of it does, and for whom: `ids[i]` stands for its cells.
local function explain(view, list, ids)
    view:GetChild(list).onClickItem:Add(function(event)
        local row = Arts.row(ids[event.data + 1])
        local whom = Arts.isArt(row) and "" or Text.of(row.influenceInfo) .. " · "
        view:GetChild(list .. "Title").text = whom .. Text.of(row.name) .. ": " .. Text.of(row.desc)
    end)
end

local function open()
    local view = Halt.open("Pause", {title = Text.say "paused", artsTitle = Text.say "your_arts", boostsTitle = Text.say "strengthened",
                                     leave = Text.say "leave_realm", goOn = {text = Text.say "go_on"}})
    local did = {}
    for _, share in ipairs(Arts.shares()) do did[share.id] = share.percent end
    Kit.list(view:GetChild("arts"), Arts.held(), function(cell, art)
        cell:Fill{cell = {icon = art.icon, quality = ("%d"):format(art.level)}, label = art.name, level = art.level, number = did[art.id] or "0%"}
    end)
    explain(view, "arts", List.of(Arts.held(), function(art) return art.id end))
    local boosts = Arts.boosts()
    Kit.list(view:GetChild("boosts"), boosts, function(cell, boost)
        cell:Fill{icon = boost.icon, quality = ("%d"):format(boost.quality), count = boost.count > 1 and boost.count or ""}
    end)
    explain(view, "boosts", List.of(boosts, function(boost) return boost.id end))
    view:Fill{nothing = {visible = #boosts == 0, text = Text.say "nothing_learnt"}}
    view:GetChild("goOn").onClick:Add(Halt.close)
    view:GetChild("leave").onClick:Add(function()
        Notice.ask{icon = "glyph://🚪", title = Text.say "leave_question", text = Text.say "leave_text", yes = Text.say "leave_realm",
                   no = Text.say "go_on", act = function()
            Halt.clear()
            GameMgr.GetInstance:FailGameOver()
        end}
    end)
end

--- All that counts of it, in case it cannot be shown.
local function askToLeave()
    local game = GameMgr.GetInstance
    Timer.after(0, function() game:SetPauseGame(true) end)  -- it has just been told to go on
    Notice.ask{icon = "glyph://🚪", title = Text.say "paused", yes = Text.say "leave_realm", no = Text.say "go_on",
               act = function() game:FailGameOver() end, refuse = function() game:SetPauseGame(false) end}
end

--- Stops the battle, or goes on with it.
function Pause.toggle()
    if Halt.shows "Pause" or Halt.shows "Hint" then return Halt.close() end
    if not Halt.isOpen() and not GameMgr.GetInstance.mGameOver then Halt.next(open, askToLeave) end
end

return Pause
