#pragma once
#include "flow/scene_base.h"

/// What the load scene and the login scene share: the way from an address and a name to the lobby.
class SignInScene : public SceneBase {};
