-- The secret realms: what they take, what lies in them, and who was fastest.
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Server = require "lib.server"
local Text = require "lib.text"

local Realms = Page:new{title = "realms"}
local Stamina = 5
local Closed, Passed, Claimable = 0, 2, 2  -- states of a realm and of its rewards

function Realms:tabs() return {Text.say("realms"), Text.say("rewards"), Text.say("fastest")} end

function Realms:rows(tab)
    local realms = PlayerDataMgr.GetInstance.mDungeonLst
    if tab == 1 then return List.of(realms, function(realm) return self:realm(realm) end) end
    if tab == 2 then return self:rewards(realms) end
    return self.winners or self:askForWinners()
end

function Realms:realm(realm)
    local map = realm.mCfg
    local first = Price.ofTable(map.reward1)
    return {
        item = {icon = Items.picture(map.iconSprite), quality = realm.mStatus == Passed and 3 or realm.mStatus, tag = realm.mStatus == Passed and "✓" or nil},
        name = Text.of(map.name), text = Text.say("finds", Price.text(first)),
        action = {text = Text.say("enter_realm"), price = {{id = Stamina, count = map.cost}}, ask = {"EnterDungeon", map.id},
                  reason = realm.mStatus == Closed and Text.say("one_before") or Text.say("not_yet_open")},
    }
end

function Realms:rewards(realms)
    local rows = {}
    for _, realm in pairs(realms) do
        for place, state in pairs(realm.mRewardStatuses) do
            local reward = Price.ofTable(realm.mCfg["reward" .. place + 1])
            rows[#rows + 1] = {
                item = reward[1], name = Text.of(realm.mCfg.name) .. " · " .. Text.say("boss", place + 1), text = Price.text(reward),
                action = {text = Text.say("claim"), ask = {"DungeonGetReward", realm.mId, place + 1},
                          reason = state ~= Claimable and Text.say(state > Claimable and "done" or "defeat_first") or nil},
            }
        end
    end
    return rows
end

--- The list of the realm that the player is at.
function Realms:askForWinners()
    local realms = PlayerDataMgr.GetInstance
    local realm = realms.mDungeonLst[realms:GetDungeonMapIndex()]
    self.winners = {}
    Server.send("WinList", {id = realm.mId}, function(reply)
        self.winners = List.of(reply and reply.players, function(winner, place)
            local hero = HeroConfig.GetInstance:GetConfigItem(winner.role.id)
            return {item = {icon = Items.picture(hero.iconSprite), quality = math.max(4 - place, 0), count = place + 1}, name = winner.nickName,
                    text = Text.time(winner.time) .. " · " .. Text.say("level", winner.role.lv)}
        end)
        if self.ui then self:refresh() end
    end)
    return self.winners
end

function Realms:close()
    self.winners = nil
    Page.close(self)
end

return Realms
