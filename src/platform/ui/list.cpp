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
static constexpr int MaxCells = 2000;  ///< more of them on one screen are a mistake that would take all memory

List::List() { layout = Layout::Column; }

void List::setNumItems(int count) {
    if (count < 0) throw RangeError("a list cannot have " + std::to_string(count) + " items");
    mCount = count;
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

// ------------------------------------------------------------------ places

int List::columns() const {
    if (layout == Layout::Shared && across > 0) return across;
    if (layout != Layout::Grid) return layout == Layout::Column ? 1 : std::max(mCount, 1);
    const float room = width() - 2 * padding;
    return std::max(1, toInt((room + gap) / std::max(mCellSize.x + gap, 1.0f)));
}

Rect List::cellRect(int index) const {
    const float room = width() - 2 * padding;
    const int inLine = columns();
    const auto column = static_cast<float>(index % inLine), row = static_cast<float>(index / inLine);
    Vec2 size = mCellSize;
    float between = gap;
    if (layout == Layout::Column) size.x = room;
    if (layout == Layout::Shared) {  // also the last line, which may have fewer
        const int lines = (mCount - 1) / inLine + 1, besides = std::min(inLine, mCount - index / inLine * inLine);
        size = {(room + gap) / static_cast<float>(besides) - gap,
                (height() - 2 * padding + gap) / static_cast<float>(lines) - gap};
    }
    if (layout == Layout::Grid && inLine > 1)
        between = (room - static_cast<float>(inLine) * size.x) / static_cast<float>(inLine - 1);
    return {padding + column * (size.x + between), padding + row * (size.y + gap), size.x, size.y};
}

Vec2 List::contentSize() const {
    if (mCount == 0) return {};
    const Rect last = cellRect(mCount - 1);
    const bool sideways = layout == Layout::Row;
    return {sideways ? last.x + last.width + padding : 0, sideways ? 0 : last.y + last.height + padding};
}

/// The items that can be seen: the first, and the one after the last.
std::pair<int, int> List::visibleRange() const {
    const bool sideways = layout == Layout::Row;
    const float line = (sideways ? mCellSize.x : mCellSize.y) + gap;
    if (layout == Layout::Shared) return {0, std::min(mCount, MaxCells)};
    if (line <= 0) return {0, 0};
    const float from = (sideways ? -mContentOffset.x : -mContentOffset.y) - padding - bleed;
    const float to = from + (sideways ? width() : height()) + 2 * bleed;
    const int inLine = sideways ? 1 : columns();
    const auto before = [&](float lines) {  // how many items stand before so many lines
        return static_cast<int>(std::clamp<int64_t>(int64_t{toInt(lines)} * inLine, 0, mCount));
    };
    const int first = before(std::floor((from + gap) / line));
    return {first, std::min(before(std::ceil(to / line)), first + std::min(MaxCells, mCount - first))};
}

void List::scrollToItem(int index) {
    if (mCount == 0) return;
    const Rect place = cellRect(std::clamp(index, 0, mCount - 1));
    const Vec2 now = scrolled();
    scrollTo({std::clamp(now.x, place.x + place.width + padding - width(), place.x - padding),
              std::clamp(now.y, place.y + place.height + padding - height(), place.y - padding)});
}

// ------------------------------------------------------------------ cells

Element* List::cell(int index) const {
    const auto found = std::ranges::find(mCells, index, &Cell::index);
    return found == mCells.end() || index < 0 ? nullptr : found->element;
}

/// The one that shows the item already, else one that nobody needs, and a new one only when there is none.
List::Cell& List::acquireCell(int index) {
    const std::string& wanted = itemAt(index);
    const auto find = [&](int at) {
        return std::ranges::find_if(mCells, [&](const Cell& c) { return c.index == at && c.item == wanted; });
    };
    auto found = find(index);
    if (found == mCells.end()) found = find(-1);
    if (found == mCells.end()) {
        auto made = Package::definitionOf(wanted) ? Package::build(wanted) : std::make_unique<Shape>();
        found = mCells.insert(mCells.end(), {-1, wanted, made.get()});
        add(std::move(made));
    }
    if (found->index != index) found->isUpToDate = false;
    found->index = index;
    return *found;
}

void List::showSelected(const Cell& cell) {
    if (auto* button = dynamic_cast<Button*>(cell.element)) button->setSelected(cell.index == mSelected);
}

void List::arrange() {
    if (mIsLayingOut) return;
    const auto forgetLostCells = [this] {  // scripts may take them out of the list, or end them
        std::erase_if(mCells, [this](const Cell& cell) { return indexOf(cell.element) < 0; });
    };
    forgetLostCells();
    if (!item.empty() && item != mMeasuredItem) {
        const auto design = Package::definitionOf(item);
        if (!design) Root::get().reportMissing("list " + name + ": there is no component " + item);
        mCellSize = design ? design->size : Vec2{48, 48};  // a plain square for each item
        mMeasuredItem = item;
    }
    mIsLayingOut = true;
    tryRun("list " + name, [&] {
        const auto [first, last] = visibleRange();
        for (Cell& cell : mCells)  // what went out of sight serves what came into it
            if (cell.index < first || cell.index >= last || cell.item != itemAt(cell.index)) cell.index = -1;
        for (int index = first; index < std::min(last, mCount); ++index) {  // a renderer may change the list
            Cell& cell = acquireCell(index);
            const Rect place = cellRect(index);
            cell.element->setPlace(place.x, place.y);
            cell.element->setSize(place.width, place.height);
            if (cell.isUpToDate) continue;
            cell.isUpToDate = true;
            if (!Package::definitionOf(cell.item)) continue;
            Element& shown = *cell.element;
            tryRun("item " + std::to_string(index) + " of list " + name, [&] { render(index, shown); });
        }
    });
    forgetLostCells();
    for (const Cell& cell : mCells) {
        cell.element->setVisible(cell.index >= 0);
        showSelected(cell);
    }
    mIsLayingOut = false;
}

void List::render(int index, Element& cell) {
    if (static_cast<size_t>(index) < mItems.size()) fill(cell, mItems[static_cast<size_t>(index)]);
    if (itemRenderer) itemRenderer(index, &cell);
}

void List::applyTranslation(std::string_view path, const std::string& text, const std::string& before) {
    constexpr std::string_view items = "items.";
    if (!path.starts_with(items)) return Scroll::applyTranslation(path, text, before);
    const auto index = static_cast<size_t>(childIndex(path.substr(items.size())));
    if (index >= mItems.size() || !std::holds_alternative<std::string>(mItems[index].data)) return;
    if (!before.empty() && mItems[index].as<std::string>() != before) return;
    mItems[index] = text;
    refresh();
}

// ------------------------------------------------------------------ clicks

void List::select(int index) {
    mSelected = index;
    for (const Cell& cell : mCells) showSelected(cell);
}

void List::handleEvent(Event& event) {
    Scroll::handleEvent(event);
    if (event.type != "onClick") return;
    // A button within a cell has a meaning of its own.
    const Element* clicked = dynamic_cast<Element*>(event.initiator.get());
    while (clicked && clicked->parent() != this) {
        if (dynamic_cast<const Button*>(clicked)) return;
        clicked = clicked->parent();
    }
    const auto found = std::ranges::find(mCells, clicked, &Cell::element);
    if (!clicked || found == mCells.end() || found->index < 0) return;
    const int index = found->index;
    const bool changed = index != mSelected;
    select(index);
    this->clicked(index);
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
