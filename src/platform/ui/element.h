#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/event.h"
#include "platform/ui/paint_list.h"
#include "platform/scene/object.h"

namespace ui {
class Group;

/// Alignment of lines or children within the available space.
enum class Align { Start, Middle, End };

/// Position, scale and opacity with which an element is drawn, combined from the element and all its parents.
struct PaintContext {
    Vec2 origin;        ///< the element's top left corner, in pixels
    Vec2 scale{1, 1};   ///< pixels per UI unit
    float angle = 0;    ///< radians, clockwise
    Rect clip;          ///< in pixels; nothing is drawn outside
    float alpha = 1;
    bool grey = false;

    Vec2 toPixels(Vec2 local) const;
    /// Returns a quad that covers `part` of the element, with clip,
    /// angle and grey set. The caller adds kind and colours.
    Quad quad(Rect part) const;
    /// Scale for text sizes, radii and borders: the smaller axis, so that they are not distorted.
    float pixelsPerUnit() const { return std::min(scale.x, scale.y); }
    Color withOpacity(Color color) const { return {color.r, color.g, color.b, color.a * alpha}; }
};

/// A visual effect on an element. `paint` can change the element's quads, which are those in `list` from `first` on;
/// `area` covers the element.
class Filter : public Object {
   public:
    virtual void paint(PaintList& list, size_t first, const Quad& area) const = 0;
};

/// Base class of everything in the UI tree. Positions are relative to the parent, from its top left corner, in UI
/// units: the screen is at least 1280 units wide and 720 high. See ui.h for ownership.
class Element : public Dispatcher {
   public:
    ~Element() override;
    std::string name;
    Value data;  ///< for scripts; the program does not use it
    bool touchable = true, grey = false;
    bool stretches = false;  ///< in a row or column: takes the remaining space
    bool draggable = false;  ///< follows the finger, and raises onDragStart, onDragMove and onDragEnd
    float alpha = 1;         ///< opacity, 0 to 1
    float angle = 0;         ///< degrees, clockwise
    float radians() const;   ///< `angle` in radians
    Vec2 scale{1, 1};
    Vec2 pivot;              ///< centre of scaling and rotation: 0,0 is the top left corner, 1,1 the bottom right one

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
    bool isShown() const { return mVisible && !mHidden; }  ///< visible and not hidden as empty; the parents may be hidden

    /// Sets which edges of the parent the element keeps its distance to when the parent's
    /// size changes. `edges` are separated by spaces: "right bottom". "left right" or "top
    /// bottom" resize the element with the parent; "center" and "middle" are the parent's
    /// horizontal and vertical centre; "safe" fills the parent except for a phone's notch.
    void setRelations(const std::string& edges);
    bool fills(bool horizontally) const;  ///< true if the element resizes with its parent along this axis
    /// Covers the whole screen, also when the screen's size changes.
    void makeFullScreen();

    /// The displayed text; elements without one return an empty string and ignore `setText`.
    virtual std::string text() const { return {}; }
    virtual void setText(const std::string&) {}
    virtual void setUrl(const std::string&) {}  ///< URL of the displayed image; ignored by elements without one
    virtual bool isEmpty() const { return text().empty(); }
    /// Hides the element while `isEmpty()` is true.
    bool hidesEmpty() const { return mHidesEmpty; }
    void setHidesEmpty(bool hides);
    /// Text and icon by their ids in the game's tables; -1 for none. The text changes with the player's language.
    int32_t textId() const { return mTextId; }
    void setTextId(int32_t id);
    int32_t urlId() const { return mUrlId; }
    void setUrlId(int32_t id);
    /// Reads the text of `textId` again, after the language changed.
    void refreshText();
    /// Sets the text of the child at `path` if that text still equals `before`, or if `before` is empty.
    virtual void applyTranslation(std::string_view path, const std::string& text, const std::string& before);

    /// Returns a scene object for components of this element, and
    /// creates it at the first call. It is destroyed with the element.
    SceneObject& sceneObject();
    void addFilter(std::shared_ptr<Filter> filter) { mFilters.push_back(std::move(filter)); }
    void removeFilter(const Filter& filter);

    Group* parent() const { return mParent; }
    bool isOnScreen() const;  ///< false while detached; says nothing about visibility
    void removeFromParent();
    /// Removes the element with its children from the tree. The memory is freed at the end of the frame.
    void dispose();
    bool disposed() const { return mDisposed; }

    // Conversions between the element's own space, its parent's and the screen's, all in UI units.
    Vec2 toParent(Vec2 local) const;
    Vec2 fromParent(Vec2 point) const;
    Vec2 toRoot(Vec2 local) const;
    Vec2 toLocal(Vec2 root) const;
    Rect bounds() const { return {0, 0, mRect.width, mRect.height}; }  ///< in the element's own space

    virtual void paint(PaintList&, const PaintContext&) const {}
    /// Returns the topmost touchable element at a point in this element's space, or null.
    virtual Element* hitTest(Vec2 local);
    /// Built-in reaction to a touch or the mouse wheel. Runs before the element's handlers.
    virtual void handleEvent(Event& event);
    virtual bool ignoresClicks() const { return false; }  ///< also holds for clicks on its children
    /// Called every frame with the seconds since the last one, from `Root::keepTicking` on until it returns false.
    virtual bool tick(float) { return false; }

   protected:
    friend class Group;
    virtual void sizeChanged(Vec2 /*before*/) {}

    void contentChanged();  ///< call after `isEmpty()` may have changed

    Rect mRect;
    Group* mParent = nullptr;
    bool mVisible = true, mHidden = false, mDisposed = false;  // mHidden: by `hidesEmpty`

   private:
    void parentResized(Vec2 before, Vec2 now);
    Ref<SceneObject> mObject;
    std::vector<std::shared_ptr<Filter>> mFilters;
    int32_t mTextId = -1, mUrlId = -1;
    uint8_t mEdges = 0;  // the relations, as flags
    bool mHidesEmpty = false;
};
}  // namespace ui
