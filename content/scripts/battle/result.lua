-- The result screen: statistics of the run, damage of each skill, loot and progress.
local deathCause = require "battle.death_cause"
local Items = require "lib.items"
local List = require "lib.list"
local PausingWindows = require "battle.pausing_windows"
local Price = require "lib.price"
local Server = require "lib.server"
local SkillInfo = require "battle.skill_info"
local Text = require "lib.text"
local Timer = require "lib.timer"
local Widgets = require "lib.widgets"

local Result = {}
local view, timer
local dungeonToRepeat  -- dungeon to start again when the lobby is open

local function game() return GameMgr.GetInstance end
local function units() return UnitMgr.GetInstance end

local function hasWon()
    local killed, total = units():GetBossKillProgress():match "(%d+)/(%d+)"
    return killed == total
end

--- Returns the row of the next dungeon, or nil if there is none or the player has cleared it already.
local function nextDungeon()
    local Cleared = 2
    local dungeons = List.map(PlayerDataMgr.GetInstance.mDungeonLst)
    local index = List.findIndex(dungeons, function(dungeon) return dungeon.mId == game().mMap.id end)
    for i = (index or #dungeons) + 1, #dungeons do
        local next = dungeons[i]
        -- The training dungeon is always open and costs nothing.
        if next.mCfg and next.mCfg.cost > 0 then return next.mStatus ~= Cleared and next.mCfg or nil end
    end
end

--- Returns the name of the dungeon with the next one, or with the cause of death and the health that the boss had left.
local function summaryLine(won)
    local phrases, next = {Text.byId(game().mMap.name)}, won and nextDungeon()
    if next then phrases[2] = Text.get("way_open", Text.byId(next.name)) end
    if not won then phrases[2] = deathCause() end
    local boss = not won and units().mInBoss and units():GetBoss()
    if boss and boss.IsBoss then
        local name, left = Text.byId(boss.mData.mCfg.name), math.ceil(units().BossHpRatio * 100)
        local isNamed = phrases[2] == Text.get("felled_by", name)
        phrases[#phrases + 1] = isNamed and Text.get("it_had_left", left) or Text.get("boss_left", name, left)
    end
    return table.concat(phrases, " · ")
end

local function leave() game():EndGame() end

--- Shows the buttons. After a defeat the player can try again; after a first battle only the lobby is offered, which
--- continues the tutorial.
local function showButtons(won)
    local canRetry = not won and not GuideDataMgr.GetInstance:CheckInBattle()
    view:Fill{back = {visible = canRetry, text = Text.get "back"}}
    view:GetChild("back").onClick:Add(leave)
    local map = game().mMap
    Widgets.fillButton(view:GetChild "go", canRetry and {
        text = Text.get "try_again", price = map.cost > 0 and {{id = Items.Stamina, count = map.cost}} or nil,
        onClick = function()
            dungeonToRepeat = map.id
            leave()
        end} or {text = Text.get(won and "take" or "back"), onClick = leave})
end

local function open()
    PausingWindows.closeAll()
    local won, hero = hasWon(), units().Major
    view = PausingWindows.open("Result", {
        title = {text = Text.get(won and "dungeon_cleared" or "this_far"), color = won and "#FFE9B8" or "#E6EEEA"},
        body = summaryLine(won),
        lootTitle = Text.get "you_found", damageTitle = Text.get "damage_by_skill",
    }, false, {Enter = leave, Escape = leave})
    showButtons(won)
    local statistics = {{Text.time(game().mTime), "time"}, {Text.number(units().mKillCount), "slain"},
                        {Text.get("level", hero and hero.mHeroData.mLv or 1), "hero_level"},
                        {units():GetBossKillProgress(), "bosses"}}
    Widgets.fillList(view:GetChild "statistics", statistics, function(cell, statistic)
        cell:Fill{number = statistic[1], label = Text.get(statistic[2])}
    end)
    Widgets.fillList(view:GetChild "damage", SkillInfo.damageShares(), function(cell, share)
        cell:Fill{cell = {icon = share.icon, quality = "3"}, label = share.name, bar = {value = share.ofMost},
                  number = Text.number(share.damage) .. "  ·  " .. share.percent}
    end)
end

--- Returns rows for the account's experience and for tasks that the run has advanced.
local function progressRows(reply)
    local rows = {}
    local gained, now = table.unpack(List.map(reply.exp))
    local level = List.map(reply.lv)[2]
    local needed = level and CityExpConfig.GetInstance:GetConfigItem(level)
    if level and (gained or 0) > 0 then
        rows[1] = {icon = Items.icon(Items.Insight), name = Items.name(Items.Insight) .. " +" .. Text.number(gained),
                   number = Text.get("account_level", level), part = needed and needed.exp > 0 and now / needed.exp or 1}
    end
    for _, task in ipairs(List.map(reply.tasks)) do
        local row, done = TaskConfig.GetInstance:GetConfigItem(task.id), List.map(task.current)[2] or 0
        local reward = Price.fromRecords(task.reward)[1]
        if row then
            rows[#rows + 1] = {icon = reward and Items.icon(reward.id) or "glyph://📜", name = Text.byId(row.title),
                               number = done >= task.total and Text.get "done"
                                   or Text.number(done) .. "/" .. Text.number(task.total),
                               part = math.min(1, done / math.max(1, task.total))}
        end
    end
    return rows
end

--- Shows loot and progress. Without a reply (nil) a text explains that the loot will arrive later.
local function showLoot(reply)
    local loot = reply and Price.merge(Price.fromRecords(reply.items)) or {}
    view:Fill{nothing = {visible = #loot == 0, text = Text.get(reply and "found_nothing" or "finds_come_later")}}
    Widgets.fillList(view:GetChild "loot", loot, function(cell, item) cell:Fill(Widgets.itemFields(item)) end)
    Widgets.fillList(view:GetChild "progress", reply and progressRows(reply) or {}, function(cell, row)
        cell:Fill{cell = {icon = row.icon, quality = "1"}, label = row.name, number = row.number, bar = {value = row.part}}
    end)
end

--- Opens the result without the reply if the server does not answer. Called when the run has ended and its report was sent.
function Result.startTimeout()
    if timer or view then return end
    timer = Timer.after(Server.ReplyTimeout, function() NotifyMgr.GetInstance:SendMsg(GameEvent.OpenBattleResultUI, {}) end)
end

function Result.show(reply)
    Timer.stop(timer)
    if not view or IsNull(view) then open() end
    showLoot(reply)
end

--- Starts the dungeon again if the player chose "try again".
function Result.onLobbyOpened()
    local LobbyOpens = 0.5  -- seconds
    if not dungeonToRepeat then return end
    Timer.after(LobbyOpens, function()
        Server.request("EnterDungeon", {dungeonToRepeat})
        dungeonToRepeat = nil
    end)
end

function Result.close()
    Timer.stop(timer)
    view, timer = nil, nil
    PausingWindows.closeAll()
end

return Result
