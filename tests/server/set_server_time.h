#pragma once
#include "server/game_server.h"

/// For tests that let half an hour pass and count days: late in the evening it would be one more.
inline void setToNoon(GameServer& server) {
    constexpr int64_t Day = 24 * 3600;
    server.advanceClock(Day / 2 - server.time() % Day);
}
