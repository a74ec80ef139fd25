-- Daily tasks, one-time tasks, missions for heroes, and tasks of characters. `data` of each row is a function that returns
-- its detail for Page:showDetail.
local Items = require "lib.items"
local List = require "lib.list"
local Navigation = require "lib.navigation"
local Page = require "lib.page"
local Price = require "lib.price"
local ServerTime = require "lib.server_time"
local Task = require "lib.task"
local Text = require "lib.text"
local Widgets = require "lib.widgets"
local Dialogue = require "screens.dialogue"

local Tasks = Page:new{title = "tasks", refreshesEverySecond = true, events = {"TaskUpdate", "MissionUpdate"}}

function Tasks:onOpen(...)
    self.partyOf = nil
    Page.onOpen(self, ...)
end

function Tasks:tabs()
    local tasks, special = TaskMgr.GetInstance, TaskMgr.GetInstance:GetSpecialTask()
    local function tab(name, dot) return {label = Text.get(name), dot = dot} end
    return {
        tab("daily", tasks:GetDaliyRewards().Count > 0 or special ~= nil and special.mState == ETaskState.Reward),
        tab("growth", tasks:GetOneTimeRewards().Count > 0),
        tab("missions", #List.map(MissionMgr.GetInstance:GetMissions(), function(m) return m:isFinish() or nil end) > 0),
        tab("people", false),
    }
end

function Tasks:rows(tab)
    local tasks = TaskMgr.GetInstance
    if tab == 1 then
        return List.concat(List.map({tasks:GetSpecialTask()}, Tasks.taskRow), List.map(tasks:GetDailyTasks(), Tasks.taskRow))
    end
    if tab == 2 then return List.map(tasks:GetoneTimeTasks(), Tasks.taskRow) end
    if tab == 3 then
        return List.map(MissionMgr.GetInstance:GetMissions(), function(mission) return self:missionRow(mission) end)
    end
    return List.map(NpcDataMgr.GetInstance:GetNpcDatas(), Tasks.characterRow)
end

function Tasks:detail(row) return row.data() end

function Tasks.taskRow(data)
    if not data.mCfg then return end
    local row = Task.row(data, Text.byId(data.mCfg.title), Text.byId(data.mCfg.desc), {"TaskGetReward", data.mId})
    row.data = function()
        return {item = row.item, name = row.name, text = row.text, rows = Widgets.rewardRows(Price.fromRecords(data.mRewardLst)),
                kind = Text.number(data.mProgress) .. " / " .. Text.number(data.mConditionCount)}
    end
    return row
end

-- ------------------------------------------------------------------ missions

--- Returns the loot of a mission that this hero leads, in percent.
local function lootPercent(hero)
    return levelExpConfig.GetInstance:GetConfigItem(hero.mLv).missionVar
end

--- Returns the ids of the heroes selected for a mission: at first the best free ones, then the player's choice.
function Tasks:selectedHeroes(mission, wanted)
    if self.partyOf ~= mission then
        local free = List.map(PlayerDataMgr.GetInstance:GetHeros(), function(hero)
            return not MissionMgr.GetInstance:CheckHero(hero.mId) and hero or nil
        end)
        table.sort(free, function(a, b) return lootPercent(a) > lootPercent(b) end)
        local ids = List.map(free, function(hero) return hero.mId end)
        self.partyOf, self.chosenParty = mission, {table.unpack(ids, 1, wanted)}
    end
    return self.chosenParty
end

function Tasks:heroRows(mission, wanted)
    local party = self:selectedHeroes(mission, wanted)
    return List.map(PlayerDataMgr.GetInstance:GetHeros(), function(hero)
        local index = List.findIndex(party, function(id) return id == hero.mId end)
        return {
            item = {icon = Items.heroPortrait(hero.mCfg), quality = index and 1 or 0, tag = index and "✓"},
            name = Text.byId(hero.mCfg.name),
            text = Text.get("finds_more", lootPercent(hero) - 100),
            action = {text = Text.get(index and "stay" or "go"),
                      reason = MissionMgr.GetInstance:CheckHero(hero.mId) and Text.get("away"),
                      onClick = function()
                if index then
                    table.remove(party, index)
                else
                    party[#party + 1] = hero.mId
                    if #party > wanted then table.remove(party, 1) end
                end
                self:refresh()
            end},
        }
    end)
end

function Tasks:missionRow(data)
    local row = MissionConfig.GetInstance:GetConfigItem(data.mUid)
    if not row then return end
    local needs = Text.get("takes", row.heroNumber, Text.time(row.seekTime))
    local item = {icon = Items.iconById(row.spineId), quality = row.heroNumber}
    local action = data:isFinish() and {text = Text.get("welcome"), request = {"MissionFinish", data.mUid}}
        or data:IsIng() and {text = Text.get("away"), reason = Text.time(ServerTime.secondsUntil(data.mTime))} or nil
    return {
        key = data.mUid, item = item, name = Text.byId(row.title), text = needs, action = action,
        data = function()
            local detail = {item = item, name = Text.byId(row.title), kind = needs, text = Text.byId(row.desc)}
            if action then return detail end
            detail.rows = self:heroRows(data.mUid, row.heroNumber)
            local party = self:selectedHeroes(data.mUid, row.heroNumber)
            local missing = row.heroNumber - #party
            detail.actions = {{text = Text.get("send"), request = {"MissionStart", data.mUid, party},
                               reason = missing > 0 and Text.get("missing_heroes", missing)}}
            return detail
        end,
    }
end

-- ------------------------------------------------------------------ people

--- Returns one of the character's remarks. It changes every few seconds.
local function chat(row)
    local SecondsPerRemark = 12
    return Text.byId(row.listChat[os.time() // SecondsPerRemark % row.listChat.Count] // 1)
end

function Tasks.characterRow(npc)
    local row, task = npc.mCfg, NpcTaskConfig.GetInstance:GetConfigItem(npc.mTaskID)
    if not row then return end
    local item = {icon = Items.iconById(row.icon), quality = task and 1 or 0}
    local wanted = task and Price.fromCell(task.finishCondition_c)
    return {
        key = npc.mId, item = item, name = Text.byId(row.name), needs = wanted,
        text = task and Text.byId(task.title) or Text.get("no_wish"),
        action = task and {text = Text.get("give"), reason = Price.shortageText(wanted),
                           request = {"NpcFinishTask", npc.mId, npc.mTaskID}},
        data = function()
            local actions = List.map(row.listFunction, function(page) return Navigation.openAction(page) end)
            if row.npcTalk > 0 then
                table.insert(actions, 1, {text = Text.get("listen"), onClick = function() Dialogue.show(row.npcTalk) end})
            end
            return {item = item, name = Text.byId(row.name), kind = task and Text.byId(task.title), actions = actions,
                    text = task and Text.byId(task.getDesc) or chat(row),
                    rows = task and Widgets.rewardRows(Price.fromCell(task.reward))}
        end,
    }
end

return Tasks
