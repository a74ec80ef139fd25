-- The secret realms: what they take, what their bosses leave behind, and who was fastest.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Stamina, ShownWinners = 5, 3
local Realms = Page:new{title = "realms", purse = {{id = Stamina, tab = 5}, {id = 2, tab = 5}, {id = 1, tab = 6}},
                        everySecond = true}
local Closed, Passed = 0, 2         -- states of a realm
local Claimable, Claimed = 2, 3     -- states of a reward
local Rewards = 3                   -- of a realm, for its first bosses
local Stories = 35010               -- texts: what awaits a hero in each realm

function Realms:open(...)
    self.winners = {}  -- by realm
    Page.open(self, ...)
    local player = PlayerDataMgr.GetInstance
    self.key = self.key or player.mDungeonLst.Count > 0 and player.mDungeonLst[player:GetDungeonMapIndex()].mId or nil
end

function Realms:rows()
    return List.of(PlayerDataMgr.GetInstance.mDungeonLst, function(realm)
        local map = realm.mCfg
        if not map then return end
        local states = {[Closed] = "closed", [Passed] = "passed"}
        return {
            key = realm.mId, realm = realm, name = Text.of(map.name),
            text = Text.say(states[realm.mStatus] or "here") .. " · ⚡ " .. map.cost,
            item = {icon = Items.picture(map.iconSprite), quality = realm.mStatus, dot = realm:CheckHaveReward(),
                    tag = realm.mStatus == Passed and "✓"},
        }
    end)
end

local function boss(realm, place, monster)
    local map = realm.mCfg
    local state = realm.mRewardStatuses[place - 1]
    return {
        item = {icon = Items.picture(map["bossIconSprite" .. place]), quality = 3},
        name = Text.of(MonsterConfig.GetInstance:GetConfigItem(monster).name),
        text = Price.text(Price.ofTable(map["reward" .. place])),
        action = {text = Text.say("claim"), ask = {"DungeonGetReward", realm.mId, place},
                  over = state == Claimed and Text.say("done"), reason = state ~= Claimable and Text.say("not_earned")},
    }
end

--- Each kind of monster has the same last two digits in every realm.
local function kindsOf(map)
    local kinds = {}
    for id in (map.normalmonsters .. map.elitistmonsters):gmatch "%d+" do kinds[tonumber(id) % 100] = tonumber(id) end
    return kinds
end

--- Names of those who were in no realm before.
local function newcomers(map)
    local kinds = kindsOf(map)
    for _, realm in ipairs(List.of(PlayerDataMgr.GetInstance.mDungeonLst)) do
        if realm.mCfg and realm.mId < map.id then
            for kind in pairs(kindsOf(realm.mCfg)) do kinds[kind] = nil end
        end
    end
    local names = List.of(kinds, function(id) return Text.of(MonsterConfig.GetInstance:GetConfigItem(id).name) end)
    table.sort(names)
    return names
end

function Realms:detail(row)
    local realm = row.realm
    local rows = {}
    for monster in realm.mCfg.bossmonsters:gmatch("%d+") do
        if #rows < Rewards then rows[#rows + 1] = boss(realm, #rows + 1, tonumber(monster)) end
    end
    local new = newcomers(realm.mCfg)
    return {
        item = row.item, name = row.name, kind = row.text, values = self:fastest(realm.mId),
        text = Text.of(Stories + realm.mId) .. (#new > 0 and " " .. Text.say("new_here", table.concat(new, Text.say "comma")) or ""),
        rows = rows,
        actions = {{text = Text.say("enter_realm"), price = {{id = Stamina, count = realm.mCfg.cost}},
                    ask = {"EnterDungeon", realm.mId}, reason = realm.mStatus == Closed and Text.say("one_before") or nil}},
    }
end

--- When the next of the stamina comes back that he has used up, and when the last.
local function recovery()
    local times = PlayerDataMgr.GetInstance.mPowerTime
    local next = times.Count > 1 and Clock.left(times[0]) or 0
    return next > 0 and Text.say("stamina_back", Text.time(next), Text.time(Clock.left(times[1])))
end

function Realms:foot()
    local rewards = List.of(PlayerDataMgr.GetInstance.mDungeonLst, function(realm)
        return realm:CheckHaveReward() or nil
    end)
    return {text = recovery() or Text.say("realms_text"),
            actions = {{text = Text.say("take_all"), ask = {"CDungeonGetAllReward"},
                        reason = #rewards == 0 and Text.say("nothing_to_take")}}}
end

--- The fastest players, who are asked for when their realm is first looked at.
function Realms:fastest(id)
    local winners = self.winners[id]
    if not winners then
        self.winners[id] = {}
        Server.send("WinList", {id = id}, function(reply)
            self.winners[id] = List.of(reply and reply.players, function(winner, place)
                return {place + 1 .. " · " .. winner.nickName, Text.time(winner.time)}
            end)
            self:changed()
        end)
    end
    if not winners or #winners == 0 then return {{Text.say("fastest"), Text.say("nobody_yet")}} end
    return {table.unpack(winners, 1, ShownWinners)}
end

return Realms
