#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/event.h"
#include "platform/ui/paint_list.h"
#include "platform/scene/object.h"

namespace ui {
class Controller;
class Group;
struct ComponentDesign;

/// Where lines, cells or children stand within the room they have.
enum class Align { Start, Middle, End };

/// Where an element is drawn on the screen.
struct PaintContext {
    Vec2 origin;        ///< of the element's own space, in pixels
    Vec2 scale{1, 1};   ///< pixels for each unit
    float angle = 0;    ///< radians, clockwise
    Rect clip;
    float alpha = 1;
    bool grey = false;

    Vec2 toPixels(Vec2 local) const;
    /// A quad over a part of the element that only lacks what makes it special. Letters and corners keep their shape:
    /// they follow the smaller scale.
    Quad quad(Rect part) const;
    float pixelsPerUnit() const { return std::min(scale.x, scale.y); }
    Color withOpacity(Color color) const { return {color.r, color.g, color.b, color.a * alpha}; }
};

/// Changes what is drawn of an element: its quads begin at `first` and end with the list.
class Filter : public Object {
   public:
    virtual void paint(PaintList& list, size_t first, const Quad& area) const = 0;
};

/// One thing on the screen. Its place is relative to its parent, in units of which the screen has at least 1280x720.
class Element : public Dispatcher {
   public:
    ~Element() override;
    std::string name;
    Value data;  ///< whatever a script keeps here
    bool touchable = true, grey = false;
    bool stretches = false;  ///< in a row or column: gets the room that the others leave
    bool draggable = false;  ///< follows the finger, and says so by onDragStart, onDragMove and onDragEnd
    float alpha = 1;
    float angle = 0;         ///< degrees, clockwise
    Vec2 scale{1, 1};
    Vec2 pivot;              ///< scaled and turned about this point, in parts of its size

    float x() const { return mRect.x; }
    float y() const { return mRect.y; }
    float width() const { return mRect.width; }
    float height() const { return mRect.height; }
    void setX(float v) { setPlace(v, mRect.y); }
    void setY(float v) { setPlace(mRect.x, v); }
    void setWidth(float v) { setSize(v, mRect.height); }
    void setHeight(float v) { setSize(mRect.width, v); }
    void setPlace(float x, float y);
    void setSize(float width, float height);
    bool visible() const { return mVisible; }
    void setVisible(bool visible);
    bool isShown() const { return mVisible && !mHidden; }

    /// What it keeps its distance to when its parent's size changes: "right bottom"; "left right" grows with the
    /// parent; "center" and "middle" are the parent's middle; "safe" fills the parent but for a phone's notch.
    void setRelations(const std::string& words);
    bool fills(bool horizontally) const;  ///< grows with its parent in this direction
    /// Covers the whole screen, also after the screen changed.
    void makeFullScreen();

    /// What it says, where it says something.
    virtual std::string text() const { return {}; }
    virtual void setText(const std::string&) {}
    virtual void setUrl(const std::string&) {}  ///< of the picture, where it shows one
    virtual bool isEmpty() const { return text().empty(); }
    /// Seen only while it has something to show.
    bool hidesEmpty() const { return mHidesEmpty; }
    void setHidesEmpty(bool hides);
    /// Text and picture by the ids of the game's tables; -1 is none. A text follows the player's language.
    int32_t textId() const { return mTextId; }
    void setTextId(int32_t id);
    int32_t urlId() const { return mUrlId; }
    void setUrlId(int32_t id);
    /// The player reads another language.
    void refreshText();
    /// Sets the text at a path of children, as long as it still shows `before`.
    virtual void applyTranslation(std::string_view path, const std::string& text, const std::string& before);

    /// A scene object of its own, for components that belong to it. It ends with the element.
    SceneObject& sceneObject();
    /// Works on the picture after the element was painted.
    void addFilter(std::shared_ptr<Filter> filter) { mFilters.push_back(std::move(filter)); }
    void removeFilter(const Filter& filter);

    Group* parent() const { return mParent; }
    bool isOnScreen() const;
    void removeFromParent();
    /// Ends it with all below, memory included at the end of the frame.
    void dispose();
    bool disposed() const { return mDisposed; }

    Vec2 toParent(Vec2 local) const;
    Vec2 fromParent(Vec2 point) const;
    Vec2 toRoot(Vec2 local) const;
    Vec2 toLocal(Vec2 root) const;
    Rect bounds() const { return {0, 0, mRect.width, mRect.height}; }  ///< in its own space

    virtual void paint(PaintList&, const PaintContext&) const {}
    /// The topmost thing at a point of its own space, null for none.
    virtual Element* hitTest(Vec2 local);
    /// What the element itself does with an event, before its handlers hear of it.
    virtual void handleEvent(Event& event);
    virtual bool ignoresClicks() const { return false; }
    /// Runs every frame after `Root::keepTicking` until it gives false.
    virtual bool tick(float) { return false; }

   protected:
    friend class Group;
    virtual void sizeChanged(Vec2 /*before*/) {}

    void contentChanged();

    Rect mRect;
    Group* mParent = nullptr;
    bool mVisible = true, mHidden = false, mDisposed = false;  // hidden: because it is empty

   private:
    void parentResized(Vec2 before, Vec2 now);
    Ref<SceneObject> mObject;
    std::vector<std::shared_ptr<Filter>> mFilters;
    int32_t mTextId = -1, mUrlId = -1;
    uint8_t mEdges = 0;
    bool mHidesEmpty = false;
};

/// How a group places its children. Those that grow with it in that direction lie behind and are left out.
enum class Layout { None, Row, Column, Grid, Shared };

/// Holds others; later ones lie above. A component of a package is a group with controllers and motions.
class Group : public Element {
   public:
    Group();
    ~Group() override;
    bool clips = false;   ///< what reaches over its edges is cut
    float bleed = 0;      ///< so far outside of them
    bool opaque = false;  ///< takes touches where no child does
    Vec2 reach;           ///< so far outside of its edges: fingers need more room than eyes

    // A row puts its children side by side and centres them between top and bottom, a column one below the other. Texts
    // that need more than there is get smaller letters. Where `fits` is set the group is as long as its children, and
    // `align` says which end stays in place.
    Layout layout = Layout::None;
    Align align = Align::Start;
    float gap = 0, padding = 0;
    bool fits = false;
    virtual void arrange();
    /// Runs `act` and places the children once after it, so that the order of what it sets does not matter.
    void arrangeAfter(const std::function<void()>& act);

    /// What its child "label" says.
    std::string text() const override { return childText("label"); }
    void setText(const std::string& text) override;

    int childCount() const { return static_cast<int>(mChildren.size()); }
    Element* childAt(int index) const;
    /// The child of this name, here or in a group within this component, or further down by a path with dots; null
    /// without one.
    Element* child(std::string_view path) const;
    void add(Element* child) { addAt(child, childCount()); }
    void addAt(Element* child, int index);
    void add(std::unique_ptr<Element> child);
    void remove(Element* child);
    void removeAll();
    int indexOf(const Element* child) const;

    Controller* controller(std::string_view name) const;
    /// Runs one of the component's motions; one it does not have is over at once.
    void play(const std::string& motion, std::function<void()> done = {});
    /// What it was made from, the component it builds upon first; none for groups that only order others.
    const std::vector<std::shared_ptr<const ComponentDesign>>& definitions() const { return mDefinitions; }
    void addDefinition(std::shared_ptr<const ComponentDesign> design);
    /// Where the children's space begins: a scrolled group moves them.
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
    bool mIsLayingOut = false;

   private:
    void distributeSpace(bool row, float room, const std::vector<Element*>& children);
    std::vector<std::unique_ptr<Controller>> mControllers;
    std::vector<std::shared_ptr<const ComponentDesign>> mDefinitions;
};
}  // namespace ui
