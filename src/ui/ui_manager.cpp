#include "ui/ui_manager.h"

#include "foundation/utils.h"
#include "platform/class_table.h"

Component& sceneFreeHost() { return UIManager::GetInstance(); }

static Define<UIManager, Component> uiManager("UIManager", {{"GetInstance", getter(&UIManager::GetInstance)}});
