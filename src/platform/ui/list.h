#pragma once
#include "platform/ui/element.h"

namespace ui {

/// A window onto something larger, moved by finger or wheel.
class Scroll : public Group {
   public:
    Scroll();
    /// How far the content was moved: 0 shows its beginning.
    Vec2 scrolled() const { return Vec2{} - mContentOffset; }
    void scrollTo(Vec2 place);
    virtual Vec2 contentSize() const;

    void paint(PaintList&, const PaintContext&) const override;
    void handleEvent(Event& event) override;
    bool tick(float dt) override;

   protected:
    void sizeChanged(Vec2 before) override;
    virtual void onScrolled() {}

   private:
    Vec2 scrollRange() const;  ///< how far it can be scrolled
    Vec2 mSpeed;        ///< units a second, after the finger let go
    double mLastMove = 0;
};

/// Many items of one kind in as few cells as can be seen at a time. `layout` says how they stand: a column (its cells
/// are as wide as the list), a row, a grid whose gaps share what is left of the width, or shared: cells that divide the
/// list between them, side by side or in lines of `across`.
class List : public Scroll {
   public:
    using ItemRenderer = std::function<void(int index, Element* cell)>;
    List();
    std::string item;  ///< address of the cells' component
    int across = 0;    ///< where cells share the list: how many stand in a line, 0 for all of them
    /// Shows an item in a cell that may have shown another one before.
    ItemRenderer itemRenderer;
    int numItems() const { return mCount; }
    void setNumItems(int count);  ///< also shows all cells anew
    /// Items that need no renderer: what `fill` takes, one for each cell.
    const Args& items() const { return mItems; }
    void setItems(Args items);
    void refresh();

    Element* cell(int index) const;  ///< null while the item is out of sight
    int cellCount() const { return static_cast<int>(mCells.size()); }
    void scrollToItem(int index);

    /// The last one that was clicked, -1 before; its cell is `selected`. onChanged and onClickItem tell of clicks.
    int selected() const { return mSelected; }
    void select(int index);  ///< also before its items are there

    void arrange() override;
    void handleEvent(Event& event) override;
    Vec2 contentSize() const override;
    void applyTranslation(std::string_view path, const std::string& text, const std::string& before) override;

   protected:
    void onScrolled() override { arrange(); }
    virtual void render(int index, Element& cell);
    virtual const std::string& itemAt(int) const { return item; }
    virtual Rect cellRect(int index) const;
    virtual void clicked(int) {}

   private:
    struct Cell {
        int index;  ///< -1: nobody needs it now
        std::string item;
        Element* element;
        bool isUpToDate = false;  ///< shows what its item says now
    };
    std::pair<int, int> visibleRange() const;
    int columns() const;
    Cell& acquireCell(int index);
    void showSelected(const Cell& cell);

    int mCount = 0, mSelected = -1;
    Args mItems;
    std::vector<Cell> mCells;
    Vec2 mCellSize;
    std::string mMeasuredItem;  ///< the item whose size that is
};

/// A line of a tree list, with those below it.
class TreeNode : public Object {
   public:
    TreeNode(bool canHold, std::string cell) : hasChild(canHold), item(std::move(cell)) {}
    const bool hasChild;     ///< a click opens and closes it
    const std::string item;  ///< address of its cell, empty for the list's
    Value data;
    bool expanded = false;
    std::vector<std::shared_ptr<TreeNode>> children;
};

/// Shows the open part of a tree, each level a little further to the right.
class Tree : public List {
   public:
    using NodeRenderer = std::function<void(std::shared_ptr<TreeNode> node, Element* cell)>;
    NodeRenderer nodeRenderer;
    const std::shared_ptr<TreeNode> root = std::make_shared<TreeNode>(true, "");
    float indent = 24;
    void refreshNodes();  ///< after nodes were added, removed, opened or closed

   protected:
    void render(int index, Element& cell) override;
    const std::string& itemAt(int index) const override;
    Rect cellRect(int index) const override;
    void clicked(int index) override;

   private:
    struct VisibleNode {
        std::shared_ptr<TreeNode> node;
        int level;
    };
    void collect(const TreeNode& node, int level);
    std::vector<VisibleNode> mVisibleNodes;
};
}  // namespace ui
