-- What there is to do: daily tasks, those that are done once, missions for heroes who stay at home, and people's wishes.
local Clock = require "lib.clock"
local Items = require "lib.items"
local List = require "lib.list"
local Page = require "lib.page"
local Price = require "lib.price"
local Task = require "lib.task"
local Text = require "lib.text"

local Tasks = Page:new{title = "tasks", everySecond = true, events = {"TaskUpdate", "MissionUpdate"}}

function Tasks:tabs()
    return {Text.say("daily"), Text.say("growth"), Text.say("missions"), Text.say("people")}
end

local function task(data)
    return data.mCfg and Task.row(data, Text.of(data.mCfg.title), Text.of(data.mCfg.desc), {"TaskGetReward", data.mId})
end

--- Heroes who are on no mission, as many as wanted; fewer when there are no more.
local function freeHeroes(wanted)
    local free = List.of(PlayerDataMgr.GetInstance:GetHeros(), function(hero)
        return not MissionMgr.GetInstance:CheckHero(hero.mId) and hero.mId or nil
    end)
    return {table.unpack(free, 1, wanted)}
end

local function mission(data)
    local row = MissionConfig.GetInstance:GetConfigItem(data.mUid)
    if not row then return end
    local heroes = freeHeroes(row.heroNumber)
    local action = {text = Text.say("send"), ask = {"MissionStart", data.mUid, heroes},
                    reason = #heroes < row.heroNumber and Text.say("free_heroes", row.heroNumber - #heroes) or nil}
    if data:IsIng() then action = {text = Text.say("away"), reason = Text.time(Clock.left(data.mTime))} end
    if data:isFinish() then action = {text = Text.say("welcome"), ask = {"MissionFinish", data.mUid}} end
    return {item = {icon = Items.picture(row.spineId), quality = row.heroNumber}, name = Text.of(row.title),
            text = Text.of(row.desc) .. " · " .. Text.time(row.seekTime), action = action}
end

local function wish(npc)
    local row = NpcTaskConfig.GetInstance:GetConfigItem(npc.mTaskID)
    if not row or not npc.mCfg then return end
    local wanted = Price.ofTable(row.finishCondition_c)
    return {item = {icon = Items.picture(npc.mCfg.icon), quality = 1}, name = Text.of(npc.mCfg.name),
            text = Text.of(row.getDesc), needs = wanted,
            action = {text = Text.say("give"), reason = Price.missing(wanted), ask = {"NpcFinishTask", npc.mId, npc.mTaskID}}}
end

function Tasks:rows(tab)
    local tasks = TaskMgr.GetInstance
    if tab == 1 then
        return List.join(List.of({tasks:GetSpecialTask()}, task), List.of(tasks:GetDailyTasks(), task))
    elseif tab == 2 then
        return List.of(tasks:GetoneTimeTasks(), task)
    elseif tab == 3 then
        return List.of(MissionMgr.GetInstance:GetMissions(), mission)
    end
    return List.of(NpcDataMgr.GetInstance:GetNpcDatas(), wish)
end

return Tasks
