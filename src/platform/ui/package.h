#pragma once
#include "platform/files/assets.h"
#include "platform/files/texture.h"
#include "platform/ui/definition.h"

namespace ui {

/// A UI package: a JSON file that defines components, styles and images (see content/ui/README.md). A component's URL
/// is "ui://package/Component"; "ui://package/Component#page" also selects a page of its first controller.
///
/// Registered packages are kept until `unloadAll`, which `Root::destroy` calls.
class Package : public Asset {
   public:
    /// Throws a FormatError that names the file and the path within it.
    static std::shared_ptr<Package> parse(std::string_view json, const std::string& file);
    /// Registers a package under its name and id. Replaces a package with the same name.
    static void add(std::shared_ptr<Package> package);
    /// Returns a registered package, or loads "ui/NAME.json" from the assets. Null if there is neither.
    static Package* find(const std::string& nameOrId);
    static void unloadAll();

    /// Creates a component. Throws if it is missing or invalid.
    static std::unique_ptr<Element> build(const std::string& url);
    /// Creates a component for scripts, detached from the tree. A missing one is logged and replaced by a placeholder.
    static Element* create(const std::string& package, const std::string& component);
    /// Null if there is no such component. Throws if it is invalid.
    static std::shared_ptr<const ComponentDefinition> definitionOf(const std::string& url);

    const std::string& packageName() const { return mName; }
    const std::string& id() const { return mId; }
    std::vector<std::string> components() const;
    /// Returns an image of a package by its URL, or null. The files are in the package's folder.
    static std::shared_ptr<Texture> texture(const std::string& url);

   private:
    std::shared_ptr<const ComponentDefinition> definition(const std::string& component);
    ElementDefinition readElement(const Value& from, const std::string& path) const;
    Value resolve(const Value& fields) const;
    const Value* style(const std::string& name) const;

    std::string mName, mId;
    std::vector<std::string> mUses;
    ValueMap mStyles, mComponents, mImages;
    std::map<std::string, std::shared_ptr<const ComponentDefinition>> mDefinitions;
};

/// Calls `visit` with every text in a package's components and its key in translation files: "common.Dialog-2.0.title".
void forEachText(const Value& package, const std::function<void(const std::string& key, const std::string& text)>& visit);
}  // namespace ui
