-- What there is to do: daily tasks, those that are done once, missions for heroes, and what people wish for. Each row
-- brings `more`, what the panel beside the list says about it.
local Clock = require "lib.clock"
local Items = require "lib.items"
local Kit = require "lib.kit"
local List = require "lib.list"
local Page = require "lib.page"
local Places = require "lib.places"
local Price = require "lib.price"
local Talk = require "screens.talk"
local Task = require "lib.task"
local Text = require "lib.text"

local Tasks = Page:new{title = "tasks", everySecond = true, events = {"TaskUpdate", "MissionUpdate"}}

function Tasks:open(...)
    self.partyOf = nil
    Page.open(self, ...)
end

function Tasks:tabs()
    local tasks, special = TaskMgr.GetInstance, TaskMgr.GetInstance:GetSpecialTask()
    local function waits(name, dot) return {label = Text.say(name), dot = dot} end
    return {
        waits("daily", tasks:GetDaliyRewards().Count > 0 or special ~= nil and special.mState == ETaskState.Reward),
        waits("growth", tasks:GetOneTimeRewards().Count > 0),
        waits("missions", #List.of(MissionMgr.GetInstance:GetMissions(), function(m) return m:isFinish() or nil end) > 0),
        waits("people", false),
    }
end

function Tasks:rows(tab)
    local tasks = TaskMgr.GetInstance
    if tab == 1 then
        return List.join(List.of({tasks:GetSpecialTask()}, Tasks.task), List.of(tasks:GetDailyTasks(), Tasks.task))
    end
    if tab == 2 then return List.of(tasks:GetoneTimeTasks(), Tasks.task) end
    if tab == 3 then
        return List.of(MissionMgr.GetInstance:GetMissions(), function(mission) return self:mission(mission) end)
    end
    return List.of(NpcDataMgr.GetInstance:GetNpcDatas(), Tasks.person)
end

function Tasks:detail(row) return row.more() end

function Tasks.task(data)
    if not data.mCfg then return end
    local row = Task.row(data, Text.of(data.mCfg.title), Text.of(data.mCfg.desc), {"TaskGetReward", data.mId})
    row.more = function()
        return {item = row.item, name = row.name, text = row.text, rows = Kit.contents(Price.ofItems(data.mRewardLst)),
                kind = Text.number(data.mProgress) .. " / " .. Text.number(data.mConditionCount)}
    end
    return row
end

-- ------------------------------------------------------------------ missions

local function percent(hero)
    return levelExpConfig.GetInstance:GetConfigItem(hero.mLv).missionVar
end

--- Who goes on the chosen mission: the best heroes who are free, until the player sends others.
function Tasks:party(mission, wanted)
    if self.partyOf ~= mission then
        local free = List.of(PlayerDataMgr.GetInstance:GetHeros(), function(hero)
            return not MissionMgr.GetInstance:CheckHero(hero.mId) and hero or nil
        end)
        table.sort(free, function(a, b) return percent(a) > percent(b) end)
        local ids = List.of(free, function(hero) return hero.mId end)
        self.partyOf, self.chosenParty = mission, {table.unpack(ids, 1, wanted)}
    end
    return self.chosenParty
end

function Tasks:heroes(mission, wanted)
    local party = self:party(mission, wanted)
    return List.of(PlayerDataMgr.GetInstance:GetHeros(), function(hero)
        local place = List.find(party, function(id) return id == hero.mId end)
        return {
            item = {icon = Items.face(hero.mCfg), quality = place and 1 or 0, tag = place and "✓"},
            name = Text.of(hero.mCfg.name),
            text = Text.say("finds_more", percent(hero) - 100),
            action = {text = Text.say(place and "stay" or "go"),
                      reason = MissionMgr.GetInstance:CheckHero(hero.mId) and Text.say("away"),
                      act = function()
                if place then
                    table.remove(party, place)
                else
                    party[#party + 1] = hero.mId
                    if #party > wanted then table.remove(party, 1) end
                end
                self:refresh()
            end},
        }
    end)
end

function Tasks:mission(data)
    local row = MissionConfig.GetInstance:GetConfigItem(data.mUid)
    if not row then return end
    local needs = Text.say("takes", row.heroNumber, Text.time(row.seekTime))
    local item = {icon = Items.picture(row.spineId), quality = row.heroNumber}
    local action = data:isFinish() and {text = Text.say("welcome"), ask = {"MissionFinish", data.mUid}}
        or data:IsIng() and {text = Text.say("away"), reason = Text.time(Clock.left(data.mTime))} or nil
    return {
        key = data.mUid, item = item, name = Text.of(row.title), text = needs, action = action,
        more = function()
            local detail = {item = item, name = Text.of(row.title), kind = needs, text = Text.of(row.desc)}
            if action then return detail end
            detail.rows = self:heroes(data.mUid, row.heroNumber)
            local party = self:party(data.mUid, row.heroNumber)
            local missing = row.heroNumber - #party
            detail.actions = {{text = Text.say("send"), ask = {"MissionStart", data.mUid, party},
                               reason = missing > 0 and Text.say("free_heroes", missing)}}
            return detail
        end,
    }
end

-- ------------------------------------------------------------------ people

--- What people say in passing changes every little while.
local function chat(row)
    local Passing = 12  -- seconds
    return Text.of(row.listChat[os.time() // Passing % row.listChat.Count] // 1)
end

function Tasks.person(npc)
    local row, wish = npc.mCfg, NpcTaskConfig.GetInstance:GetConfigItem(npc.mTaskID)
    if not row then return end
    local item = {icon = Items.picture(row.icon), quality = wish and 1 or 0}
    local wanted = wish and Price.ofTable(wish.finishCondition_c)
    return {
        key = npc.mId, item = item, name = Text.of(row.name), needs = wanted,
        text = wish and Text.of(wish.title) or Text.say("no_wish"),
        action = wish and {text = Text.say("give"), reason = Price.missing(wanted),
                           ask = {"NpcFinishTask", npc.mId, npc.mTaskID}},
        more = function()
            local actions = List.of(row.listFunction, function(place) return Places.action(place) end)
            if row.npcTalk > 0 then
                table.insert(actions, 1, {text = Text.say("listen"), act = function() Talk.show(row.npcTalk) end})
            end
            return {item = item, name = Text.of(row.name), kind = wish and Text.of(wish.title), actions = actions,
                    text = wish and Text.of(wish.getDesc) or chat(row),
                    rows = wish and Kit.contents(Price.ofTable(wish.reward))}
        end,
    }
end

return Tasks
