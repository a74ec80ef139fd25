#pragma once
#include "platform/loop.h"
#include "platform/ui/list.h"

namespace ui {

/// A node of a `Tree`, with its children.
class TreeNode : public Object {
   public:
    TreeNode(bool isFolder, std::string cell) : hasChild(isFolder), item(std::move(cell)) {}
    const bool hasChild;     ///< true for a folder, even an empty one: a click expands or collapses it
    const std::string item;  ///< URL of its cell's component; empty for the list's `item`
    Value data;
    bool expanded = false;
    std::vector<std::shared_ptr<TreeNode>> children;
};

/// A list of the nodes whose parents are all expanded, indented by their level.
class Tree : public List {
   public:
    using NodeRenderer = std::function<void(std::shared_ptr<TreeNode> node, Element* cell)>;
    NodeRenderer nodeRenderer;
    const std::shared_ptr<TreeNode> root = makeRecord<TreeNode>(true, "");
    float indent = 24;  ///< UI units per level
    void refreshNodes();  ///< call after nodes were added, removed, expanded or collapsed

   protected:
    void render(int index, Element& cell) override;
    const std::string& componentOf(int index) const override;
    Rect cellRect(int index) const override;
    void itemClicked(int index) override;

   private:
    struct VisibleNode {
        std::shared_ptr<TreeNode> node;
        int level;
    };
    void collect(const TreeNode& node, int level);
    std::vector<VisibleNode> mVisibleNodes;
};
}  // namespace ui
