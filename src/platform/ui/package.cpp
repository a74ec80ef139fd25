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
    static std::vector<std::shared_ptr<Package>> known;
    return known;
}

void rejectUnknownKeys(const Value& map, std::initializer_list<std::string_view> known) {
    for (const auto& [key, value] : mapOf(map))
        if (std::ranges::find(known, key) == known.end()) throw FormatError("\"" + key + "\" means nothing here");
}

std::optional<float> lengthOf(const Value& from, std::string_view name) {
    const Value& value = memberOf(from, name);
    if (value.isNull()) return std::nullopt;
    return static_cast<float>(numberOf(value));
}

/// "text" is UI.Text; other classes go by their full name.
const Class& typeOf(const std::string& name) {
    std::string full = "UI." + name;
    full[3] = static_cast<char>(std::toupper(full[3]));
    const Class* type = findClass(full);
    if (!type) type = findClass(name);
    if (!type || !type->make || !type->is(classOf<Element>())) throw FormatError("there is no element \"" + name + "\"");
    return *type;
}

template <class Act>
auto withErrorPath(const std::string& place, Act act) {
    try {
        return act();
    } catch (const std::exception& error) {
        throw FormatError(place + ": " + error.what());
    }
}

/// A plain square where a component should be.
std::unique_ptr<Element> makePlaceholder(const std::string& address, const std::string& place) {
    Root::get().reportMissing(place + ": there is no component " + address);
    auto marker = std::make_unique<Group>();
    marker->setSize(48, 48);
    auto square = std::make_unique<Shape>();
    square->setSize(48, 48);
    square->setRelations("left right top bottom");
    marker->add(std::move(square));
    return marker;
}

std::unique_ptr<Element> buildElement(const ElementDefinition& design, Vec2 room) {
    const bool isMissing = !design.type && !Package::definitionOf(design.address);
    std::unique_ptr<Element> element;
    if (design.type)
        element.reset(static_cast<Element*>(design.type->make().release()));
    else if (isMissing)
        element = makePlaceholder(design.address, design.path);
    else
        element = Package::build(design.address);
    element->name = design.name;
    element->setPlace(design.x + element->x(), design.y + element->y());  // one that fits stands within its box

    // What has no size fills its parent; texts are as large as their letters, components as they were drawn.
    auto* const text = dynamic_cast<Text*>(element.get());
    std::string relations = design.relations;
    Vec2 size{element->width(), element->height()};
    if (text) {
        text->growsWidth = !design.width;
        text->growsHeight = !design.height;
    } else if (design.type) {
        size = {room.x - design.x, room.y - design.y};
        if (relations.empty()) relations = design.width ? "left" : "left right";
        if (design.relations.empty()) relations += design.height ? " top" : " top bottom";
    }
    element->setSize(design.width.value_or(size.x), design.height.value_or(size.y));
    withErrorPath(design.path, [&] { element->setRelations(relations); });

    if (auto* group = dynamic_cast<Group*>(element.get()))
        for (const ElementDefinition& child : design.children)
            group->add(buildElement(child, {element->width(), element->height()}));
    if (isMissing) return element;
    tryRun(design.path, [&] { fill(*element, design.fields); });
    return element;
}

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

// ------------------------------------------------------------------ reading

std::shared_ptr<Package> Package::parse(std::string_view json, const std::string& file) {
    const Value all = parseJson(json, file);
    const auto made = std::make_shared<Package>();
    withErrorPath(file, [&] {
        rejectUnknownKeys(all, {"name", "id", "uses", "fonts", "styles", "pictures", "components"});
        made->mName = textOf(memberOf(all, "name"));
        if (made->mName.empty()) throw FormatError("the package has no name");
        made->mId = textOf(memberOf(all, "id"), made->mName);
        for (const Value& use : listOf(memberOf(all, "uses"))) made->mUses.push_back(use.as<std::string>());
        for (const auto& [font, path] : mapOf(memberOf(all, "fonts"))) registerFont(font, path.as<std::string>());
        made->mStyles = mapOf(memberOf(all, "styles"));
        made->mPictures = mapOf(memberOf(all, "pictures"));
        made->mComponents = mapOf(memberOf(all, "components"));
    });
    made->name = file;
    return made;
}

const Value* Package::style(const std::string& wanted) const {
    if (const auto own = mStyles.find(wanted); own != mStyles.end()) return &own->second;
    for (const std::string& use : mUses) {
        const Package* other = find(use);
        if (!other) continue;
        if (const auto found = other->mStyles.find(wanted); found != other->mStyles.end()) return &found->second;
    }
    return nullptr;
}

/// Puts the fields of styles in the place of their names; what stands beside a name is stronger.
Value Package::resolve(const Value& fields) const {
    const auto* map = std::get_if<Value::Map>(&fields.data);
    if (!map) return fields;
    const auto result = std::make_shared<ValueMap>();
    const std::string names = textOf(memberOf(fields, "style"));
    for (std::string_view rest = names; !rest.empty();) {
        const size_t end = std::min(rest.find(' '), rest.size());
        const std::string word(rest.substr(0, end));
        const Value* found = style(word);
        if (!found) throw FormatError("there is no style \"" + word + "\"");
        for (const auto& [key, value] : mapOf(*found)) (*result)[key] = value;
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    for (const auto& [key, value] : **map)
        if (key != "style") (*result)[key] = resolve(value);
    return result;
}

/// Values that are filled in again and again wait as tables of the script engine.
static Value toScriptTable(const Value& fields) {
    if (mapOf(fields).empty()) return {};
    ScriptValue table;
    withValueOnStack(fields, [&](lua_State* L) { table = Conv<ScriptValue>::get(L, -1); });
    return table;
}

ElementDefinition Package::readElement(const Value& from, const std::string& place) const {
    ElementDefinition design;
    design.path = place;
    withErrorPath(place, [&] {
        rejectUnknownKeys(from, {"name", "type", "x", "y", "w", "h", "relations", "style", "fields", "children"});
        design.name = textOf(memberOf(from, "name"));
        const std::string type = textOf(memberOf(from, "type"), "component");
        if (type.starts_with(Scheme))
            design.address = type;
        else
            design.type = &typeOf(type);
        design.x = lengthOf(from, "x").value_or(0);
        design.y = lengthOf(from, "y").value_or(0);
        design.width = lengthOf(from, "w");
        design.height = lengthOf(from, "h");
        design.relations = textOf(memberOf(from, "relations"));
        ValueMap fields = mapOf(memberOf(from, "fields"));
        if (const Value& style = memberOf(from, "style"); !style.isNull()) fields["style"] = style;
        design.fields = toScriptTable(resolve(std::make_shared<ValueMap>(std::move(fields))));
    });
    const Args& children = listOf(memberOf(from, "children"));
    for (size_t i = 0; i < children.size(); ++i)
        design.children.push_back(
            readElement(children[i], fmt::format("{}/{}", place, textOf(memberOf(children[i], "name"), std::to_string(i)))));
    return design;
}

std::shared_ptr<const ComponentDesign> Package::definition(const std::string& component) {
    if (const auto known = mDesigns.find(component); known != mDesigns.end()) return known->second;
    const auto found = mComponents.find(component);
    if (found == mComponents.end()) return nullptr;
    const Value& from = found->second;
    const std::string place = name + ": " + component;
    const auto made = std::make_shared<ComponentDesign>();
    made->key = mId + "." + component;
    ValueMap root;
    withErrorPath(place, [&] {
        rejectUnknownKeys(from, {"type", "size", "style", "fields", "children", "controllers", "transitions"});
        const Args& size = listOf(memberOf(from, "size"));
        if (size.size() != 2) throw FormatError("a component has a size of two numbers");
        made->size = {static_cast<float>(numberOf(size[0])), static_cast<float>(numberOf(size[1]))};
        for (const char* key : {"type", "style", "fields", "children"})
            if (const Value& value = memberOf(from, key); !value.isNull()) root[key] = value;
        for (const auto& [key, pages] : mapOf(memberOf(from, "controllers"))) {
            ControllerDefinition& controller = made->controllers.emplace_back();
            controller.name = key;
            for (const auto& [page, changes] : mapOf(pages)) controller.pages.push_back({page, toScriptTable(resolve(changes))});
            if (controller.pages.empty()) throw FormatError("controller " + key + " has no pages");
        }
        for (const auto& [key, steps] : mapOf(memberOf(from, "transitions")))
            for (const Value& step : listOf(steps)) {
                rejectUnknownKeys(step, {"target", "field", "from", "to", "time", "delay"});
                const TweenField& field = TweenField::find(textOf(memberOf(step, "field")));
                made->transitions[key].push_back({textOf(memberOf(step, "target")), &field,
                                               lengthOf(step, "from").value_or(field.defaultValue),
                                               lengthOf(step, "to").value_or(field.defaultValue),
                                               lengthOf(step, "time").value_or(0), lengthOf(step, "delay").value_or(0)});
            }
    });
    made->root = readElement(std::make_shared<ValueMap>(std::move(root)), place);
    made->root.width = made->size.x;
    made->root.height = made->size.y;
    return mDesigns[component] = made;
}

// ------------------------------------------------------------------ known packages

void Package::add(std::shared_ptr<Package> package) {
    std::erase_if(packages(), [&](const auto& known) { return known->mName == package->mName; });
    packages().push_back(std::move(package));
}

Package* Package::find(const std::string& nameOrId) {
    for (const auto& known : packages())
        if (known->mName == nameOrId || known->mId == nameOrId) return known.get();
    const std::string path = "ui/" + nameOrId + ".json";
    auto found = isSafePath(path) ? std::dynamic_pointer_cast<Package>(findAsset(path)) : nullptr;
    if (!found) return nullptr;
    add(std::move(found));
    return packages().back().get();
}

void Package::unloadAll() { packages().clear(); }

std::shared_ptr<const ComponentDesign> Package::definitionOf(const std::string& url) {
    const PackageUrl address(url);
    Package* package = address.package.empty() ? nullptr : find(address.package);
    return package ? package->definition(address.item) : nullptr;
}

std::unique_ptr<Element> Package::build(const std::string& url) {
    constexpr int Deepest = 32;
    static int depth = 0;
    const struct Level {
        Level() { ++depth; }
        ~Level() { --depth; }
    } level;
    if (depth > Deepest) throw FormatError(url + " stands in itself");
    const auto design = definitionOf(url);
    if (!design) throw ArgumentError("there is no component " + url);
    ElementDefinition root = design->root;
    root.fields = {};  // they may name controllers, which come after the children
    std::unique_ptr<Element> element = buildElement(root, design->size);
    element->setRelations("");
    if (auto* group = dynamic_cast<Group*>(element.get())) {
        group->addDefinition(design);
        const PackageUrl address(url);
        if (!address.page.empty() && !design->controllers.empty())
            group->controller(design->controllers[0].name)->selectPage(address.page);
    }
    tryRun(design->root.path, [&] { fill(*element, design->root.fields); });
    for (const auto& [path, text] : translationsOf(design->key)) element->applyTranslation(path, text, "");
    return element;
}

Element* Package::create(const std::string& package, const std::string& component) {
    const std::string address = fmt::format("{}{}/{}", Scheme, package, component);
    auto owned = definitionOf(address) ? build(address) : makePlaceholder(address, "a script");
    Element* made = owned.get();
    Root::get().addDetached(std::move(owned));
    return made;
}

std::vector<std::string> Package::components() const {
    std::vector<std::string> names;
    for (const auto& [component, from] : mComponents) names.push_back(component);
    return names;
}

std::shared_ptr<Texture> Package::texture(const std::string& url) {
    const PackageUrl address(url);
    const Package* package = find(address.package);
    if (!package || !package->mPictures.contains(address.item)) return nullptr;
    const std::string folder = package->name.substr(0, package->name.rfind('/') + 1);
    return std::dynamic_pointer_cast<Texture>(findAsset(folder + textOf(package->mPictures.at(address.item))));
}

// ------------------------------------------------------------------ texts

static void eachTextOf(const Value& fields, const std::string& name,
                       const std::function<void(const std::string&, const std::string&)>& act) {
    if (const auto* text = std::get_if<std::string>(&fields.data)) return act(name, *text);
    if (const auto* list = std::get_if<Value::List>(&fields.data))
        for (size_t i = 0; i < (*list)->size(); ++i) eachTextOf((**list)[i], fmt::format("{}.{}", name, i), act);
    if (const auto* map = std::get_if<Value::Map>(&fields.data))
        for (const auto& [key, value] : **map)
            eachTextOf(value, key == "text" ? name : name + (name.ends_with('-') ? "" : ".") + key, act);
}

void forEachText(const Value& package, const std::function<void(const std::string&, const std::string&)>& act) {
    const std::string id = textOf(memberOf(package, "id"), textOf(memberOf(package, "name")));
    const std::function<void(const Value&, const std::string&, const std::string&)> walk =
        [&](const Value& element, const std::string& component, const std::string& path) {
            eachTextOf(memberOf(element, "fields"), component + path, act);
            const Args& children = listOf(memberOf(element, "children"));
            for (size_t i = 0; i < children.size(); ++i) {
                // By name where there is one: numbers also count the children of what a component builds upon.
                const std::string step = textOf(memberOf(children[i], "name"), std::to_string(i));
                walk(children[i], component, path.empty() ? step : path + "." + step);
            }
        };
    for (const auto& [name, component] : mapOf(memberOf(package, "components")))
        walk(component, fmt::format("{}.{}-", id, name), "");
}
}  // namespace ui

using namespace ui;

[[maybe_unused]] static const bool isAsset = [] {
    registerAssetLoader("package", [](const std::string& bytes, const std::string& file) -> std::shared_ptr<Asset> {
        return Package::parse(bytes, file);
    });
    return true;
}();
static ClassBinding<Package, Asset> package("UI.Package", {
    {"name", property(&Package::packageName)},
    {"id", property(&Package::id)},
    {"components", property(&Package::components)},
    {"Create", &Package::create},
    {"Find", &Package::find},
});
