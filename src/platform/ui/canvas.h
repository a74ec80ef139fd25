#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/ui/ui.h"
#include "platform/scene/object.h"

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

/// A list of callbacks, called in the order in which they were added.
template <class... A>
class Signal : public Object {
   public:
    void AddListener(std::function<void(A...)> listener) { mListeners.push_back(std::move(listener)); }
    void RemoveAllListeners() { mListeners.clear(); }
    void Invoke(A... arguments) {
        const auto listeners = mListeners;  // a copy, because a listener may add or remove listeners
        for (const auto& listener : listeners) listener(arguments...);
    }

   private:
    std::vector<std::function<void(A...)>> mListeners;
};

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

namespace canvas {
/// A named image of a `SpriteAtlas`.
struct Sprite : Object {
    std::string name, url;
};

/// Marks the root of a 2D screen in templates. Has no function of its own.
class Canvas : public Component {};

/// Base of visible components. They catch touches on their rectangle.
class Graphic : public Component {};

class Image : public Graphic {
   public:
    Color color;
    std::shared_ptr<Sprite> sprite;  ///< null: a rectangle filled with `color`
    void lateUpdate() override;

   private:
    Ref<ui::Shape> mArea;
    Ref<ui::Loader> mImage;
};

class Text : public Graphic {
   public:
    std::string text;
    Color color{0.141f, 0.204f, 0.227f, 1};
    float size = 18;
    void lateUpdate() override;

   private:
    Ref<ui::Text> mText;
};

class Button : public Component, public PointerHandler {
   public:
    Signal<> onClick;
    void OnPointerClick(PointerEvent*) override { onClick.Invoke(); }
};

class Toggle : public Component, public PointerHandler {
   public:
    Signal<bool> onValueChanged;
    bool isOn() const { return mOn; }
    void setOn(bool on);
    void OnPointerClick(PointerEvent*) override { setOn(!mOn); }

   private:
    bool mOn = false;
};

/// A horizontal slider: the value follows the finger from 0 at the left to 1 at the right edge.
class Slider : public Component, public PointerHandler {
   public:
    Signal<float> onValueChanged;
    float value() const { return mValue; }
    void setValue(float value);
    void OnPointerDown(PointerEvent* event) override;
    void OnDrag(PointerEvent* event) override { OnPointerDown(event); }

   private:
    float mValue = 0;
};
}  // namespace canvas

/// Images by name. The file is a JSON map from names to URLs: {"name": url}.
class SpriteAtlas : public Asset {
   public:
    std::shared_ptr<canvas::Sprite> GetSprite(const std::string& spriteName) const;
    OrderedMap<std::string, std::shared_ptr<canvas::Sprite>> sprites;

    /// Returns an atlas by its name, or null. Templates name a sprite as "atlas/name". Implemented in `src/ui`.
    static std::shared_ptr<SpriteAtlas> request(const std::string& atlas);
};
