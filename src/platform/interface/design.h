#pragma once
#include <map>
#include <optional>

#include "platform/interface/element.h"
#include "platform/interface/motion.h"

struct Class;

// Components as their packages describe them, checked and ready to be made.
namespace ui {

struct Design {
    std::string name;
    std::string place;           ///< for log lines
    const Class* type = nullptr; ///< null for a component of a package, which `address` names
    std::string address;
    float x = 0, y = 0;
    std::optional<float> width, height;
    std::string relations;
    Value fields;
    std::vector<Design> children;
};

struct PageDesign {
    std::string name;
    Value changes;
};
struct ControllerDesign {
    std::string name;
    std::vector<PageDesign> pages;
};

struct ComponentDesign {
    std::string key;  ///< names its texts: "common.Dialog"
    Vec2 size;
    Design root;
    std::vector<ControllerDesign> controllers;
    std::map<std::string, std::vector<MotionStep>> motions;
};
}  // namespace ui
