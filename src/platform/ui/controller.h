#pragma once
#include "platform/ui/definition.h"
#include "platform/ui/fill.h"

namespace ui {
class Group;

/// Switches a component between named pages. A page sets fields of the component and its children; leaving it puts back
/// what was there before.
class Controller : public Dispatcher {
   public:
    Controller(Group& owner, const ControllerDefinition& design) : mOwner(owner), mDesign(design) {}
    const std::string& name() const { return mDesign.name; }
    int selected() const { return mSelected; }
    void select(int page);  ///< throws for a page that is not there
    const std::string& selectedPage() const { return mDesign.pages[static_cast<size_t>(mSelected)].name; }
    void selectPage(const std::string& page);
    bool hasPage(const std::string& page) const { return indexOf(page) >= 0; }
    int pageCount() const { return static_cast<int>(mDesign.pages.size()); }

   private:
    int indexOf(const std::string& page) const;
    Group& mOwner;
    const ControllerDefinition& mDesign;
    int mSelected = -1;
    Undo mUndo;
};
}  // namespace ui
