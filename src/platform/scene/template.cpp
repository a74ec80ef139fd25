#include "platform/scene/template.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/log.h"

struct Template::Node {
    std::string name, tag, layer, path;  // place: for error lines
    bool active = true;
    Vec3 position, rotation, scale{1, 1, 1};
    struct ComponentEntry {
        const Class* type;
        ScriptValue fields;  // ready to be read, so that a template is checked and converted once
    };
    std::vector<ComponentEntry> parts;
    std::vector<std::unique_ptr<Node>> children;
};

Template::~Template() = default;

// ------------------------------------------------------------------ reading

namespace {
/// A word that nobody reads is a mistake: what it says would silently not happen.
void checkNames(const Value& map, std::initializer_list<std::string_view> known) {
    if (map.isNull()) return;
    const auto* members = std::get_if<Value::Map>(&map.data);
    if (!members) throwTypeMismatch(map, "map");
    for (const auto& [name, value] : **members)
        if (std::ranges::find(known, name) == known.end()) throw FormatError("nothing is called \"" + name + "\" here");
}

Vec3 readVector(const Value& list, Vec3 otherwise) {
    if (list.isNull()) return otherwise;
    const Args& items = listOf(list);
    if (items.size() != 3) throw FormatError("a vector has three numbers");
    const auto at = [&](size_t i) { return static_cast<float>(numberOf(items[i])); };
    return {at(0), at(1), at(2)};
}
}  // namespace

std::unique_ptr<Template::Node> Template::read(const Value& from, const std::string& above) const {
    auto node = std::make_unique<Node>();
    node->name = textOf(memberOf(from, "name"));
    node->path = above + "/" + node->name;
    const Args* children = nullptr;
    try {
        checkNames(from, {"name", "tag", "layer", "active", "transform", "components", "children"});
        node->tag = textOf(memberOf(from, "tag"));
        node->layer = textOf(memberOf(from, "layer"));
        if (const Value& active = memberOf(from, "active"); !active.isNull()) node->active = active.as<bool>();
        const Value& transform = memberOf(from, "transform");
        checkNames(transform, {"position", "rotation", "scale"});
        node->position = readVector(memberOf(transform, "position"), {});
        node->rotation = readVector(memberOf(transform, "rotation"), {});
        node->scale = readVector(memberOf(transform, "scale"), {1, 1, 1});
        for (const Value& part : listOf(memberOf(from, "components"))) {
            checkNames(part, {"class", "fields"});
            const std::string wanted = textOf(memberOf(part, "class"));
            const Class* type = findClass(wanted);
            if (!type || !type->addComponent) throw FormatError("there is no component \"" + wanted + "\"");
            node->parts.push_back({type, prepareFields(*type, memberOf(part, "fields"))});
        }
        children = &listOf(memberOf(from, "children"));
    } catch (const std::exception& error) {
        throw FormatError(fmt::format("{}: {}: {}", mFile, node->path, error.what()));
    }
    for (const Value& child : *children) node->children.push_back(read(child, node->path));
    return node;
}

std::shared_ptr<Template> Template::parse(std::string_view json, const std::string& file) {
    const auto made = std::make_shared<Template>();
    made->name = file;
    made->mFile = file;
    const Value all = parseJson(json, file);
    if (!std::holds_alternative<Value::Map>(all.data)) throw FormatError(file + ": a template is a map");
    const Value& trees = memberOf(all, "objects");
    if (trees.isNull())
        made->mRoots.push_back(made->read(all, ""));
    else
        for (const Value& tree : listOf(trees)) made->mRoots.push_back(made->read(tree, ""));
    return made;
}

// ------------------------------------------------------------------ making the objects

/// A component whose fields are still to be set.
struct Template::PendingComponent {
    const Node& node;
    const Node::ComponentEntry& part;
    Component& component;
};

SceneObject& Template::build(const Node& node, Transform* parent, std::vector<PendingComponent>& made) const {
    SceneObject& object = SceneObject::createDeferred(node.name, parent, node.active);
    object.tag = node.tag;
    object.layer = node.layer;
    object.transform().setLocalPosition(node.position);
    object.transform().setLocalRotation(Quat::fromEuler(node.rotation));
    object.transform().setLocalScale(node.scale);
    for (const Node::ComponentEntry& part : node.parts) made.push_back({node, part, part.type->addComponent(object, true)});
    for (const auto& child : node.children) build(*child, &object.transform(), made);
    return object;
}

namespace {
/// While it lives, fields find objects by their path: from the root of a template, from the name of a tree of a scene.
class ReferenceScope {
   public:
    explicit ReferenceScope(const std::vector<SceneObject*>& roots) : mBefore(std::exchange(sRoots, &roots)) {
        resolveReference = &find;
    }
    ~ReferenceScope() {
        sRoots = mBefore;
        if (!sRoots) resolveReference = nullptr;
    }

   private:
    static SceneObject* find(std::string_view path) {
        const Transform* found = sRoots->size() == 1 ? sRoots->front()->transform().find(path) : nullptr;
        const size_t slash = std::min(path.find('/'), path.size());
        for (const SceneObject* root : *sRoots)
            if (!found && root->name == path.substr(0, slash))
                found = root->transform().find(path.substr(std::min(slash + 1, path.size())));
        if (!found) throw FormatError(fmt::format("nothing stands at \"{}\"", path));
        return &found->object();
    }
    static inline const std::vector<SceneObject*>* sRoots = nullptr;
    const std::vector<SceneObject*>* const mBefore;
};
}  // namespace

SceneObject& Template::instantiate(Transform* parent, const Vec3* position) const {
    if (mRoots.empty()) throw FormatError(mFile + " is empty");
    std::vector<PendingComponent> made;
    std::vector<SceneObject*> roots;
    for (const auto& tree : mRoots) roots.push_back(&build(*tree, parent, made));
    if (position) roots[0]->transform().setPosition(*position);
    {
        const ReferenceScope references(roots);
        for (const auto& [node, part, component] : made)
            tryRun(mFile + ": " + node.path, [&] { applyFields(part.fields, *part.type, component); });
    }
    for (SceneObject* root : roots) root->runAwake();
    return *roots[0];
}

[[maybe_unused]] static const bool isAsset = [] {
    registerAssetLoader("template", [](const std::string& bytes, const std::string& name) -> std::shared_ptr<Asset> {
        return Template::parse(bytes, name);
    });
    return true;
}();
static ClassBinding<Template, Asset> templateClass("Template", {});
