#pragma once
#include <map>
#include <optional>

#include "platform/ui/element.h"
#include "platform/ui/tween.h"

struct Class;

// Components as their packages describe them, checked and ready to be made.
namespace ui {

struct ElementDefinition {
    std::string name;
    std::string path;           ///< for log lines
    const Class* type = nullptr; ///< null for a component of a package, which `address` names
    std::string address;
    float x = 0, y = 0;
    std::optional<float> width, height;
    std::string relations;
    Value fields;
    std::vector<ElementDefinition> children;
};

struct PageDefinition {
    std::string name;
    Value changes;
};
struct ControllerDefinition {
    std::string name;
    std::vector<PageDefinition> pages;
};

struct ComponentDesign {
    std::string key;  ///< names its texts: "common.Dialog"
    Vec2 size;
    ElementDefinition root;
    std::vector<ControllerDefinition> controllers;
    std::map<std::string, std::vector<TransitionStep>> transitions;
};
}  // namespace ui
