#pragma once
#include <set>

#include "platform/ui/group.h"
#include "platform/ui/tween.h"
#include "platform/ui/input.h"

namespace ui {

/// A finger on the screen, or the mouse with its button down.
struct Touch {
    Ref<Element> startElement;            ///< the topmost element where the touch began
    std::vector<Ref<Element>> capturers;  ///< elements that receive its moves and its end wherever they happen
    Ref<Object> claimedBy;                ///< the element that scrolls or is dragged with it, null for none
    Vec2 start, at, delta;                ///< first position, current position and last movement, in UI units
    bool isClick = true;
};

/// The root of the UI tree, as large as the screen. Dispatches touches and keys, and owns detached elements: those that
/// were created or removed and have no parent. Main thread only.
class Root : public Group {
   public:
    static Root& get();     ///< created at the first call
    static bool exists();
    static void destroy();  ///< deletes all elements and packages, to restart the game
    Root();
    float unit() const;   ///< pixels per UI unit
    float notch() const;  ///< UI units at the left and right edge that a phone's notch may cover
    std::string title;    ///< the window's title
    bool isWindowActive = true;  ///< false while the player uses another program's window
    Vec2 steered;         ///< direction of the held arrow or WASD keys: right and up, length 1 or 0
    void resizeToScreen();  ///< call after the device's screen size changed
    /// Adds everything visible to the list, from back to front.
    void paintAll(PaintList& list) const;

    // Input, in pixels. Handlers run during these calls, so call them inside a frame.
    void touchBegin(int id, float x, float y);
    void touchMove(int id, float x, float y);
    void touchEnd(int id, float x, float y);
    void wheel(float x, float y, float steps);  ///< positive steps scroll up
    void typeText(const std::string& text);     ///< into the focused text field
    void pressKey(Key key);
    Input* focus() const;  ///< the focused text field, or null
    void setFocus(Input* field);
    /// Simulates a touch on the centre of an element. Returns false if the touch does not reach it.
    bool click(Element& element);

    Touch* touch(int id);  ///< null if there is no such touch
    /// Calls the element's `tick` every frame from now on.
    void keepTicking(Element& element);
    Tweens& tweens() { return mTweens; }

    void addDetached(std::unique_ptr<Element> element) { mDetached.push_back(std::move(element)); }
    std::unique_ptr<Element> takeDetached(Element* element);
    const std::vector<std::unique_ptr<Element>>& detached() const { return mDetached; }
    /// Logs a warning about missing content, each message only once.
    void reportMissing(const std::string& message);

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
};

/// Creates a detached element. The root owns it until it gets a parent or is disposed.
template <class T>
T& createElement() {
    auto owned = std::make_unique<T>();
    T& element = *owned;
    Root::get().addDetached(std::move(owned));
    return element;
}
}  // namespace ui
