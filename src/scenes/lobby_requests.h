#pragma once
#include <optional>
#include <string>
#include <vector>

#include "flow/scene_event.h"
#include "net/message_id.h"

/// The request that a scene event sends to the server. The event's arguments fill `fields` of the message in this order.
struct LobbyRequest {
    ESceneEvent event;
    messageID id;
    std::vector<const char*> fields;
    const char* logPrefix = nullptr;  ///< logs the request after this text; null: does not log it
};
/// Returns null if the event sends no request.
const LobbyRequest* lobbyRequestFor(ESceneEvent event);
/// Returns the name of the reply without its "s": "MailList" for `Mails`. Null if the event sends no request.
std::optional<std::string> replyNameFor(ESceneEvent event);
