/*
 * Switches pages by taking back field values and setting new ones. `fill` applies the changes of
 * the chosen page to the owner and notes in `mUndo` how to reverse them, and the next `select`
 * runs these notes first.
 */
#include "platform/ui/controller.h"

#include <algorithm>

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"

namespace ui {

int Controller::indexOf(const std::string& page) const {
    const auto found = std::ranges::find(mDefinition.pages, page, &PageDefinition::name);
    return found == mDefinition.pages.end() ? -1 : static_cast<int>(found - mDefinition.pages.begin());
}

void Controller::select(int page) {
    if (page == mSelected) return;
    // Checked before anything is restored, so that an unknown page leaves the current one intact.
    if (page < 0 || page >= pageCount())
        throw RangeError(fmt::format("controller {} has no page {}, only 0 to {}", name(), page, pageCount() - 1));
    const Undo undo = std::exchange(mUndo, {});
    // Runs backwards: if a page set a field twice, the oldest value is written last and stays.
    for (auto restore = undo.rbegin(); restore != undo.rend(); ++restore) (*restore)();
    mSelected = page;
    fill(mOwner, mDefinition.pages[static_cast<size_t>(page)].changes, &mUndo);
    dispatch("onChanged");
}

void Controller::selectPage(const std::string& page) {
    const int index = indexOf(page);
    if (index < 0) throw ArgumentError("controller " + name() + " has no page \"" + page + "\"");
    select(index);
}
}  // namespace ui

using namespace ui;

static ClassBinding<Controller, Dispatcher> controller("UI.Controller", {
    {"name", property(&Controller::name)},
    {"selectedIndex", property(&Controller::selected, &Controller::select)},
    {"selectedPage", property(&Controller::selectedPage, &Controller::selectPage)},
    {"pageCount", property(&Controller::pageCount)},
    UI_EVENT(onChanged),
});
