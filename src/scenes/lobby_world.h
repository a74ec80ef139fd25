#pragma once
#include <functional>

/// Loads the scene that login and lobby show behind their screens; `next` runs when it stands and the loading screen has
/// been up for its least time. False without a row for it in the model table: then nothing happens.
bool loadLobbyWorld(std::function<void()> next);
