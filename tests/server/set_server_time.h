#pragma once
#include "server/game_server.h"

/// Moves the server's clock to noon, so that a test that lets half an hour pass does not reach the next day.
inline void setToNoon(GameServer& server) {
    constexpr int64_t Day = 24 * 3600;
    server.advanceClock(Day / 2 - server.time() % Day);
}
