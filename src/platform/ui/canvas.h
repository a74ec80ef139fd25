#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/ui/ui.h"
#include "platform/scene/object.h"

// Flat scene objects, for screens that templates describe. Each is shown by an element of the interface, which follows
// it every frame and brings the player's touches back.

/// What a finger does on a flat scene object.
struct PointerEvent : Object {
    Vec2 position;  ///< pixels, from the top left
    int pointerId = 0;
};

/// For components that answer touches. All of an object's components hear of a touch; it goes on to the parents only
/// where none of them is such a one. The end of a touch reaches the object on which it began, wherever it is.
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

/// Functions that are called one after the other.
template <class... A>
class Signal : public Object {
   public:
    void AddListener(std::function<void(A...)> listener) { mListeners.push_back(std::move(listener)); }
    void RemoveAllListeners() { mListeners.clear(); }
    void Invoke(A... arguments) {
        const auto listeners = mListeners;  // they may add others
        for (const auto& listener : listeners) listener(arguments...);
    }

   private:
    std::vector<std::function<void(A...)>> mListeners;
};

/// Gives a scene object a size on the screen. Its transform's position leads from the parent's middle to its own, y up.
/// Later siblings lie above earlier ones.
class RectTransform : public Component {
   public:
    Vec2 sizeDelta{100, 100};
    Vec2 anchoredPosition() const { return {transform().localPosition().x, transform().localPosition().y}; }
    void setAnchoredPosition(Vec2 place) { transform().setLocalPosition({place.x, place.y, 0}); }
    ui::Group& element();
    /// The one of an object, made where it is missing.
    static RectTransform& of(SceneObject& object);

    void onAwake() override { syncElement(); }
    void lateUpdate() override { syncElement(); }
    void onDisable() override;
    void onDestroy() override;

   private:
    void syncElement();
    void restoreOrder(ui::Group& holder);
    void forwardTouch(ui::Event& event);
    void callHandlers(void (PointerHandler::*what)(PointerEvent*), const ui::Event& event);
    Ref<ui::Group> mElement;
    int mSibling = 0;  // its place among its parent's children when that was last looked at
    bool mDragged = false;
};

namespace canvas {
/// A picture of an atlas.
struct Sprite : Object {
    std::string name, url;
};

/// What flat objects stand in; every one of them may.
class Canvas : public Component {};

/// Is seen, and so takes the touches on its place.
class Graphic : public Component {};

class Image : public Graphic {
   public:
    Color color;
    std::shared_ptr<Sprite> sprite;  ///< none: a plain area
    void lateUpdate() override;

   private:
    Ref<ui::Shape> mArea;
    Ref<ui::Loader> mPicture;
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

/// A value from 0 to 1 that follows the finger from left to right.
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

/// Pictures by name: {"name": address}.
class SpriteAtlas : public Asset {
   public:
    std::shared_ptr<canvas::Sprite> GetSprite(const std::string& spriteName) const;
    OrderedMap<std::string, std::shared_ptr<canvas::Sprite>> sprites;

    /// A template names a sprite as "atlas/name"; whoever has the atlases defines this. Null without such a one.
    static std::shared_ptr<SpriteAtlas> request(const std::string& atlas);
};
