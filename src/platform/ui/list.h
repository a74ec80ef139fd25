#pragma once
#include "platform/ui/scroll.h"

namespace ui {

/// A virtualised list: it has cells for the visible items only, and reuses them while scrolling. `layout` is one of
/// - Column: cells as wide as the list
/// - Row
/// - Grid: as many columns as fit, with equal gaps
/// - Shared: the cells fill the list together, without scrolling, in rows of `across`
class List : public Scroll {
   public:
    using ItemRenderer = std::function<void(int index, Element* cell)>;
    List();
    std::string item;  ///< URL of the cells' component
    int across = 0;    ///< cells per row in the layout `Shared`; 0 puts all into one row
    /// Fills a cell with an item's data. The cell may have shown another item before.
    ItemRenderer itemRenderer;
    int numItems() const { return mCount; }
    void setNumItems(int count);  ///< also renders all visible cells again
    /// Data for lists without a renderer: one value per item, passed to `fill`.
    const Args& items() const { return mItems; }
    void setItems(Args items);
    void refresh();  ///< renders all visible cells again

    Element* cell(int index) const;  ///< null while the item is not visible
    int cellCount() const { return static_cast<int>(mCells.size()); }
    void scrollToItem(int index);  ///< scrolls no further than needed

    /// Index of the last clicked item, -1 for none. A click raises onClickItem, and onChanged if the selection changes.
    int selected() const { return mSelected; }
    void select(int index);  ///< raises no event; may be called before the items are set

    void arrange() override;
    void handleEvent(Event& event) override;
    Vec2 contentSize() const override;
    void applyTranslation(std::string_view path, const std::string& text, const std::string& before) override;

   protected:
    void onScrolled() override { arrange(); }
    virtual void render(int index, Element& cell);
    virtual const std::string& componentOf(int /*index*/) const { return item; }  ///< URL of the component for an item
    virtual Rect cellRect(int index) const;
    virtual void itemClicked(int /*index*/) {}

   private:
    struct Cell {
        int index;              ///< of the displayed item, -1 while unused
        std::string component;  ///< URL of its component
        Element* element;
        bool isUpToDate = false;  ///< false: has to be rendered
    };
    std::pair<int, int> visibleRange() const;
    int columns() const;
    Cell& acquireCell(int index);
    void showSelected(const Cell& cell);

    int mCount = 0, mSelected = -1;
    Args mItems;
    std::vector<Cell> mCells;
    Vec2 mCellSize;
    std::string mMeasuredComponent;  ///< URL of the component whose size mCellSize is
};
}  // namespace ui
