#include "platform/scene/template.h"

#include <fmt/format.h>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/log.h"

struct Template::Node {
    std::string name, tag, layer, path;  // path: for error messages
    bool active = true;
    Vec3 position, rotation, scale{1, 1, 1};
    struct ComponentEntry {
        const Class* type;
        ScriptValue fields;  // prepared once, when the template is loaded
    };
    std::vector<ComponentEntry> components;
    std::vector<std::unique_ptr<Node>> children;
};

Template::~Template() = default;

// ------------------------------------------------------------------ loading

namespace {
Vec3 readVector(const Value& list, Vec3 fallback) {
    if (list.isNull()) return fallback;
    const Args& items = listOf(list);
    if (items.size() != 3) throw FormatError("a vector has three numbers");
    const auto at = [&](size_t i) { return static_cast<float>(numberOf(items[i])); };
    return {at(0), at(1), at(2)};
}
}  // namespace

std::unique_ptr<Template::Node> Template::read(const Value& from, const std::string& parentPath) const {
    auto node = std::make_unique<Node>();
    node->name = textOf(memberOf(from, "name"));
    node->path = parentPath + "/" + node->name;
    const Args* children = nullptr;
    try {
        rejectUnknownKeys(from, {"name", "tag", "layer", "active", "transform", "components", "children"});
        node->tag = textOf(memberOf(from, "tag"));
        node->layer = textOf(memberOf(from, "layer"));
        if (const Value& active = memberOf(from, "active"); !active.isNull()) node->active = active.as<bool>();
        const Value& transform = memberOf(from, "transform");
        rejectUnknownKeys(transform, {"position", "rotation", "scale"});
        node->position = readVector(memberOf(transform, "position"), {});
        node->rotation = readVector(memberOf(transform, "rotation"), {});
        node->scale = readVector(memberOf(transform, "scale"), {1, 1, 1});
        for (const Value& component : listOf(memberOf(from, "components"))) {
            rejectUnknownKeys(component, {"class", "fields"});
            const std::string wanted = textOf(memberOf(component, "class"));
            const Class* type = findClass(wanted);
            if (!type || !type->addComponent) throw FormatError("there is no component \"" + wanted + "\"");
            node->components.push_back({type, prepareFields(*type, memberOf(component, "fields"))});
        }
        children = &listOf(memberOf(from, "children"));
    } catch (const std::exception& error) {
        throw FormatError(fmt::format("{}: {}: {}", name, node->path, error.what()));
    }
    for (const Value& child : *children) node->children.push_back(read(child, node->path));
    return node;
}

std::shared_ptr<Template> Template::parse(std::string_view json, const std::string& file) {
    const auto result = makeRecord<Template>();
    result->name = file;
    const Value root = parseJson(json, file);
    if (!std::holds_alternative<Value::Map>(root.data)) throw FormatError(file + ": a template is a map");
    const Value& trees = memberOf(root, "objects");
    if (trees.isNull())
        result->mRoots.push_back(result->read(root, ""));
    else
        for (const Value& tree : listOf(trees)) result->mRoots.push_back(result->read(tree, ""));
    return result;
}

// ------------------------------------------------------------------ instantiation

/// A component whose fields are still to be set.
struct Template::PendingComponent {
    const Node& node;
    const Node::ComponentEntry& entry;
    Component& component;
};

SceneObject& Template::build(const Node& node, Transform* parent, std::vector<PendingComponent>& pending) const {
    SceneObject& object = SceneObject::createDeferred(node.name, parent, node.active);
    object.tag = node.tag;
    object.layer = node.layer;
    object.transform().setLocalPosition(node.position);
    object.transform().setLocalRotation(Quat::fromEuler(node.rotation));
    object.transform().setLocalScale(node.scale);
    for (const Node::ComponentEntry& entry : node.components)
        pending.push_back({node, entry, entry.type->addComponent(object, true)});
    for (const auto& child : node.children) build(*child, &object.transform(), pending);
    return object;
}

SceneObject& Template::instantiate(Transform* parent, const Vec3* position) const {
    if (mRoots.empty()) throw FormatError(name + " is empty");
    std::vector<PendingComponent> pending;
    std::vector<SceneObject*> roots;
    for (const auto& tree : mRoots) roots.push_back(&build(*tree, parent, pending));
    if (position) {
        roots[0]->transform().setPosition(*position);
        roots[0]->transform().setRotation({});
    }
    for (const auto& [node, entry, component] : pending)
        tryRun(name + ": " + node.path, [&] { applyFields(entry.fields, *entry.type, component, &roots); });
    for (SceneObject* root : roots) root->runAwake();
    return *roots[0];
}

static std::shared_ptr<Asset> load(const std::string& bytes, const std::string& name) { return Template::parse(bytes, name); }
[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("template", load), true);
static ClassBinding<Template, Asset> templateClass("Template", {});
