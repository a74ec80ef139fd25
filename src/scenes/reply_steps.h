#pragma once
#include <google/protobuf/message.h>

#include "foundation/notify_mgr.h"
#include "lobby/record_merger.h"
#include "lobby/relic_mgr.h"
#include "net/request.h"
#include "scenes/reply_handlers.h"

// The words in which the tables of replies are written. Only they include this.

using MessagePtr = std::shared_ptr<google::protobuf::Message>;
/// One thing that is done with a message.
using ReplyStep = std::function<void(const MessagePtr&)>;

/// A row: the message is read, and its steps follow one after the other. Without steps it is only read, so that the log
/// tells of a broken one.
ReplyHandler handle(messageID id, std::vector<ReplyStep> steps = {});

/// The step for a success, and the one for everything else.
ReplyStep ifOk(ReplyStep then, ReplyStep otherwise = {});

/// Tells the scripts, with these fields of the message as arguments.
ReplyStep raise(GameEvent event, std::vector<const char*> fields = {});
/// The same with the whole message.
ReplyStep raiseWithMessage(GameEvent event);

/// A log line with the message after `text`.
ReplyStep logMessage(const char* text);

/// Hands the message to a manager of the lobby.
template <class Mgr, class M>
ReplyStep passTo(void (Mgr::*take)(const NonNullPtr<M>&)) {
    return [take](const MessagePtr& message) { (Mgr::GetInstance().*take)(std::static_pointer_cast<M>(message)); };
}
/// The same with one of its lists.
template <class Mgr>
ReplyStep passTo(void (Mgr::*take)(const MessageList&), int field) {
    return [take, field](const MessagePtr& message) { (Mgr::GetInstance().*take)({message, field}); };
}
/// What no other step says.
template <class M>
ReplyStep handleWith(void (*act)(const std::shared_ptr<M>&)) {
    return [act](const MessagePtr& message) { act(std::static_pointer_cast<M>(message)); };
}

template <class M>
void updateRelics(const std::shared_ptr<M>& message) {
    RelicMgr::GetInstance().Update({message, M::kRelicsFieldNumber}, copyNumbers(message->properties()));
}
