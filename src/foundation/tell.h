#pragma once
#include "foundation/notify_mgr.h"

/// Raises an event for whoever waits for it.
inline void raiseEvent(GameEvent event, const Args& args = {}) { NotifyMgr::GetInstance().SendMsg(event, args); }
