/*
 * Turns files into assets and builds scene objects from templates. `makeAsset` picks a maker by
 * kind; `findAsset` asks the open bundles and then the packaged resources. Both sources remember
 * their assets by weak pointers, so an asset is shared while somebody holds it and loaded again
 * afterwards. `Template::parse` checks a template, and `instantiate` creates its objects, fills
 * their fields and wakes them, in this order.
 */
#include "platform/assets.h"

#include <fmt/format.h>

#include <map>

#include "platform/class_table.h"
#include "platform/device.h"
#include "platform/json.h"
#include "platform/log.h"
#include "platform/script.h"
#include "platform/storage.h"

// ------------------------------------------------------------------ templates

struct Template::Node {
    std::string name, tag, layer, place;  // place: for error lines
    bool active = true;
    Vec3 position, rotation, scale{1, 1, 1};
    struct Part {
        const Class* type;
        ScriptValue fields;  // ready to be read, so that a template is checked and converted once
    };
    std::vector<Part> parts;
    std::vector<std::unique_ptr<Node>> children;
};

Template::~Template() = default;

namespace {
// Null yields `otherwise`, which keeps an unset scale at 1. A list of any length but three is an
// error; it is neither padded nor cut.
Vec3 readVector(const Value& list, Vec3 otherwise) {
    if (list.isNull()) return otherwise;
    const Args& items = listOf(list);
    if (items.size() != 3) throw FormatError("a vector has three numbers");
    const auto at = [&](size_t i) { return static_cast<float>(numberOf(items[i])); };
    return {at(0), at(1), at(2)};
}
}  // namespace

std::shared_ptr<Template> Template::parse(std::string_view json, const std::string& file) {
    const auto made = std::make_shared<Template>();
    made->name = file;
    made->mFile = file;
    // `above` is the path of the parent: a child "Arm" of the root "Robot" gets the place
    // "/Robot/Arm".
    const std::function<std::unique_ptr<Node>(const Value&, const std::string&)> read =
        [&](const Value& from, const std::string& above) {
            auto node = std::make_unique<Node>();
            node->name = textOf(memberOf(from, "name"));
            node->place = above + "/" + node->name;
            try {
                node->tag = textOf(memberOf(from, "tag"));
                node->layer = textOf(memberOf(from, "layer"));
                if (const Value& active = memberOf(from, "active"); !active.isNull()) node->active = active.as<bool>();
                const Value& transform = memberOf(from, "transform");
                node->position = readVector(memberOf(transform, "position"), {});
                node->rotation = readVector(memberOf(transform, "rotation"), {});
                node->scale = readVector(memberOf(transform, "scale"), {1, 1, 1});
                for (const Value& part : listOf(memberOf(from, "components"))) {
                    const std::string name = textOf(memberOf(part, "class"));
                    const Class* type = findClass(name);
                    if (!type || !type->addTo) throw FormatError("there is no component \"" + name + "\"");
                    node->parts.push_back({type, prepareFields(*type, memberOf(part, "fields"))});
                }
            } catch (const std::exception& error) {
                throw FormatError(fmt::format("{}: {}: {}", file, node->place, error.what()));
            }
            // Children are read outside the try block because their errors already carry file and
            // place; inside it, each level above would add its own prefix.
            for (const Value& child : listOf(memberOf(from, "children")))
                node->children.push_back(read(child, node->place));
            return node;
        };
    const Value all = parseJson(json, file);
    if (!std::holds_alternative<Value::Map>(all.data)) throw FormatError(file + ": a template is a map");
    // With "objects" the file holds a list of trees; without it the whole map is the only root.
    const Value& objects = memberOf(all, "objects");
    if (objects.isNull())
        made->mTrees.push_back(read(all, ""));
    else
        for (const Value& tree : listOf(objects)) made->mTrees.push_back(read(tree, ""));
    return made;
}

// Creates the objects depth-first and records each with its node, the parent before its children.
// Components are added in the order of `parts`, and `instantiate` relies on both orders. Fields
// are not set yet.
void Template::build(const Node& node, Transform* parent,
                     std::vector<std::pair<const Node*, SceneObject*>>& made) const {
    SceneObject& object = SceneObject::createHeld(node.name, parent, node.active);
    object.tag = node.tag;
    object.layer = node.layer;
    object.transform().localPosition = node.position;
    object.transform().localRotation = Quat::euler(node.rotation);
    object.transform().localScale = node.scale;
    made.emplace_back(&node, &object);
    for (const auto& part : node.parts) part.type->addTo(object, true);
    for (const auto& child : node.children) build(*child, &object.transform(), made);
}

namespace {
const std::vector<SceneObject*>* sRoots = nullptr;  // of the tree whose fields are being filled

// Works only while `fill` has set `sRoots`. With a single root, the path is first taken as
// relative to it. If that finds nothing, or there are several roots, the first segment must name a
// root: "Robot/Arm" looks for "Arm" below "Robot".
SceneObject* findInTemplate(std::string_view path) {
    const Transform* found = nullptr;
    if (sRoots->size() == 1) found = (*sRoots)[0]->transform().find(path);
    // Without a slash this is the length of the path, so the whole path is the root's name. The
    // second clamp then gives an empty rest, where `substr` would throw for a start beyond the
    // end.
    const size_t slash = std::min(path.find('/'), path.size());
    for (SceneObject* root : *sRoots)
        if (!found && root->name == path.substr(0, slash))
            found = root->transform().find(path.substr(std::min(slash + 1, path.size())));
    if (!found) throw FormatError(fmt::format("nothing stands at \"{}\"", path));
    return &found->object();
}
}  // namespace

// Runs `act` while references are resolved against `roots`. A destructor puts the previous roots
// and resolver back, so this also happens after an exception, and a nested call leaves the outer
// one intact.
static void fill(const std::vector<SceneObject*>& roots, const std::function<void()>& act) {
    const auto* const before = std::exchange(sRoots, &roots);
    const auto resolveBefore = std::exchange(resolveReference, &findInTemplate);
    struct Restore {
        const std::vector<SceneObject*>* roots;
        SceneObject* (*resolve)(std::string_view);
        ~Restore() {
            sRoots = roots;
            resolveReference = resolve;
        }
    } restore{before, resolveBefore};
    act();
}

SceneObject& Template::instantiate(Transform* parent, const Vec3* position) const {
    std::vector<std::pair<const Node*, SceneObject*>> made;
    std::vector<SceneObject*> roots;
    for (const auto& tree : mTrees) {
        const size_t first = made.size();
        build(*tree, parent, made);
        roots.push_back(made[first].second);
    }
    if (roots.empty()) throw FormatError(mFile + " is empty");
    if (position) roots[0]->transform().setPosition(*position);
    // Starts only when all trees stand, so that a field can refer to an object that was created
    // after its own.
    fill(roots, [&] {
        for (const auto& [node, object] : made) {
            // Parts and components advance in step, so `addTo` has to append exactly one component
            // for each part.
            auto component = object->components().begin() + 1;  // after the transform
            for (const auto& part : node->parts) {
                guarded(fmt::format("{}: {}: {}", mFile, node->place, part.type->name),
                        [&] { applyFields(part.fields, *part.type, **component); });
                ++component;
            }
        }
    });
    // Comes after the fields of all trees, because the hooks that were held back may read them.
    for (SceneObject* root : roots) root->wake();
    return *roots[0];
}

void Template::instantiateAll() const { instantiate(); }

// ------------------------------------------------------------------ bundles

namespace {
// The map is built at the first call, so `defineAssetKind` also works during the static
// initialisation of other files.
std::map<std::string, AssetMaker>& makers() {
    static std::map<std::string, AssetMaker> known{
        {"text", [](const std::string& bytes, const std::string&) -> std::shared_ptr<Asset> {
             const auto made = std::make_shared<TextAsset>();
             made->bytes = bytes;
             return made;
         }},
        {"template", [](const std::string& bytes, const std::string& name) -> std::shared_ptr<Asset> {
             return Template::parse(bytes, name);
         }},
    };
    return known;
}
std::string readOrThrow(const std::string& path) {
    auto bytes = readFile(path);
    if (!bytes) throw IoError(path + " is missing");
    return std::move(*bytes);
}
}  // namespace

// A second maker for a kind replaces the first, even for "text" and "template".
void defineAssetKind(const char* kind, AssetMaker make) { makers()[kind] = make; }

// A maker must not return null, because the name is written into its result at once.
std::shared_ptr<Asset> makeAsset(const std::string& kind, const std::string& bytes, const std::string& name) {
    const auto maker = makers().find(kind);
    if (maker == makers().end()) throw FormatError(name + ": unknown kind of asset \"" + kind + "\"");
    auto asset = maker->second(bytes, name);
    asset->name = name;
    return asset;
}

// The extension goes before the folder: "ui/logo.png" is a picture, "ui/main.bin" a package. Case
// matters, and a path that matches no rule is text.
std::string assetKind(std::string_view path) {
    const auto in = [path](const char* folder) { return path.starts_with(folder); };
    if (path.ends_with(".png") || path.ends_with(".jpg")) return "picture";
    if (in("templates/") || in("scenes/")) return "template";
    if (in("ui/")) return "package";
    if (in("sounds/")) return "sound";
    if (in("videos/")) return "video";
    return "text";
}

std::shared_ptr<Asset> loadResource(const std::string& path) {
    static std::map<std::string, std::weak_ptr<Asset>> loaded;
    if (!isSafePath(path)) throw ArgumentError("\"" + path + "\" leaves the folder of resources");
    const std::string file = device().packagedFolder + "Resources/" + path;
    // The pointer is empty at the first request, after a failed one and once the last holder has
    // let go; the file is then read again.
    if (auto known = loaded[file].lock()) return known;
    const auto bytes = readFile(file);
    if (!bytes) return nullptr;
    auto asset = makeAsset(assetKind(path), *bytes, path);
    loaded[file] = asset;
    return asset;
}

static std::vector<Bundle*>& openBundles() {
    static std::vector<Bundle*> all;
    return all;
}

// Bundles are asked in the order in which they were opened, so the earliest one wins, and any of
// them hides a packaged resource with the same path.
std::shared_ptr<Asset> findAsset(const std::string& path) {
    for (Bundle* bundle : openBundles())
        if (auto asset = bundle->load(path)) return asset;
    return loadResource(path);
}

std::shared_ptr<Object> resolveAsset(std::string_view path) {
    if (auto asset = findAsset(std::string(path))) return asset;
    throw FormatError(fmt::format("there is no asset \"{}\"", path));
}

Bundle::~Bundle() { std::erase(openBundles(), this); }

Bundle::Bundle(const std::string& path) : mArchive(readOrThrow(path), path) {
    const Value index = parseJson(mArchive.read("index.json").value_or(""), path + "/index.json");
    if (const auto* assets = std::get_if<Value::Map>(&memberOf(index, "assets").data))
        for (const auto& [name, entry] : **assets)
            mEntries[name] = {textOf(memberOf(entry, "kind")), textOf(memberOf(entry, "file")), {}};
    for (const Value& scene : listOf(memberOf(index, "scenes"))) mScenes.push_back(scene.as<std::string>());
    // Comes last: if reading the index throws, the destructor does not run and could not remove
    // the pointer from the list.
    openBundles().push_back(this);
}

// Null means that the index lacks the name, so `findAsset` goes on to the next source. A listed
// name whose file is missing throws instead, which ends that search.
std::shared_ptr<Asset> Bundle::load(const std::string& name) {
    const auto found = mEntries.find(name);
    if (found == mEntries.end()) return nullptr;
    Entry& entry = mEntries.at(name);
    if (auto loaded = entry.loaded.lock()) return loaded;
    const auto bytes = mArchive.read(entry.file);
    if (!bytes) throw IoError(name + ": its file is missing in the bundle");
    const auto asset = makeAsset(entry.kind, *bytes, name);
    entry.loaded = asset;
    return asset;
}

std::vector<std::string> Bundle::names() const {
    std::vector<std::string> all;
    for (const auto& [name, entry] : mEntries) all.push_back(name);
    return all;
}

static Define<Asset> asset("Asset", {{"name", &Asset::name}});
static Define<TextAsset, Asset> textAsset("TextAsset", {{"bytes", &TextAsset::bytes}});
static Define<Template, Asset> templateClass("Template", {});
