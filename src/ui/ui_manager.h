#pragma once
#include "foundation/singleton.h"

/// Keeps the stack of views and hosts routines that belong to no scene. Made on first use, it lives with the program.
class UIManager : public SingletonScriptBehaviour<UIManager> {};
