#pragma once
#include "platform/scene/object.h"
#include "platform/ui/ui.h"

// 2D scene objects, for screens that are built from templates. Each object with a `RectTransform` owns a UI element,
// which copies the object's position and size every frame and passes touches back to the object's components.

/// A touch on a 2D scene object.
struct PointerEvent : Object {
    Vec2 position;  ///< pixels, from the screen's top left
    int pointerId = 0;
};

/// Interface of components that react to touches. A touch calls all handlers of the touched object, or of the nearest
/// parent that has any. Its moves and its end go to the object on which it began.
class PointerHandler {
   public:
    virtual ~PointerHandler() = default;
    virtual void OnPointerDown(PointerEvent*) {}
    virtual void OnPointerUp(PointerEvent*) {}
    virtual void OnPointerClick(PointerEvent*) {}
    virtual void OnBeginDrag(PointerEvent*) {}
    virtual void OnDrag(PointerEvent*) {}
    virtual void OnEndDrag(PointerEvent*) {}
};

namespace canvas {
/// Base of visible components. They catch touches on their rectangle.
class Graphic : public Component {};
}  // namespace canvas

/// Gives a scene object a rectangle on the screen. The transform's local position is the offset between the centres of
/// parent and object, with y up. Later siblings are drawn above earlier ones.
class RectTransform : public Component {
   public:
    Vec2 sizeDelta{100, 100};  ///< width and height in UI units
    Vec2 anchoredPosition() const { return {transform().localPosition().x, transform().localPosition().y}; }
    void setAnchoredPosition(Vec2 position) { transform().setLocalPosition({position.x, position.y, 0}); }
    ui::Group& element();
    /// Returns the object's RectTransform, and adds one if it has none.
    static RectTransform& of(SceneObject& object);

    void onAwake() override { syncElement(); }
    void lateUpdate() override { syncElement(); }
    void onDisable() override;
    void onDestroy() override;

   private:
    void syncElement();
    void restoreOrder(ui::Group& parentElement);
    void forwardTouch(ui::Event& event);
    void callHandlers(void (PointerHandler::*handler)(PointerEvent*), const ui::Event& event);
    Ref<ui::Group> mElement;
    int mSibling = 0;  // sibling index at the last update; a change restores the drawing order
    bool mDragged = false;
};
