-- Requests to the game server. A request is a scene event, which the program turns into a message. The reply goes to
-- the caller; if the server refuses, the player sees the reason.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Server = {}

-- Replies whose names differ from their requests.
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

local pending = {}  -- reply id to waiting requests, oldest first: replies arrive in the order of the requests
local listeners = {}  -- message id to handler

--- Returns the id of a message: the request "EquipEnhance" has the reply sEquipEnhance with the id SequipEnhance.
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
        complete(request, nil)  -- stays in the queue, so that a late reply is not taken for the next one
    end)
    pending[id] = pending[id] or {}
    table.insert(pending[id], request)
end

--- Raises a scene event and calls `done(reply)`, or `done(nil)` if no reply arrives in time.
function Server.request(event, arguments, done)
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments or {})
    -- After sending: a request that raised an error must not wait for a reply.
    awaitReply(replyNames[event] or event, done)
end

--- Sends a message that has no scene event. `fields` are those of the message; `done` is called as by Server.request.
function Server.sendMessage(name, fields, done)
    Router.GetInstance:SendMsg(messageId("C", name), ProtobufExtention.Deserialize(_G["c" .. name](fields)))
    awaitReply(name, done)
end

--- Calls `act(message)` for each push with this name.
function Server.onMessage(name, act)
    local id, parser = messageId("S", name), parserOf(name)
    listeners[id] = function(body) act(parser:ParseFrom(body)) end
    Router.GetInstance:OnLuaMsg(id)
end

--- Shows an error to the player. lib.dialogs replaces this function.
function Server.onError(text) print(text) end

Router.GetInstance:InitLuaCallBack(function(id, body)
    if listeners[id] then return listeners[id](body) end
    local request = pending[id] and table.remove(pending[id], 1)
    if not request then return end
    local reply = request.parser:ParseFrom(body)
    if (reply.result or 0) ~= 0 then Server.onError(Text.byId(300 + reply.result)) end
    complete(request, reply)
end)

-- After a reconnect no reply arrives to the requests that were sent before or while the connection was down.
local function failPending()
    local failed = pending
    pending = {}
    for _, requests in pairs(failed) do
        for _, request in ipairs(requests) do complete(request, nil) end
    end
end
for _, event in ipairs{"NetReConnect", "NetConnect"} do NotifyMgr.GetInstance:OnLuaMsg(GameEvent[event], failPending, Server) end

return Server
