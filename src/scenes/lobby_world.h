#pragma once
#include <functional>

/// Loads the 3D scene behind the sign-in and lobby screens. Calls `next` when it is loaded, or cannot be loaded, and the loading
/// screen has been open for its minimum time. Returns false and loads nothing if `ModelConfig` has no row for the scene.
bool loadLobbyWorld(std::function<void()> next);
