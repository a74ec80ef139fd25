/*
 * Shows many items with a small pool of child elements. A new count, new data or scrolling leads
 * to `arrange`, which finds the visible indices, releases the cells outside of them, takes or
 * builds a cell for each visible item, places it and renders it if it is out of date. `refresh`
 * marks the cells as out of date first. The pool `mCells` holds plain pointers to children, so
 * cells that scripts have removed are dropped before and after rendering. A click climbs from its
 * target to a cell and selects the item there.
 */
#include "platform/ui/list.h"

#include <algorithm>
#include <cmath>

#include "platform/ui/button.h"
#include "platform/ui/fill.h"
#include "platform/ui/localisation.h"
#include "platform/ui/package.h"
#include "platform/ui/root.h"
#include "platform/ui/shape.h"
#include "platform/ui/binding_helpers.h"
#include "platform/log.h"

namespace ui {
List::List() { layout = Layout::Column; }

void List::setNumItems(int count) {
    if (count < 0) throw RangeError("a list cannot have " + std::to_string(count) + " items");
    mCount = count;
    // An index chosen before the items exist survives if it fits: after `select(5)`, a count of 10
    // keeps it and a count of 3 resets it to -1.
    if (mSelected >= count) mSelected = -1;
    scrollTo(scrolled());
    refresh();
}
void List::setItems(Args items) {
    mItems = std::move(items);
    setNumItems(static_cast<int>(mItems.size()));
}
void List::refresh() {
    for (Cell& cell : mCells) cell.isUpToDate = false;
    arrange();
}

// ------------------------------------------------------------------ layout

int List::columns() const {
    if (layout == Layout::Shared && across > 0) return across;
    // At least 1 even for an empty list, because `cellRect` divides by the result.
    if (layout != Layout::Grid) return layout == Layout::Column ? 1 : std::max(mCount, 1);
    const float space = width() - 2 * padding;
    // n cells need only n - 1 gaps, so one gap is added to the space: 320 with cells of 100 and a
    // gap of 10 gives 330 / 110 = 3 columns.
    return std::max(1, toInt((space + gap) / std::max(mCellSize.x + gap, 1.0f)));
}

Rect List::cellRect(int index) const {
    const float space = width() - 2 * padding;
    const int perRow = columns();
    const auto column = static_cast<float>(index % perRow), row = static_cast<float>(index / perRow);
    Vec2 size = mCellSize;
    float gapX = gap;
    if (layout == Layout::Column) size.x = space;
    if (layout == Layout::Shared) {  // the last row may have fewer cells, which are wider
        // 7 items in rows of 3 make 6 / 3 + 1 = 3 rows. Item 6 is alone in the last one, min(3, 7
        // - 6) = 1, and gets the full width.
        const int rows = (mCount - 1) / perRow + 1, inThisRow = std::min(perRow, mCount - index / perRow * perRow);
        size = {(space + gap) / static_cast<float>(inThisRow) - gap,
                (height() - 2 * padding + gap) / static_cast<float>(rows) - gap};
    }
    // Spreads the leftover space between the columns: 3 cells of 100 in 320 are 10 apart, even if
    // `gap` is 5. A single column would divide by zero.
    if (layout == Layout::Grid && perRow > 1)
        gapX = (space - static_cast<float>(perRow) * size.x) / static_cast<float>(perRow - 1);
    return {padding + column * (size.x + gapX), padding + row * (size.y + gap), size.x, size.y};
}

Vec2 List::contentSize() const {
    if (mCount == 0) return {};
    const Rect last = cellRect(mCount - 1);
    const bool isHorizontal = layout == Layout::Row;
    return {isHorizontal ? last.x + last.width + padding : 0, isHorizontal ? 0 : last.y + last.height + padding};
}

/// Returns the indices of the first visible item and of the one after the last.
std::pair<int, int> List::visibleRange() const {
    const bool isHorizontal = layout == Layout::Row;
    const float rowLength = (isHorizontal ? mCellSize.x : mCellSize.y) + gap;  // with its gap, along the scroll axis
    if (layout == Layout::Shared) return {0, mCount};
    if (rowLength <= 0) return {0, 0};
    // The offset is negative once scrolled. With an offset of -130, a height of 200, cells of 50,
    // a gap of 10 and neither padding nor bleed, the view spans 130 to 330: floor(140 / 60) = 2
    // and ceil(330 / 60) = 6, so items 2 to 5 get cells.
    const float from = (isHorizontal ? -mContentOffset.x : -mContentOffset.y) - padding - bleed;
    const float to = from + (isHorizontal ? width() : height()) + 2 * bleed;
    const int perRow = isHorizontal ? 1 : columns();
    const auto itemsIn = [&](float rows) {
        // Multiplied in 64 bits and limited to the item count before narrowing, since rows times
        // columns may exceed an int.
        return static_cast<int>(std::clamp<int64_t>(int64_t{toInt(rows)} * perRow, 0, mCount));
    };
    return {itemsIn(std::floor((from + gap) / rowLength)), itemsIn(std::ceil(to / rowLength))};
}

void List::scrollToItem(int index) {
    if (mCount == 0) return;
    const Rect rect = cellRect(std::clamp(index, 0, mCount - 1));
    const Vec2 now = scrolled();
    // For a list 200 high without padding and an item from 300 to 350, positions 150 to 300 show
    // the whole item: 100 becomes 150, while 200 stays.
    scrollTo({std::clamp(now.x, rect.x + rect.width + padding - width(), rect.x - padding),
              std::clamp(now.y, rect.y + rect.height + padding - height(), rect.y - padding)});
}

// ------------------------------------------------------------------ cells

Element* List::cell(int index) const {
    const auto found = std::ranges::find(mCells, index, &Cell::index);
    // Unused cells carry -1, so a search for -1 would find one; the index check rejects it.
    return found == mCells.end() || index < 0 || indexOf(found->element) < 0 ? nullptr : found->element;
}

/// Returns the cell that shows the item already, otherwise an unused one, otherwise a new one.
List::Cell& List::acquireCell(int index) {
    const std::string& component = componentOf(index);
    const auto find = [&](int shownIndex) {
        return std::ranges::find_if(mCells, [&](const Cell& c) { return c.index == shownIndex && c.component == component; });
    };
    auto found = find(index);
    // An unused cell must have the same component, as its element cannot turn into another one.
    if (found == mCells.end()) found = find(-1);
    if (found == mCells.end()) {
        auto element = Package::definitionOf(component) ? Package::build(component) : std::make_unique<Shape>();
        found = mCells.insert(mCells.end(), {-1, component, element.get()});
        add(std::move(element));
    }
    if (found->index != index) found->isUpToDate = false;
    found->index = index;
    return *found;
}

/// Shows on a cell's button whether the item is selected. Ignores a cell that a script has removed since the last layout.
void List::showSelected(const Cell& cell) {
    if (indexOf(cell.element) < 0) return;
    if (auto* button = dynamic_cast<Button*>(cell.element)) button->setSelected(cell.index == mSelected);
}

void List::arrange() {
    // Rendering may call back into here. A nested run could erase or add cells while the loop
    // below holds a reference into `mCells`.
    if (mIsArranging) return;
    const auto forgetLostCells = [this] {  // scripts may remove or dispose cells
        std::erase_if(mCells, [this](const Cell& cell) { return indexOf(cell.element) < 0; });
    };
    forgetLostCells();
    if (!item.empty() && item != mMeasuredComponent) {
        const auto definition = Package::definitionOf(item);
        if (!definition) Root::get().reportMissing("list " + name + ": there is no component " + item);
        mCellSize = definition ? definition->size : Vec2{48, 48};  // size of the placeholders
        mMeasuredComponent = item;
    }
    mIsArranging = true;
    tryRun("list " + name, [&] {
        const auto [first, last] = visibleRange();
        // `first` is at least 0, so unused cells already fail the first test and `componentOf` is
        // not asked about -1.
        for (Cell& cell : mCells)  // releases cells of items that are no longer visible
            if (cell.index < first || cell.index >= last || cell.component != componentOf(cell.index)) cell.index = -1;
        for (int index = first; index < std::min(last, mCount); ++index) {  // a renderer may change the list
            Cell& cell = acquireCell(index);
            const Rect rect = cellRect(index);
            cell.element->setPlace(rect.x, rect.y);
            cell.element->setSize(rect.width, rect.height);
            if (cell.isUpToDate) continue;
            // Set before rendering: if the renderer calls `refresh`, the mark that it clears stays
            // cleared, and the cell is rendered again by a later `arrange`.
            cell.isUpToDate = true;
            if (!Package::definitionOf(cell.component)) continue;
            Element& element = *cell.element;
            tryRun("item " + std::to_string(index) + " of list " + name, [&] { render(index, element); });
        }
    });
    forgetLostCells();
    for (const Cell& cell : mCells) {
        cell.element->setVisible(cell.index >= 0);
        showSelected(cell);
    }
    mIsArranging = false;
}

void List::render(int index, Element& cell) {
    if (static_cast<size_t>(index) < mItems.size()) fill(cell, mItems[static_cast<size_t>(index)]);
    if (itemRenderer) itemRenderer(index, &cell);
}

void List::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    constexpr std::string_view Prefix = "items.";
    if (!path.starts_with(Prefix)) return Scroll::applyTranslation(path, text, before);
    // A name gives -1, which becomes a huge unsigned number and fails the size check below.
    const auto index = static_cast<size_t>(childIndex(path.substr(Prefix.size())));
    if (index >= mItems.size() || !std::holds_alternative<std::string>(mItems[index].data)) return;
    if (!before.empty() && mItems[index].as<std::string>() != before) return;
    mItems[index] = text;
    refresh();
}

// ------------------------------------------------------------------ clicks

void List::select(int index) {
    mSelected = index;
    for (size_t i = 0; i < mCells.size(); ++i) showSelected(mCells[i]);  // by index, because buttons call scripts
}

void List::handleEvent(Event& event) {
    Scroll::handleEvent(event);
    if (event.type != "onClick") return;
    // Clicks on a button inside a cell do not select the item.
    const Element* clicked = dynamic_cast<Element*>(event.initiator.get());
    // Stops at the direct child of the list before testing it, so a cell that is itself a button
    // still selects its item.
    while (clicked && clicked->parent() != this) {
        if (dynamic_cast<const Button*>(clicked)) return;
        clicked = clicked->parent();
    }
    const auto found = std::ranges::find(mCells, clicked, &Cell::element);
    if (!clicked || found == mCells.end() || found->index < 0) return;
    // Copied because `select` may run scripts that change `mCells` and invalidate `found`.
    const int index = found->index;
    const bool changed = index != mSelected;
    select(index);
    itemClicked(index);
    if (changed) dispatch("onChanged", index);
    dispatch("onClickItem", index);
}
}  // namespace ui

using namespace ui;

static ClassBinding<List, Scroll> list("UI.List", {
    {"new", &ui::createElement<List>},
    {"item", watched<&List::item, &List::arrange>()},
    {"across", watched<&List::across, &List::arrange>()},
    {"itemRenderer", watched<&List::itemRenderer, &List::refresh>()},
    {"numItems", property(&List::numItems, &List::setNumItems)},
    {"items", property(&List::items, &List::setItems)},
    {"selectedIndex", property(&List::selected, &List::select)},
    {"numCells", property(&List::cellCount)},
    {"GetCell", &List::cell},
    {"Refresh", &List::refresh},
    {"ScrollToItem", &List::scrollToItem},
    UI_EVENT(onChanged),
    UI_EVENT(onClickItem),
});
