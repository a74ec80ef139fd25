/*
 * Turns JSON packages into component definitions and these into elements. `parse` keeps the raw
 * values; `definition` reads a component on first use, resolves its styles, converts its fields to
 * Lua tables and caches the result. `build` creates the element tree through `buildElement`, which
 * calls `build` again for nested components, then selects a page, fills the fields and applies
 * translations, in this order. Registered packages are shared by these functions, and `find` loads
 * one from its file when a name is not registered yet. `forEachText` walks the raw JSON instead
 * and yields the names under which translations are looked up.
 */
#include "platform/ui/package.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/class_binding.h"
#include "platform/files/json.h"
#include "platform/files/storage.h"
#include "platform/ui/controller.h"
#include "platform/ui/localisation.h"
#include "platform/ui/root.h"
#include "platform/ui/shape.h"
#include "platform/ui/text.h"
#include "platform/log.h"
#include "platform/scripts/lua_internal.h"

namespace ui {
namespace {
constexpr std::string_view Scheme = "ui://";

std::vector<std::shared_ptr<Package>>& packages() {
    // Created on first use, so it also works during the static initialisation of other files.
    static std::vector<std::shared_ptr<Package>> registered;
    return registered;
}

std::optional<float> lengthOf(const Value& from, std::string_view name) {
    const Value& value = memberOf(from, name);
    // A missing length differs from 0: `buildElement` picks a default size only for the former.
    if (value.isNull()) return std::nullopt;
    return static_cast<float>(numberOf(value));
}

/// Finds an element's class: "text" is UI.Text; classes outside of `UI` are given by their full name.
const Class& typeOf(const std::string& name) {
    std::string full = "UI." + name;
    // Index 3 is the first letter after "UI.". The class in `UI` wins over one with the same plain
    // name elsewhere.
    full[3] = static_cast<char>(std::toupper(full[3]));
    const Class* type = findClass(full);
    if (!type) type = findClass(name);
    if (!type || !type->make || !type->is(classOf<Element>())) throw FormatError("there is no element \"" + name + "\"");
    return *type;
}

/// Calls `callback` and prefixes the messages of its errors with `path`.
template <class Callback>
auto withErrorPath(const std::string& path, Callback callback) {
    try {
        return callback();
    } catch (const std::exception& error) {
        // Nested calls put the outer path in front, and whatever the error was, it leaves as a
        // FormatError.
        throw FormatError(path + ": " + error.what());
    }
}

/// Logs a missing component and returns a plain square in its place.
std::unique_ptr<Element> makePlaceholder(const std::string& url, const std::string& path) {
    Root::get().reportMissing(path + ": there is no component " + url);
    auto placeholder = std::make_unique<Group>();
    placeholder->setSize(48, 48);
    auto square = std::make_unique<Shape>();
    square->setSize(48, 48);
    // Ties the square to all four edges, so it follows when the caller gives the placeholder
    // another size.
    square->setRelations("left right top bottom");
    placeholder->add(std::move(square));
    return placeholder;
}

/// Creates an element with its children. `parentSize` is the default size of elements without one.
std::unique_ptr<Element> buildElement(const ElementDefinition& definition, Vec2 parentSize) {
    // A URL is looked up only now and not when the definition is read, so a component may name one
    // from a package that is registered later.
    const bool isMissing = !definition.type && !Package::definitionOf(definition.url);
    std::unique_ptr<Element> element;
    if (definition.type)
        element.reset(static_cast<Element*>(definition.type->make().release()));
    else if (isMissing)
        element = makePlaceholder(definition.url, definition.path);
    else
        element = Package::build(definition.url);
    element->name = definition.name;
    // Relative, because a `fits` group may have moved while it was built.
    element->setPlace(definition.x + element->x(), definition.y + element->y());

    // Defaults for missing sizes: texts fit their content, components
    // keep their own size, other elements fill the parent.
    auto* const text = dynamic_cast<Text*>(element.get());
    std::string relations = definition.relations;
    Vec2 size{element->width(), element->height()};
    if (text) {
        text->growsWidth = !definition.width;
        text->growsHeight = !definition.height;
    } else if (definition.type) {
        // With a parent 200 wide and x = 20, a missing width becomes 180, and "left right" keeps
        // the distance to both edges.
        size = {parentSize.x - definition.x, parentSize.y - definition.y};
        if (relations.empty()) relations = definition.width ? "left" : "left right";
        // Tests the definition again, because `relations` has just been filled by the line above.
        if (definition.relations.empty()) relations += definition.height ? " top" : " top bottom";
    }
    element->setSize(definition.width.value_or(size.x), definition.height.value_or(size.y));
    withErrorPath(definition.path, [&] { element->setRelations(relations); });

    // Children are built after the element has its size, which is the default size for them.
    if (auto* group = dynamic_cast<Group*>(element.get()))
        for (const ElementDefinition& child : definition.children)
            group->add(buildElement(child, {element->width(), element->height()}));
    // A placeholder gets no fields, as they were written for another element.
    if (isMissing) return element;
    tryRun(definition.path, [&] { fill(*element, definition.fields); });
    return element;
}

/// The parts of a URL "ui://package/item#page"; empty for other URLs.
struct PackageUrl {
    std::string package, item, page;
    explicit PackageUrl(std::string_view url) {
        if (!url.starts_with(Scheme)) return;
        url.remove_prefix(Scheme.size());
        const size_t slash = std::min(url.find('/'), url.size());
        package = url.substr(0, slash);
        url.remove_prefix(std::min(slash + 1, url.size()));
        const size_t hash = std::min(url.find('#'), url.size());
        item = url.substr(0, hash);
        page = url.substr(std::min(hash + 1, url.size()));
    }
};
}  // namespace

// ------------------------------------------------------------------ parsing

std::shared_ptr<Package> Package::parse(std::string_view json, const std::string& file) {
    const Value root = parseJson(json, file);
    const auto package = makeRecord<Package>();
    withErrorPath(file, [&] {
        rejectUnknownKeys(root, {"name", "id", "uses", "fonts", "styles", "pictures", "components"});
        package->mName = textOf(memberOf(root, "name"));
        if (package->mName.empty()) throw FormatError("the package has no name");
        package->mId = textOf(memberOf(root, "id"), package->mName);
        for (const Value& use : listOf(memberOf(root, "uses"))) package->mUses.push_back(use.as<std::string>());
        // Takes effect beyond this package: a font is registered while parsing, whether or not the
        // package is added later.
        for (const auto& [font, path] : mapOf(memberOf(root, "fonts"))) registerFont(font, path.as<std::string>());
        package->mStyles = mapOf(memberOf(root, "styles"));
        package->mImages = mapOf(memberOf(root, "pictures"));
        package->mComponents = mapOf(memberOf(root, "components"));
    });
    package->name = file;
    return package;
}

/// Finds a style in this package or in those that it uses; null if there is none.
const Value* Package::style(const std::string& styleName) const {
    if (const auto own = mStyles.find(styleName); own != mStyles.end()) return &own->second;
    // Looks into the used packages in their order, but not into those that they use in turn.
    // `find` may load a package here.
    for (const std::string& use : mUses) {
        const Package* other = find(use);
        if (!other) continue;
        if (const auto found = other->mStyles.find(styleName); found != other->mStyles.end()) return &found->second;
    }
    return nullptr;
}

/// Replaces each entry "style" by the fields of the named styles, separated by spaces. Later styles override earlier
/// ones, and the fields beside "style" override both.
Value Package::resolve(const Value& fields) const {
    const auto* map = std::get_if<Value::Map>(&fields.data);
    // Other values stay as they are, lists included, so a "style" inside a list's entries is not
    // replaced.
    if (!map) return fields;
    const auto result = std::make_shared<ValueMap>();
    const std::string names = textOf(memberOf(fields, "style"));
    for (std::string_view rest = names; !rest.empty();) {
        // For "title red" the first round takes "title", the second "red". If both define a
        // colour, that of "red" remains, unless the fields themselves name one.
        const size_t end = std::min(rest.find(' '), rest.size());
        const std::string styleName(rest.substr(0, end));
        const Value* found = style(styleName);
        if (!found) throw FormatError("there is no style \"" + styleName + "\"");
        for (const auto& [key, value] : mapOf(*found)) (*result)[key] = value;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    // Runs last so that own fields win. Nested maps are resolved too and may name styles of their
    // own.
    for (const auto& [key, value] : **map)
        if (key != "style") (*result)[key] = resolve(value);
    return result;
}

/// Converts fields to a Lua table once, because `fill` needs one each time a component is built or a page selected.
static Value toScriptTable(const Value& fields) {
    // Without fields the result is null, and no table is created.
    if (mapOf(fields).empty()) return {};
    ScriptValue table;
    withValueOnStack(fields, [&](lua_State* L) { table = Converter<ScriptValue>::get(L, -1); });
    return table;
}

ElementDefinition Package::readElement(const Value& from, const std::string& path) const {
    ElementDefinition definition;
    definition.path = path;
    withErrorPath(path, [&] {
        rejectUnknownKeys(from, {"name", "type", "x", "y", "w", "h", "relations", "style", "fields", "children"});
        definition.name = textOf(memberOf(from, "name"));
        const std::string type = textOf(memberOf(from, "type"), "component");
        if (type.starts_with(Scheme))
            definition.url = type;
        else
            definition.type = &typeOf(type);
        definition.x = lengthOf(from, "x").value_or(0);
        definition.y = lengthOf(from, "y").value_or(0);
        definition.width = lengthOf(from, "w");
        definition.height = lengthOf(from, "h");
        definition.relations = textOf(memberOf(from, "relations"));
        ValueMap fields = mapOf(memberOf(from, "fields"));
        // Moved in among the fields, so that `resolve` handles both at once. It replaces a "style"
        // written inside "fields".
        if (const Value& style = memberOf(from, "style"); !style.isNull()) fields["style"] = style;
        definition.fields = toScriptTable(resolve(std::make_shared<ValueMap>(std::move(fields))));
    });
    // Outside of `withErrorPath`, because a child's path already contains this one and would
    // otherwise be repeated at each level.
    const Args& children = listOf(memberOf(from, "children"));
    for (size_t i = 0; i < children.size(); ++i)
        definition.children.push_back(
            readElement(children[i], fmt::format("{}/{}", path, textOf(memberOf(children[i], "name"), std::to_string(i)))));
    return definition;
}

std::shared_ptr<const ComponentDefinition> Package::definition(const std::string& component) {
    if (const auto cached = mDefinitions.find(component); cached != mDefinitions.end()) return cached->second;
    const auto found = mComponents.find(component);
    if (found == mComponents.end()) return nullptr;
    const Value& from = found->second;
    const std::string path = name + ": " + component;
    const auto definition = std::make_shared<ComponentDefinition>();
    // Equals the part before the hyphen in the names of translations, for example "shop.window".
    // It uses the id, which may differ from the package's name.
    definition->key = mId + "." + component;
    ValueMap root;
    withErrorPath(path, [&] {
        rejectUnknownKeys(from, {"type", "size", "style", "fields", "children", "controllers", "transitions"});
        const Args& size = listOf(memberOf(from, "size"));
        if (size.size() != 2) throw FormatError("a component has a size of two numbers");
        definition->size = {static_cast<float>(numberOf(size[0])), static_cast<float>(numberOf(size[1]))};
        // Copies just the keys that an element may have, since `readElement` rejects "size",
        // "controllers" and "transitions".
        for (const char* key : {"type", "style", "fields", "children"})
            if (const Value& value = memberOf(from, key); !value.isNull()) root[key] = value;
        for (const auto& [key, pages] : mapOf(memberOf(from, "controllers"))) {
            ControllerDefinition& controller = definition->controllers.emplace_back();
            controller.name = key;
            for (const auto& [page, changes] : mapOf(pages)) controller.pages.push_back({page, toScriptTable(resolve(changes))});
            if (controller.pages.empty()) throw FormatError("controller " + key + " has no pages");
        }
        for (const auto& [key, steps] : mapOf(memberOf(from, "transitions")))
            for (const Value& step : listOf(steps)) {
                rejectUnknownKeys(step, {"target", "field", "from", "to", "time", "delay"});
                const TweenField& field = TweenField::find(textOf(memberOf(step, "field")));
                // A missing start or end means the field's default value, so a step may give only
                // the one that differs. Time and delay default to 0.
                definition->transitions[key].push_back({textOf(memberOf(step, "target")), &field,
                                                        lengthOf(step, "from").value_or(field.defaultValue),
                                                        lengthOf(step, "to").value_or(field.defaultValue),
                                                        lengthOf(step, "time").value_or(0), lengthOf(step, "delay").value_or(0)});
            }
    });
    definition->root = readElement(std::make_shared<ValueMap>(std::move(root)), path);
    // With both set, `buildElement` neither stretches the root to a parent nor lets a text grow.
    definition->root.width = definition->size.x;
    definition->root.height = definition->size.y;
    // Stored only when complete. A component with an error is read again on the next call and
    // throws again.
    return mDefinitions[component] = definition;
}

// ------------------------------------------------------------------ registered packages, building components

void Package::add(std::shared_ptr<Package> package) {
    // A package replaces an earlier one with its name, not one with its id. `find` hands out plain
    // pointers, so do not keep them across a call of this or `unloadAll`.
    std::erase_if(packages(), [&](const auto& other) { return other->mName == package->mName; });
    packages().push_back(std::move(package));
}

Package* Package::find(const std::string& nameOrId) {
    for (const auto& package : packages())
        if (package->mName == nameOrId || package->mId == nameOrId) return package.get();
    // Files are found by name only: `loadPackage` rejects other names, so an id that differs from
    // the name works once the package is registered.
    const std::string path = "ui/" + nameOrId + ".json";
    auto found = isSafePath(path) ? std::dynamic_pointer_cast<Package>(findAsset(path)) : nullptr;
    if (!found) return nullptr;
    add(std::move(found));
    // `add` appends, so the last one is the package just loaded.
    return packages().back().get();
}

void Package::unloadAll() { packages().clear(); }

std::shared_ptr<const ComponentDefinition> Package::definitionOf(const std::string& url) {
    const PackageUrl parts(url);
    Package* package = parts.package.empty() ? nullptr : find(parts.package);
    return package ? package->definition(parts.item) : nullptr;
}

std::unique_ptr<Element> Package::build(const std::string& url) {
    constexpr int MaxDepth = 32;
    static int depth = 0;
    const struct Level {
        // Counts nested calls, which come through `buildElement`. The destructor also runs when an
        // exception leaves, so a failed component does not use up the depth for later ones.
        Level() { ++depth; }
        ~Level() { --depth; }
    } level;
    if (depth > MaxDepth) throw FormatError(url + " contains itself");
    const auto definition = definitionOf(url);
    if (!definition) throw ArgumentError("there is no component " + url);
    // A copy, because the cached definition is shared by all elements built from it.
    ElementDefinition root = definition->root;
    root.fields = {};  // set below, because they may name controllers, which need the children
    std::unique_ptr<Element> element = buildElement(root, definition->size);
    // Removes the defaults that `buildElement` gave the root. Whoever places the component
    // decides, as the outer `buildElement` does for a nested one.
    element->setRelations("");
    if (auto* group = dynamic_cast<Group*>(element.get())) {
        // If the root's type is itself a component, the inner `build` has already added that
        // definition, and the group then has both.
        group->addDefinition(definition);
        const PackageUrl parts(url);
        // The page in a URL belongs to the first controller. It is selected before the fields are
        // set, so they have the last word.
        if (!parts.page.empty() && !definition->controllers.empty())
            group->controller(definition->controllers[0].name)->selectPage(parts.page);
    }
    tryRun(definition->root.path, [&] { fill(*element, definition->root.fields); });
    // After the fields, whose texts the translations replace. The last argument is empty because a
    // new element has shown no translation yet.
    for (const auto& [path, text] : translationsOf(definition->key)) element->applyTranslation(path, text, "");
    return element;
}

Element* Package::create(const std::string& package, const std::string& component) {
    const std::string url = fmt::format("{}{}/{}", Scheme, package, component);
    // Checked first, since `build` throws for a missing component, while a script gets a visible
    // placeholder.
    auto owned = definitionOf(url) ? build(url) : makePlaceholder(url, "a script");
    Element* element = owned.get();
    // The root takes ownership, and the caller gets a plain pointer to the detached element.
    Root::get().addDetached(std::move(owned));
    return element;
}

std::vector<std::string> Package::components() const {
    std::vector<std::string> names;
    for (const auto& [component, definition] : mComponents) names.push_back(component);
    return names;
}

std::shared_ptr<Texture> Package::texture(const std::string& url) {
    const PackageUrl parts(url);
    const Package* package = find(parts.package);
    if (!package || !package->mImages.contains(parts.item)) return nullptr;
    // Paths are relative to the package's file: "img/coin.png" in "ui/shop.json" is
    // "ui/img/coin.png". Without a slash, `rfind` returns npos, which wraps to 0 and gives an
    // empty folder.
    const std::string folder = package->name.substr(0, package->name.rfind('/') + 1);
    return std::dynamic_pointer_cast<Texture>(findAsset(folder + textOf(package->mImages.at(parts.item))));
}

// ------------------------------------------------------------------ texts

static void forEachTextIn(const Value& fields, const std::string& key,
                          const std::function<void(const std::string&, const std::string&)>& visit) {
    // Any string counts, whatever its field. "text" adds nothing to the key, so the title's text
    // is "shop.window-title", while the items of a list named "goods" are
    // "shop.window-goods.items.0", as `List::applyTranslation` expects.
    if (const auto* text = std::get_if<std::string>(&fields.data)) return visit(key, *text);
    if (const auto* list = std::get_if<Value::List>(&fields.data))
        for (size_t i = 0; i < (*list)->size(); ++i) forEachTextIn((**list)[i], fmt::format("{}.{}", key, i), visit);
    if (const auto* map = std::get_if<Value::Map>(&fields.data))
        for (const auto& [field, value] : **map)
            forEachTextIn(value, field == "text" ? key : key + (key.ends_with('-') ? "" : ".") + field, visit);
}

void forEachText(const Value& package, const std::function<void(const std::string&, const std::string&)>& visit) {
    const std::string id = textOf(memberOf(package, "id"), textOf(memberOf(package, "name")));
    // A std::function, because the lambda has to call itself for the children.
    const std::function<void(const Value&, const std::string&, const std::string&)> walk =
        [&](const Value& element, const std::string& component, const std::string& path) {
            // Visits only what stands in "fields"; texts in the package's styles or in controller
            // pages are not reported.
            forEachTextIn(memberOf(element, "fields"), component + path, visit);
            const Args& children = listOf(memberOf(element, "children"));
            for (size_t i = 0; i < children.size(); ++i) {
                // Names are preferred to indices, which would also count the children of a base component.
                const std::string step = textOf(memberOf(children[i], "name"), std::to_string(i));
                walk(children[i], component, path.empty() ? step : path + "." + step);
            }
        };
    for (const auto& [name, component] : mapOf(memberOf(package, "components")))
        walk(component, fmt::format("{}.{}-", id, name), "");
}
}  // namespace ui

using namespace ui;

static std::shared_ptr<Asset> loadPackage(const std::string& bytes, const std::string& file) {
    auto package = Package::parse(bytes, file);
    // `Package::find` looks for the file of a name, and must not replace another package, which may be in use.
    if (file != "ui/" + package->packageName() + ".json")
        throw FormatError(fmt::format("{}: a package is named after its file, not \"{}\"", file, package->packageName()));
    return package;
}
// The comma expression registers the loader during static initialisation; the variable exists only
// to hold it.
[[maybe_unused]] static const bool isRegistered = (registerAssetLoader("package", loadPackage), true);
static ClassBinding<Package, Asset> package("UI.Package", {
    {"name", property(&Package::packageName)},
    {"id", property(&Package::id)},
    {"components", property(&Package::components)},
    {"Create", &Package::create},
    {"Find", &Package::find},
});
