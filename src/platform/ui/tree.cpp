/*
 * Shows a tree as a flat list. `refreshNodes` collects the visible nodes with their levels, and an
 * index of the list is a position in that vector, where the overrides look up component,
 * indentation and node. Changes to the nodes have no effect on the vector until `refreshNodes`
 * runs again; a click on a folder calls it.
 */
#include "platform/ui/tree.h"

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"

namespace ui {

// Adds children directly after their parent, depth first. The root itself is not listed.
void Tree::collect(const TreeNode& node, int level) {
    constexpr int MaxDepth = 100;
    // Stops the endless recursion of a cycle of expanded nodes. A real tree expanded deeper than
    // this throws as well.
    if (level > MaxDepth) throw InvalidOperation("a tree node contains itself");
    for (const auto& child : node.children) {
        if (!child) continue;  // scripts may put null into the list
        mVisibleNodes.push_back({child, level});
        if (child->expanded) collect(*child, level + 1);
    }
}

void Tree::refreshNodes() {
    auto before = std::exchange(mVisibleNodes, {});
    try {
        collect(*root, 0);
    } catch (const InvalidOperation&) {
        // Restores the old nodes, so that they still match the list's number of items.
        mVisibleNodes = std::move(before);
        throw;
    }
    // The vector must be complete before this call, since the overrides throw for an index beyond
    // its end.
    setNumItems(static_cast<int>(mVisibleNodes.size()));
}

const std::string& Tree::componentOf(int index) const {
    const std::string& own = mVisibleNodes.at(static_cast<size_t>(index)).node->item;
    return own.empty() ? item : own;
}

Rect Tree::cellRect(int index) const {
    const Rect rect = List::cellRect(index);
    // At level 2 with indent 24, the cell starts 48 further right and is 48 narrower, so the right
    // edges stay aligned.
    const float offset = indent * static_cast<float>(mVisibleNodes.at(static_cast<size_t>(index)).level);
    return {rect.x + offset, rect.y, rect.width - offset, rect.height};
}

// A script may have collapsed nodes since the list chose this index: then `at` throws.
void Tree::render(int index, Element& cell) {
    if (nodeRenderer) nodeRenderer(mVisibleNodes.at(static_cast<size_t>(index)).node, &cell);
}

void Tree::itemClicked(int index) {
    TreeNode& node = *mVisibleNodes.at(static_cast<size_t>(index)).node;
    if (!node.hasChild) return;
    node.expanded = !node.expanded;
    refreshNodes();
}
}  // namespace ui

using namespace ui;

static ClassBinding<TreeNode> node("UI.TreeNode", {
    {"new", &constructor<TreeNode, bool, std::string>},
    {"hasChild", property(+[](TreeNode& n) { return n.hasChild; })},
    {"data", &TreeNode::data},
    {"expanded", &TreeNode::expanded},
    {"children", &TreeNode::children},
    {"AddChild", method([](TreeNode& n, std::shared_ptr<TreeNode> child) { n.children.push_back(std::move(child)); })},
});
static ClassBinding<Tree, List> tree("UI.Tree", {
    {"new", &ui::createElement<Tree>},
    {"nodeRenderer", watched<&Tree::nodeRenderer, &List::refresh>()},
    {"root", property(+[](Tree& t) { return t.root; })},
    {"indent", &Tree::indent},
    {"numItems", property(&Tree::numItems)},  // read-only here: `RefreshNodes` sets it
    {"items", property(&Tree::items)},
    {"RefreshNodes", &Tree::refreshNodes},
});
