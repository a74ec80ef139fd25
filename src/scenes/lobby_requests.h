#pragma once
#include <vector>

#include "flow/scene_event.h"
#include "net/message_id.h"

/// A scene event that becomes a request: the fields take the event's arguments in their order.
struct LobbyRequest {
    ESceneEvent event;
    messageID id;
    std::vector<const char*> fields;
    const char* logPrefix = nullptr;  ///< begins a line that shows the request, if it has fields
};
/// Null for an event that asks the server nothing.
const LobbyRequest* lobbyRequestFor(ESceneEvent event);
