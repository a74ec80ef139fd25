#pragma once
#include "platform/ui/element.h"

namespace ui {
class Controller;
struct ComponentDefinition;

/// How a group arranges its children. A row skips children that resize with its width, a column those that resize with its
/// height: they are backgrounds. `Grid` and `Shared` are for lists.
enum class Layout { None, Row, Column, Grid, Shared };

/// An element with children; later ones are drawn above earlier ones. A component of a package is a group with
/// controllers and transitions.
class Group : public Element {
   public:
    Group();
    ~Group() override;
    bool clips = false;   ///< cuts off children at the group's edges
    float bleed = 0;      ///< extends the clip area beyond the edges
    bool opaque = false;  ///< catches touches that hit no child
    Vec2 reach;           ///< extends the touch area of an opaque group beyond its edges, for small buttons

    // A row places the children side by side, vertically centred; a column places them
    // one below the other. Texts shrink when a row is too narrow. With `fits` the group
    // gets the length of its children, and `align` is the end that stays in place.
    Layout layout = Layout::None;
    Align align = Align::Start;
    float gap = 0, padding = 0;
    bool fits = false;
    virtual void arrange();  ///< places the children; C++ code calls it after it changed one of these fields
    /// Runs `changes` and arranges the children once at the end instead of after each change.
    void arrangeAfter(const std::function<void()>& changes);

    /// The text of the child "label".
    std::string text() const override { return childText("label"); }
    void setText(const std::string& text) override;

    int childCount() const { return static_cast<int>(mChildren.size()); }
    Element* childAt(int index) const;
    /// Returns the child with this name, or null. Searches the group and plain groups inside, but no other component; a
    /// path with dots leads into those: "header.title".
    Element* child(std::string_view path) const;
    void add(Element* child) { addAt(child, childCount()); }
    void addAt(Element* child, int index);
    void add(std::unique_ptr<Element> child);
    void remove(Element* child);
    void removeAll();
    int indexOf(const Element* child) const;

    Controller* controller(std::string_view name) const;
    /// Plays a transition of the component, then calls `done`; at once if there is no such transition. The next transition
    /// replaces `done`. Returns the duration in seconds.
    float play(const std::string& transition, std::function<void()> done = {});
    /// The components from which the group was built, base component first; empty for plain groups.
    const std::vector<std::shared_ptr<const ComponentDefinition>>& definitions() const { return mDefinitions; }
    void addDefinition(std::shared_ptr<const ComponentDefinition> definition);
    /// Offset of all children, set by scrolling.
    Vec2 contentOffset() const { return mContentOffset; }

    void paint(PaintList&, const PaintContext&) const override;
    Element* hitTest(Vec2 local) override;
    void applyTranslation(std::string_view path, const std::string& text, const std::string& before) override;

   protected:
    void sizeChanged(Vec2 before) override;
    std::string childText(const char* child) const;
    void setChildText(const char* child, const std::string& text);
    std::vector<std::unique_ptr<Element>> mChildren;
    Vec2 mContentOffset;
    bool mIsArranging = false;

   private:
    void distributeSpace(bool row, float length, const std::vector<Element*>& children);
    std::vector<std::unique_ptr<Controller>> mControllers;
    std::vector<std::shared_ptr<const ComponentDefinition>> mDefinitions;
};
}  // namespace ui
