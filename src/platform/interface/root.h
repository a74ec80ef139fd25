#pragma once
#include <set>

#include "platform/interface/element.h"
#include "platform/interface/motion.h"
#include "platform/interface/text.h"

namespace ui {

/// A finger on the screen, or the mouse with its button down.
struct Touch {
    Ref<Element> began;
    std::vector<Ref<Element>> holders;  ///< get its moves and its end wherever they are
    Ref<Object> owner;                  ///< scrolls or is dragged by it
    Vec2 start, at, step;
    bool isClick = true;
};

/// The whole screen. Its size follows the device's.
class Root : public Group {
   public:
    static Root& get();
    static bool exists();
    static void drop();  ///< everything on the screen, for a fresh start
    Root();
    float unit() const;   ///< pixels for each unit
    float notch() const;  ///< units at both sides that long phones may hide
    std::string title;    ///< of the window
    Vec2 steered;         ///< where the keys for directions point that are held: right and up, of length 1
    void fit();           ///< after the device's screen changed its size
    /// Adds everything that is to be drawn, from the back to the front.
    void paintAll(PaintList& list) const;

    // What the player does, in pixels. Events run at once, so call these inside a frame.
    void touchBegin(int id, float x, float y);
    void touchMove(int id, float x, float y);
    void touchEnd(int id, float x, float y);
    void wheel(float x, float y, float steps);  ///< upwards positive
    void type(const std::string& text);         ///< into the field that has the focus
    void press(Key key);
    Input* focus() const;
    void setFocus(Input* field);
    /// Touches the middle of an element as a finger would. False when something else lies there.
    bool click(Element& element);

    Touch* touch(int id);
    /// Calls the element's `tick` every frame from now on.
    void keepTicking(Element& element);
    Motions& motions() { return mMotions; }

    void keepSpare(std::unique_ptr<Element> element) { mSpare.push_back(std::move(element)); }
    std::unique_ptr<Element> takeSpare(Element* element);
    const std::vector<std::unique_ptr<Element>>& spare() const { return mSpare; }
    /// One log line for each thing that is missing, however often it is asked for.
    void reportMissing(const std::string& what);

   private:
    void frame();
    Element* under(Vec2 at);
    void send(const std::string& type, int id, Element* from);
    std::map<int, Touch> mTouches;
    std::vector<std::unique_ptr<Element>> mSpare;
    std::vector<Ref<Element>> mTicking;
    Motions mMotions;
    Ref<Element> mFocus;
    std::set<std::string> mMissing;
    uint32_t mFrame = 0;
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
