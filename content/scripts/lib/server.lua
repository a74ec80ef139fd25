-- Requests and their replies. A request is a scene event; the scenes turn it into a message. The reply tells whoever
-- asked, and a refusal is said to the player in words.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Server = {}

-- A reply is named like its request. These are not.
local replyNames = {
    Equip = "RoleChangeEquip",
    EquipAdvance = "EquipUpgrade",
    DrugPutIn = "DrugHolePutIn",
    DrugGetOut = "DrugHoleGetOut",
    DrugSpeedUp = "DrugHoleSpeedUp",
    ExchangeMana = "ManaAirBuy",
    NpcStoreBuy = "StoreBuy",
    NpcStoreRefresh = "StoreRefresh",
    CSuitRaffleRandom = "SuitRaffleRandom",
    CRaffleShowJoin = "RaffleShowJoin",
    CDungeonGetAllReward = "DungeonGetAllReward",
    EnterDungeon = "DungeonStart",
    MajorRevive = "DungeonRebirth",
    ReRoll = "DungeonRefresh",
    CDeleteUser = "Delete",
}
local ReplyTimeout = 5  -- seconds

local pending = {}  -- by the id of the reply: who asked, the first one first, as replies come in the order of requests
local listeners = {}  -- by the id of a message

--- "EquipEnhance" is answered by the message sEquipEnhance, whose id is called SequipEnhance.
local function messageId(kind, name)
    local id = kind .. name:sub(1, 1):lower() .. name:sub(2)
    return messageID[id] or error("there is no message " .. id)
end

local function parserOf(name)
    local message = _G["s" .. name]
    return message and message.Parser or error("there is no message s" .. name)
end

local function complete(request, reply)
    local done = request.done
    request.done = nil
    Timer.stop(request.timer)
    if done then done(reply) end
end

local function awaitReply(name, done)
    local id = messageId("S", name)
    Router.GetInstance:OnLuaMsg(id)
    local request = {parser = parserOf(name), done = done}
    request.timer = Timer.after(ReplyTimeout, function()
        Server.onError(Text.get("no_reply"))
        complete(request, nil)  -- it keeps its place: a late reply is still its own
    end)
    pending[id] = pending[id] or {}
    table.insert(pending[id], request)
end

--- Raises a scene event and calls `done(reply)` with its answer, or `done(nil)` when there is none in time.
function Server.request(event, arguments, done)
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments or {})
    awaitReply(replyNames[event] or event, done)  -- only now: one that could not be sent would take another one's reply
end

--- The same for the few requests that no scene knows: the fields go into the message itself.
function Server.sendMessage(name, fields, done)
    Router.GetInstance:SendMsg(messageId("C", name), ProtobufExtention.Deserialize(_G["c" .. name](fields)))
    awaitReply(name, done)
end

--- Calls `act(message)` whenever the server says this by itself.
function Server.onMessage(name, act)
    local id, parser = messageId("S", name), parserOf(name)
    listeners[id] = function(body) act(parser:ParseFrom(body)) end
    Router.GetInstance:OnLuaMsg(id)
end

--- Shows the player what went wrong; the notices set it.
function Server.onError(text) print(text) end

Router.GetInstance:InitLuaCallBack(function(id, body)
    if listeners[id] then return listeners[id](body) end
    local request = pending[id] and table.remove(pending[id], 1)
    if not request then return end
    local reply = request.parser:ParseFrom(body)
    if (reply.result or 0) ~= 0 then Server.onError(Text.byId(300 + reply.result)) end
    complete(request, reply)
end)

-- What was on its way when the line broke is lost, and so is what was asked until it was back.
local function failPending()
    local lost = pending
    pending = {}
    for _, requests in pairs(lost) do
        for _, request in ipairs(requests) do complete(request, nil) end
    end
end
for _, event in ipairs{"NetReConnect", "NetConnect"} do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], failPending, Server) end

return Server
