-- Requests to the game server. A request is a scene event, which the program turns into a message. The reply goes to
-- the caller; if the server refuses, the player sees the reason.
local Text = require "lib.text"
local Timer = require "lib.timer"

local Server = {ReplyTimeout = 5}  -- seconds

-- Replies to the requests of a battle. The program knows those of the lobby.
local battleReplies = {EnterDungeon = "DungeonStart", MajorRevive = "DungeonRebirth", ReRoll = "DungeonRefresh"}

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

local function awaitReply(name, done, showError)
    local id = messageId("S", name)
    Router.GetInstance:OnLuaMsg(id)
    local request = {parser = parserOf(name), done = done, showError = showError or Server.onError,
                     mark = Router.GetInstance:SendMark()}
    request.timer = Timer.after(Server.ReplyTimeout, function()
        request.showError(Text.get("no_reply"))
        complete(request, nil)  -- stays in the queue, so that a late reply is not taken for the next one
    end)
    pending[id] = pending[id] or {}
    table.insert(pending[id], request)
end

--- Raises a scene event and calls `done(reply)`, or `done(nil)` if no reply arrives in time. `showError(text)` shows why a
--- request failed; without it the player sees a toast. Both functions are optional.
function Server.request(event, arguments, done, showError)
    local reply = LobbyScene.GetReplyName(ESceneEvent[event]) or battleReplies[event] or event
    SceneMgr.GetInstance:SendMsg(ESceneEvent[event], arguments or {})
    awaitReply(reply, done, showError)  -- after sending: a request that raised an error must not wait for a reply
end

--- Sends a message that has no scene event. `fields` are those of the message; the functions are called as by Server.request.
function Server.sendMessage(name, fields, done, showError)
    Router.GetInstance:SendMsg(messageId("C", name), ProtobufExtention.Deserialize(_G["c" .. name](fields)))
    awaitReply(name, done, showError)
end

--- Calls `action(message)` for each push with this name.
function Server.onMessage(name, action)
    local id, parser = messageId("S", name), parserOf(name)
    listeners[id] = function(body) action(parser:ParseFrom(body)) end
    Router.GetInstance:OnLuaMsg(id)
end

--- Shows an error to the player. lib.dialogs replaces this function.
function Server.onError(text) print(text) end

--- Removes and returns the request to which a reply belongs: the oldest one that can still receive it. The server replies in
--- order, so the reply to a request is lost if the server has answered a later heartbeat: then `IsAnswered` is true.
local function takeRequest(id)
    local requests = pending[id] or {}
    while requests[1] and Router.GetInstance:IsAnswered(requests[1].mark) do table.remove(requests, 1) end
    return table.remove(requests, 1)
end

--- Returns why the server refused a request. A newer server may have reasons that this client does not know.
local function refusalText(result)
    local FirstReason, DidNotWork = 300, 301  -- text ids
    local isKnown = LanguageConfig.GetInstance:GetConfigItem(FirstReason + result)
    return Text.byId(isKnown and FirstReason + result or DidNotWork)
end

Router.GetInstance:InitLuaCallBack(function(id, body)
    if listeners[id] then return listeners[id](body) end
    local request = takeRequest(id)
    if not request then return end
    local reply = request.parser:ParseFrom(body)
    if (reply.result or 0) ~= 0 then request.showError(refusalText(reply.result)) end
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
