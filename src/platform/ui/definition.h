#pragma once
#include <map>
#include <optional>

#include "platform/ui/element.h"
#include "platform/ui/tween.h"

struct Class;

// What packages define: parsed and checked descriptions, from which `Package::build` creates elements.
namespace ui {

/// One element with its children.
struct ElementDefinition {
    std::string name;
    std::string path;           ///< file and names of the parents, for error messages
    const Class* type = nullptr; ///< null for a component of a package, which `url` names
    std::string url;
    float x = 0, y = 0;
    std::optional<float> width, height;
    std::string relations;  ///< see `Element::setRelations`
    Value fields;           ///< see `fill`
    std::vector<ElementDefinition> children;
};

struct PageDefinition {
    std::string name;
    Value changes;  ///< see `fill`
};
struct ControllerDefinition {
    std::string name;
    std::vector<PageDefinition> pages;
};

/// A reusable component, named by "ui://package/Component".
struct ComponentDefinition {
    std::string key;  ///< prefix of its texts in translation files: "common.Dialog"
    Vec2 size;
    ElementDefinition root;
    std::vector<ControllerDefinition> controllers;
    std::map<std::string, std::vector<TransitionStep>> transitions;
};
}  // namespace ui
