#pragma once
#include <set>

#include "platform/ui/element.h"
#include "platform/ui/tween.h"
#include "platform/ui/text.h"

namespace ui {

/// A finger on the screen, or the mouse with its button down.
struct Touch {
    Ref<Element> startElement;
    std::vector<Ref<Element>> capturers;  ///< get its moves and its end wherever they are
    Ref<Object> claimedBy;                  ///< scrolls or is dragged by it
    Vec2 start, at, step;
    bool isClick = true;
};

/// The whole screen. Its size follows the device's.
class Root : public Group {
   public:
    static Root& get();
    static bool exists();
    static void destroy();  ///< everything on the screen, for a fresh start
    Root();
    float unit() const;   ///< pixels for each unit
    float notch() const;  ///< units at both sides that long phones may hide
    std::string title;    ///< of the window
    Vec2 steered;         ///< where the keys for directions point that are held: right and up, of length 1
    void resizeToScreen();           ///< after the device's screen changed its size
    /// Adds everything that is to be drawn, from the back to the front.
    void paintAll(PaintList& list) const;

    // What the player does, in pixels. Events run at once, so call these inside a frame.
    void touchBegin(int id, float x, float y);
    void touchMove(int id, float x, float y);
    void touchEnd(int id, float x, float y);
    void wheel(float x, float y, float steps);  ///< upwards positive
    void typeText(const std::string& text);         ///< into the field that has the focus
    void pressKey(Key key);
    Input* focus() const;
    void setFocus(Input* field);
    /// Touches the middle of an element as a finger would. False when something else lies there.
    bool click(Element& element);

    Touch* touch(int id);
    /// Calls the element's `tick` every frame from now on.
    void keepTicking(Element& element);
    Tweens& tweens() { return mTweens; }

    void addDetached(std::unique_ptr<Element> element) { mDetached.push_back(std::move(element)); }
    std::unique_ptr<Element> takeDetached(Element* element);
    const std::vector<std::unique_ptr<Element>>& detached() const { return mDetached; }
    /// One log line for each thing that is missing, however often it is asked for.
    void reportMissing(const std::string& what);

   private:
    void update();
    Element* elementAt(Vec2 at);
    void sendTouch(const std::string& type, int id, Element* from);
    std::map<int, Touch> mTouches;
    std::vector<std::unique_ptr<Element>> mDetached;
    std::vector<Ref<Element>> mTicking;
    Tweens mTweens;
    Ref<Element> mFocus;
    std::set<std::string> mMissing;
    uint32_t mFrame = 0;
};

/// Makes one that has no parent yet.
template <class T>
T& createElement() {
    auto owned = std::make_unique<T>();
    T& made = *owned;
    Root::get().addDetached(std::move(owned));
    return made;
}
}  // namespace ui
