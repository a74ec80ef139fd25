#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/assets.h"
#include "platform/scene/object.h"

/// A tree of scene objects, or several trees for a scene, described in JSON:
///     {"name", "tag", "layer", "active", "transform": {"position", "rotation", "scale"},
///      "components": [{"class", "fields": {...}}], "children": [...]}
/// A rotation is three angles in degrees, as `Quat::fromEuler` takes them. A scene is {"name", "objects": [trees]}. A field
/// that refers to an object or component contains its path: from the template's root, which is "", or in a scene from the
/// name of a tree.
class Template : public Asset {
   public:
    /// Throws a FormatError with the file, the object's path and the error.
    static std::shared_ptr<Template> parse(std::string_view json, const std::string& file);
    ~Template() override;

    /// Creates all trees and sets their fields, then runs all onAwake hooks in the order of the file, then all onEnable
    /// hooks. Logs fields that cannot be set. With `position`, the first tree is at this world position, not rotated.
    /// Returns the first tree's root.
    SceneObject& instantiate(Transform* parent = nullptr, const Vec3* position = nullptr) const;

   private:
    struct Node;
    struct PendingComponent;
    std::unique_ptr<Node> read(const Value& from, const std::string& parentPath) const;
    SceneObject& build(const Node& node, Transform* parent, std::vector<PendingComponent>& pending) const;
    std::vector<std::unique_ptr<Node>> mRoots;
};
