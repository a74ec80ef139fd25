#include "ui/ui_manager.h"

#include "platform/class_table.h"

static Define<UIManager, Component> uiManager("UIManager", {{"GetInstance", getter(&UIManager::GetInstance)}});
