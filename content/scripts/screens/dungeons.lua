-- The dungeons: cost, boss rewards and fastest players.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local ServerTime = require "lib.server_time"
local Text = require "lib.text"

local MaxWinners = 3
local Dungeons = Page:new{title = "dungeons", currencies = {Items.Stamina, Items.Coins, Items.Stones},
                          refreshesEverySecond = true}
local Locked, Cleared = 0, 2  -- states of a dungeon
local Claimable, Claimed = 2, 3  -- states of a reward
local Rewards = 3  -- rewards of a dungeon, for its first bosses
local Stories = 35010  -- text ids of the descriptions, by dungeon

function Dungeons:onOpen(...)
    self.winners = {}  -- dungeon id to the rows of its fastest players
    Page.onOpen(self, ...)
    local player = PlayerDataMgr.GetInstance
    if self.selectedKey or player.mDungeonLst.Count == 0 then return end
    self.selectedKey = player.mDungeonLst[player:GetDungeonMapIndex()].mId
end

function Dungeons:rows()
    return List.map(PlayerDataMgr.GetInstance.mDungeonLst, function(dungeon)
        local map = dungeon.mCfg
        if not map then return end
        local states = {[Locked] = "closed", [Cleared] = "cleared"}
        return {
            key = dungeon.mId, data = dungeon, name = Text.byId(map.name),
            text = Text.get(states[dungeon.mStatus] or "not_cleared") .. " · ⚡ " .. map.cost,
            item = {icon = Items.iconById(map.iconSprite), quality = dungeon.mStatus, dot = dungeon:CheckHaveReward(),
                    tag = dungeon.mStatus == Cleared and "✓"},
        }
    end)
end

local function bossRow(dungeon, index, monster)
    local map = dungeon.mCfg
    local states = dungeon.mRewardStatuses
    local state = index <= states.Count and states[index - 1]
    return {
        item = {icon = Items.monsterIcon(monster), quality = 3},
        name = Text.byId(MonsterConfig.GetInstance:GetConfigItem(monster).name),
        text = Price.toText(Price.fromCell(map["reward" .. index])),
        action = {text = Text.get("claim"), request = {"DungeonGetReward", dungeon.mId, index},
                  finishedText = state == Claimed and Text.get("done"), reason = state ~= Claimable and Text.get("not_earned")},
    }
end

--- Returns the normal and elite monsters of a dungeon by type. Monsters of one type have the same last two digits in
--- all dungeons.
local function monsterKinds(map)
    local kinds = {}
    for id in (map.normalmonsters .. map.elitistmonsters):gmatch "%d+" do kinds[tonumber(id) % 100] = tonumber(id) end
    return kinds
end

--- Returns the names of monsters that no earlier dungeon has.
local function newMonsterNames(map)
    local kinds = monsterKinds(map)
    for _, dungeon in ipairs(List.map(PlayerDataMgr.GetInstance.mDungeonLst)) do
        if dungeon.mId == map.id then break end
        for kind in pairs(dungeon.mCfg and monsterKinds(dungeon.mCfg) or {}) do kinds[kind] = nil end
    end
    local names = List.map(kinds, function(id) return Text.byId(MonsterConfig.GetInstance:GetConfigItem(id).name) end)
    table.sort(names)
    return names
end

function Dungeons:detail(row)
    local dungeon = row.data
    local rows = {}
    for monster in dungeon.mCfg.bossmonsters:gmatch("%d+") do
        if #rows < Rewards then rows[#rows + 1] = bossRow(dungeon, #rows + 1, tonumber(monster)) end
    end
    local new = table.concat(newMonsterNames(dungeon.mCfg), Text.get "comma")
    return {
        item = row.item, name = row.name, kind = row.text, values = self:fastest(dungeon.mId),
        text = Text.byId(Stories + dungeon.mId) .. (new ~= "" and Text.get("new_here", new) or ""),
        rows = rows,
        actions = {{text = Text.get("enter_dungeon"), price = {{id = Items.Stamina, count = dungeon.mCfg.cost}},
                    request = {"EnterDungeon", dungeon.mId},
                    reason = dungeon.mStatus == Locked and Text.get("one_before") or nil}},
    }
end

function Dungeons:onKey(key)
    Page.onKey(self, key)
    local button = self.ui:GetChild("detail.buttons"):GetCell(0)
    if key == "Enter" and button then button:Click() end
end

--- Returns when the next point of stamina is restored, and when all are.
local function staminaText()
    local times = PlayerDataMgr.GetInstance.mPowerTime
    local next = times.Count > 1 and ServerTime.secondsUntil(times[0]) or 0
    return next > 0 and Text.get("stamina_back", Text.time(next), Text.time(ServerTime.secondsUntil(times[1])))
end

function Dungeons:footer()
    local rewards = List.map(PlayerDataMgr.GetInstance.mDungeonLst, function(dungeon)
        return dungeon:CheckHaveReward() or nil
    end)
    return {text = staminaText() or Text.get("dungeons_text"),
            actions = {{text = Text.get("take_all"), request = {"CDungeonGetAllReward"},
                        reason = #rewards == 0 and Text.get("nothing_to_take")}}}
end

--- Returns the fastest players of a dungeon. The first call requests them from the server.
function Dungeons:fastest(id)
    local winners = self.winners[id]
    if not winners then
        self.winners[id] = {}
        Server.sendMessage("WinList", {id = id}, function(reply)
            self.winners[id] = List.map(reply and reply.players, function(winner, index)
                return {index + 1 .. " · " .. winner.nickName, Text.time(winner.time)}
            end)
            self:scheduleRefresh()
        end)
    end
    if not winners or #winners == 0 then return {{Text.get("fastest"), Text.get("nobody_yet")}} end
    return {table.unpack(winners, 1, MaxWinners)}
end

return Dungeons
