#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/object.h"
#include "platform/paint.h"
#include "platform/value.h"

/// The tree of everything flat: panels, texts, buttons, lists. It keeps state, lays it out and finds what was touched,
/// with a window or without one; what is to be seen leaves it as a PaintList.
///
/// A parent owns its children. What has no parent yet, or lost it, belongs to the root's spare list until it is added
/// again or disposed of; scripts hold all of it by handle.
namespace ui {
class Group;
class Element;

/// What a handler is told.
class Event : public Object {
   public:
    std::string type;
    Ref<Object> sender;     ///< whose handler runs
    Ref<Object> initiator;  ///< where it began
    float x = 0, y = 0;     ///< of the touch, in the root's units
    int touchId = -1;
    Value data;
    void stopPropagation() { stopped = true; }
    void captureTouch();  ///< the sender also gets the touch's moves and its end outside of it
    bool stopped = false;
};

/// The handlers of one event of one thing, called in the order in which they were added.
class Listener : public Object {
   public:
    using Handler = std::function<void(Event&)>;
    /// A handler of an object: taken off by `remove`, and never called once the object is gone.
    void add(const Object* owner, Handler handler);
    void remove(const Object* owner);
    void Add(ScriptValue handler);
    void Remove(ScriptValue handler);
    void Set(ScriptValue handler);  ///< the only one from now on
    void Clear() { mHandlers.clear(); }
    bool empty() const { return mHandlers.empty(); }
    void call(Event& event);

   private:
    struct Entry {
        Ref<Object> owner;
        bool owned = false;
        ScriptValue script;
        Handler handler;
    };
    std::vector<std::shared_ptr<Entry>> mHandlers;
};

class Dispatcher : public Object {
   public:
    Listener& on(const std::string& type) { return mListeners[type]; }
    bool hears(const std::string& type) const;
    void dispatch(const std::string& type, Value data = {});
    void dispatch(Event& event);  ///< to this one only

   private:
    std::map<std::string, Listener> mListeners;
};

/// One thing on the screen. Its place is relative to its parent, in units of which the screen has at least 1280x720.
class Element : public Dispatcher {
   public:
    std::string name;
    Value data;  ///< whatever a script keeps here
    bool touchable = true;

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
    float alpha = 1, scale = 1, angle = 0;  ///< scaled and turned about the middle
    bool grey = false;
    bool visible() const { return mVisible; }
    void setVisible(bool visible) { mVisible = visible; }

    Group* parent() const { return mParent; }
    void removeFromParent();
    /// Ends it with all below, memory included at the end of the frame.
    void dispose();
    bool disposed() const { return mDisposed; }

    Vec2 toRoot(Vec2 local) const;
    Vec2 toLocal(Vec2 root) const;

    /// Where it is drawn on the screen.
    struct Place {
        Vec2 origin;   ///< top left, in pixels
        float scale;   ///< pixels for each unit
        Rect clip;
        float alpha;
        bool grey;
    };
    virtual void paint(PaintList&, const Place&) const {}
    /// The topmost thing at a point of its own space, null for none.
    virtual Element* hit(Vec2 local);

   protected:
    friend class Group;
    virtual void sizeChanged() {}

    Rect mRect;
    Group* mParent = nullptr;
    bool mVisible = true, mDisposed = false;
};

/// Holds others; later ones lie above.
class Group : public Element {
   public:
    ~Group() override;
    bool clips = false;   ///< what reaches over its edges is cut
    bool opaque = false;  ///< takes touches where no child does
    int childCount() const { return static_cast<int>(mChildren.size()); }
    Element* childAt(int index) const;
    /// The first child of this name, or further down by a path with dots; null without one.
    Element* child(std::string_view path) const;
    void add(Element* child) { addAt(child, childCount()); }
    void addAt(Element* child, int index);
    void remove(Element* child);
    void removeAll();
    int indexOf(const Element* child) const;

    void paint(PaintList&, const Place&) const override;
    Element* hit(Vec2 local) override;

   protected:
    std::vector<std::unique_ptr<Element>> mChildren;
};

/// A rounded rectangle with a gradient, a border and a shadow.
class Shape : public Element {
   public:
    Color top, bottom, edge{0, 0, 0, 0}, shadow{0, 0, 0, 0};
    float radius = 0, border = 0, shadowY = 0, shadowSoft = 0;
    void paint(PaintList&, const Place&) const override;
};

/// Lines of text in its own rectangle.
class Text : public Element {
   public:
    enum Align { Left, Center, Right, Top = Left, Bottom = Right };
    Color color{0.141f, 0.204f, 0.227f, 1}, halo{0, 0, 0, 0};
    float size = 18;
    bool bold = false, wraps = false;
    int align = Left, verticalAlign = Top;
    const std::string& text() const { return mText; }
    void setText(std::string text) { mText = std::move(text); }
    /// What a text of this style needs.
    Vec2 needed() const;
    void paint(PaintList&, const Place&) const override;

   private:
    std::vector<std::string> lines() const;
    std::string mText;
};

/// The whole screen. Sizes follow the device's.
class Root : public Group {
   public:
    static Root& get();
    static void drop();  ///< everything on the screen, for a fresh start
    Root();
    float unit() const;  ///< pixels for each unit
    void fit();          ///< after the screen changed its size
    PaintList paintList() const;

    /// What the player's finger or mouse does, in pixels. Events run at once, so call these inside a frame.
    void touchBegin(int id, float x, float y);
    void touchMove(int id, float x, float y);
    void touchEnd(int id, float x, float y);

    void keepSpare(std::unique_ptr<Element> element) { mSpare.push_back(std::move(element)); }
    std::unique_ptr<Element> takeSpare(Element* element);

   private:
    friend class Event;
    struct Touch {
        Ref<Element> began;
        std::vector<Ref<Object>> captured;
        Vec2 at;
    };
    void bubble(const std::string& type, int id, Element* from);
    std::map<int, Touch> mTouches;
    std::vector<std::unique_ptr<Element>> mSpare;
};

/// Makes one that has no parent yet.
template <class T>
T& make() {
    auto owned = std::make_unique<T>();
    T& made = *owned;
    Root::get().keepSpare(std::move(owned));
    return made;
}
}  // namespace ui
