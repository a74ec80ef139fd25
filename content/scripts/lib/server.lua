-- Requests and their replies. A request is a scene event; the scenes turn it into a message. The reply tells whoever
-- asked, and a refusal is said to the player in words.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Server = {}

-- A reply is named like its request. These are not.
local replies = {
    EquipAdvance = "EquipUpgrade",
    DrugPutIn = "DrugHolePutIn",
    DrugGetOut = "DrugHoleGetOut",
    DrugSpeedUp = "DrugHoleSpeedUp",
    ExchangeMana = "ManaAirBuy",
    PowerBuy = "PowerBuy",
    NpcStoreBuy = "StoreBuy",
    NpcStoreRefresh = "StoreRefresh",
    CSuitRaffleRandom = "SuitRaffleRandom",
    CRaffleShowJoin = "RaffleShowJoin",
    CDungeonGetAllReward = "DungeonGetAllReward",
    EnterDungeon = "DungeonStart",
    CDeleteUser = "Delete",
}
local LongestWait = 5  -- seconds

local waiting = {}  -- by the id of the reply

--- "EquipEnhance" is answered by the message sEquipEnhance, whose id is called SequipEnhance.
local function idOf(kind, name)
    return messageID[kind .. name:sub(1, 1):lower() .. name:sub(2)]
end

local function finish(id, reply)
    local request = waiting[id]
    if not request then return end
    waiting[id] = nil
    Timer.stop(request.timer)
    request.done(reply)
end

local function expect(name, done)
    local id = idOf("S", name)
    finish(id, nil)  -- asked again before the first answer: the later one counts
    Router.GetInstance:OnLuaMsg(id)
    waiting[id] = {
        parser = _G["s" .. name].Parser,
        done = done,
        timer = Timer.after(LongestWait, function()
            Server.onProblem(Text.say("no_reply"))
            finish(id, nil)
        end),
    }
end

--- Raises a scene event and calls `done(reply)` with its answer, or `done(nil)` when there is none in time.
function Server.ask(event, arguments, done)
    expect(replies[event] or event, done)
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments or {})
end

--- The same for the few requests that no scene knows: the fields go into the message itself.
function Server.send(name, fields, done)
    expect(name, done)
    Router.GetInstance:SendMsg(idOf("C", name), ProtobufExtention.Deserialize(_G["c" .. name](fields)))
end

--- Shows the player what went wrong; the screens set it.
function Server.onProblem(text) print(text) end

Router.GetInstance:InitLuaCallBack(function(id, body)
    local request = waiting[id]
    if not request then return end
    local reply = request.parser:ParseFrom(body)
    if (reply.result or 0) ~= 0 then Server.onProblem(Text.of(300 + reply.result)) end
    finish(id, reply)
end)

return Server
