#pragma once
#include <functional>
#include <string>
#include <vector>

#include "net/message_id.h"

/// What the client does when a message of the server arrives.
struct ReplyHandler {
    messageID id;
    std::function<void(const std::string& body)> handler;
};

/// Those that count in every scene.
const std::vector<ReplyHandler>& globalReplyHandlers();
/// Those that the lobby waits for.
const std::vector<ReplyHandler>& lobbyReplyHandlers();
