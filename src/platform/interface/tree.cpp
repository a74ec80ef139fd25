#include "platform/interface/list.h"
#include "platform/interface/root.h"
#include "platform/interface/table.h"

namespace ui {

void Tree::collect(const TreeNode& node, int level) {
    constexpr int Deepest = 100;
    if (level > Deepest) throw InvalidOperation("a node of the tree stands in itself");
    for (const auto& child : node.children) {
        if (!child) continue;  // scripts fill the list
        mLines.push_back({child, level});
        if (child->expanded) collect(*child, level + 1);
    }
}

void Tree::refreshNodes() {
    auto before = std::exchange(mLines, {});
    try {
        collect(*root, 0);
    } catch (const InvalidOperation&) {
        mLines = std::move(before);
        throw;
    }
    setNumItems(static_cast<int>(mLines.size()));
}

const std::string& Tree::itemAt(int index) const {
    const std::string& own = mLines[static_cast<size_t>(index)].node->item;
    return own.empty() ? item : own;
}

Rect Tree::placeOf(int index) const {
    Rect place = List::placeOf(index);
    const float moved = indent * static_cast<float>(mLines[static_cast<size_t>(index)].level);
    return {place.x + moved, place.y, place.width - moved, place.height};
}

void Tree::render(int index, Element& cell) {
    if (nodeRenderer) nodeRenderer(mLines[static_cast<size_t>(index)].node, &cell);
}

void Tree::clicked(int index) {
    TreeNode& node = *mLines[static_cast<size_t>(index)].node;
    if (!node.hasChild) return;
    node.expanded = !node.expanded;
    refreshNodes();
}
}  // namespace ui

using namespace ui;

static Define<TreeNode> node("UI.TreeNode", {
    {"new", &::make<TreeNode, bool, std::string>},
    {"hasChild", getter(+[](TreeNode& n) { return n.hasChild; })},
    {"data", &TreeNode::data},
    {"expanded", &TreeNode::expanded},
    {"children", &TreeNode::children},
    {"AddChild", method([](TreeNode& n, std::shared_ptr<TreeNode> child) { n.children.push_back(std::move(child)); })},
});
static Define<Tree, List> tree("UI.Tree", {
    {"new", &ui::make<Tree>},
    {"nodeRenderer", watched<&Tree::nodeRenderer, &List::refresh>()},
    {"root", getter(+[](Tree& t) { return t.root; })},
    {"indent", &Tree::indent},
    {"numItems", getter(&Tree::numItems)},  // the nodes say how many
    {"items", getter(&Tree::items)},
    {"RefreshNodes", &Tree::refreshNodes},
});
