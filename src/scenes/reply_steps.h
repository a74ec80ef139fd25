#pragma once
#include <google/protobuf/message.h>

#include "foundation/notify_mgr.h"
#include "lobby/record_merger.h"
#include "lobby/relic_mgr.h"
#include "net/request.h"
#include "scenes/reply_handlers.h"

// Functions that create the steps of a `ReplyHandler`. Only the tables in `global_replies.cpp` and `lobby_replies.cpp`
// use them.

using MessagePtr = std::shared_ptr<google::protobuf::Message>;
/// One step in the handling of a message.
using ReplyStep = std::function<void(const MessagePtr&)>;

/// Creates a handler that parses the message and runs the steps in their order. Without steps it only parses, which
/// logs an error for an invalid message.
ReplyHandler handle(messageID id, std::vector<ReplyStep> steps = {});

/// Runs `then` if the field `result` of the message is `ok`, otherwise `otherwise`.
ReplyStep ifOk(ReplyStep then, ReplyStep otherwise = {});

/// Raises an event with these fields of the message as arguments.
ReplyStep raise(GameEvent event, std::vector<const char*> fields = {});
/// Raises an event with the whole message as its argument.
ReplyStep raiseWithMessage(GameEvent event);

/// Logs the message after `text`.
ReplyStep logMessage(const char* text);

/// Passes the message to a manager of the lobby.
template <class Mgr, class M>
ReplyStep passTo(void (Mgr::*method)(const NonNullPtr<M>&)) {
    return [method](const MessagePtr& message) { (Mgr::GetInstance().*method)(std::static_pointer_cast<M>(message)); };
}
/// Passes one list of the message, given by its field number, to a manager of the lobby.
template <class Mgr>
ReplyStep passTo(void (Mgr::*method)(const MessageList&), int field) {
    return [method, field](const MessagePtr& message) { (Mgr::GetInstance().*method)({message, field}); };
}
/// Passes the message to a function, for what the other steps cannot do.
template <class M>
ReplyStep handleWith(void (*function)(const std::shared_ptr<M>&)) {
    return [function](const MessagePtr& message) { function(std::static_pointer_cast<M>(message)); };
}

/// Passes relics and their properties to `RelicMgr`; for `handleWith`.
template <class M>
void updateRelics(const std::shared_ptr<M>& message) {
    RelicMgr::GetInstance().Update({message, M::kRelicsFieldNumber}, copyNumbers(message->properties()));
}
