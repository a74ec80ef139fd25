#pragma once
#include "platform/files/assets.h"
#include "platform/files/texture.h"
#include "platform/ui/definition.h"

namespace ui {

/// Components that scripts and other components make by name, described in JSON: content/ui/README.md says how. An
/// address is "ui://package/Component", and "ui://package/Component#page" with a page of its first controller.
class Package : public Asset {
   public:
    /// Throws a FormatError that names the file and the place.
    static std::shared_ptr<Package> parse(std::string_view json, const std::string& file);
    /// Makes it known by its name and id; an earlier one of the same name gives way.
    static void add(std::shared_ptr<Package> package);
    /// A package that is not known yet may lie among the assets. Null when there is none.
    static Package* find(const std::string& nameOrId);
    static void unloadAll();

    /// Throws when there is no such component, or a broken one.
    static std::unique_ptr<Element> build(const std::string& address);
    /// For scripts: a plain square, with a log line, when there is none.
    static Element* create(const std::string& package, const std::string& component);
    static std::shared_ptr<const ComponentDesign> definitionOf(const std::string& address);

    const std::string& packageName() const { return mName; }
    const std::string& id() const { return mId; }
    std::vector<std::string> components() const;
    /// A picture that lies beside its package; null without one.
    static std::shared_ptr<Texture> texture(const std::string& address);

   private:
    std::shared_ptr<const ComponentDesign> definition(const std::string& component);
    ElementDefinition readElement(const Value& from, const std::string& place) const;
    Value resolve(const Value& fields) const;
    const Value* style(const std::string& name) const;

    std::string mName, mId;
    std::vector<std::string> mUses;
    ValueMap mStyles, mComponents, mPictures;
    std::map<std::string, std::shared_ptr<const ComponentDesign>> mDesigns;
};

/// Every text in a package's components, with the name by which a translation finds it: "common.Dialog-2.0.title".
void forEachText(const Value& package, const std::function<void(const std::string& name, const std::string& text)>& act);
}  // namespace ui
