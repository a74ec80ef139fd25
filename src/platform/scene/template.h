#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/assets.h"
#include "platform/scene/object.h"

/// A tree of scene objects, or the several trees of a scene, as JSON describes them:
///     {"name", "tag", "layer", "active", "transform": {"position", "rotation", "scale"},
///      "components": [{"class", "fields": {...}}], "children": [...]}
/// A scene is {"name", "objects": [trees]}. Fields that refer to objects or components name them by their path from
/// the template's root ("" is the root itself), in a scene from the name of a tree.
class Template : public Asset {
   public:
    /// Throws a FormatError that names the file and the place.
    static std::shared_ptr<Template> parse(std::string_view json, const std::string& file);
    ~Template() override;

    /// Makes all trees, sets their fields, then runs all create hooks in the file's order and the enable hooks. A field
    /// that cannot be set is an error line. Gives the first tree.
    SceneObject& instantiate(Transform* parent = nullptr, const Vec3* position = nullptr) const;

   private:
    struct Node;
    struct PendingComponent;
    std::unique_ptr<Node> read(const Value& from, const std::string& above) const;
    SceneObject& build(const Node& node, Transform* parent, std::vector<PendingComponent>& made) const;
    std::vector<std::unique_ptr<Node>> mRoots;
    std::string mFile;
};
