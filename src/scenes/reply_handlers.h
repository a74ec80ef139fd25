#pragma once
#include <functional>
#include <string>
#include <vector>

#include "net/message_id.h"

/// The handler for one kind of server message.
struct ReplyHandler {
    messageID id;
    std::function<void(const std::string& body)> handler;
};

/// Returns the handlers that are active in every scene.
const std::vector<ReplyHandler>& globalReplyHandlers();
/// Returns the handlers that are active while the lobby is the current scene.
const std::vector<ReplyHandler>& lobbyReplyHandlers();
