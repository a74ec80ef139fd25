#pragma once
#include "platform/ui/definition.h"
#include "platform/ui/fill.h"

namespace ui {
class Group;

/// Switches a component between named pages. Selecting a page sets fields of the component and its children; leaving
/// the page restores their earlier values.
class Controller : public Dispatcher {
   public:
    Controller(Group& owner, const ControllerDefinition& definition) : mOwner(owner), mDefinition(definition) {}
    const std::string& name() const { return mDefinition.name; }
    int selected() const { return mSelected; }
    void select(int page);  ///< throws a RangeError for an unknown page
    const std::string& selectedPage() const { return mDefinition.pages[static_cast<size_t>(mSelected)].name; }
    void selectPage(const std::string& page);  ///< throws an ArgumentError for an unknown page
    bool hasPage(const std::string& page) const { return indexOf(page) >= 0; }
    int pageCount() const { return static_cast<int>(mDefinition.pages.size()); }

   private:
    int indexOf(const std::string& page) const;
    Group& mOwner;
    const ControllerDefinition& mDefinition;
    int mSelected = -1;  // -1 only until the group selects page 0
    Undo mUndo;          // restores what the current page changed
};
}  // namespace ui
