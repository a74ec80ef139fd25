#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/files/assets.h"
#include "platform/ui/rect_transform.h"

// The visible components and controls of 2D scene objects.

/// The callbacks of a 2D scene object's control, called in the order in which they were added. UI elements use `HandlerList`.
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

namespace canvas {
/// A named image of a `SpriteAtlas`.
struct Sprite : Object {
    std::string name, url;
};

/// Marks the root of a 2D screen in templates. Has no function of its own.
class Canvas : public Component {};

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

/// A text field in which the player can write.
class InputField : public Graphic {
   public:
    std::string text;
    Signal<std::string> onValueChanged;  ///< called when the player changes the text
    void lateUpdate() override;

   private:
    Ref<ui::Input> mField;
};

/// A choice between several options. A click selects the next one.
class DropDown : public Component, public PointerHandler {
   public:
    std::vector<std::string> options;
    Signal<int32_t> onValueChanged;
    int32_t value() const { return mValue; }
    void setValue(int32_t value);  ///< an index in `options`
    void OnPointerClick(PointerEvent*) override;

   private:
    int32_t mValue = 0;
};

class Toggle;
/// Of the toggles below this object at most one is on.
class ToggleGroup : public Component {
   public:
    Ref<Toggle> active;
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

/// Places its visible children one below the other, from the top on. Lengths are in UI units.
class VerticalLayoutGroup : public Component {
   public:
    float spacing = 0;
    void lateUpdate() override;
};
/// Places its visible children in rows, from the top left on, and resizes them. Lengths are in UI units.
class GridLayoutGroup : public Component {
   public:
    Vec2 cellSize{100, 100}, spacing;
    void lateUpdate() override;
};

/// Shows a part of a larger object, which the player drags.
class ScrollRect : public Graphic, public PointerHandler {
   public:
    Ref<RectTransform> content;
    void onAwake() override;
    void OnPointerDown(PointerEvent* event) override { mLast = event->position; }
    void OnDrag(PointerEvent* event) override;

   private:
    Vec2 mLast;  // position of the touch, in pixels
};
class ScrollView : public ScrollRect {};  ///< another name of `ScrollRect`, for templates
}  // namespace canvas

/// Images by name. The file is a JSON map from names to URLs: {"name": url}.
class SpriteAtlas : public Asset {
   public:
    std::shared_ptr<canvas::Sprite> GetSprite(const std::string& spriteName) const;
    OrderedMap<std::string, std::shared_ptr<canvas::Sprite>> sprites;

    /// Returns an atlas by its name, or null. Templates name a sprite as "atlas/name". The game replaces this function, which
    /// knows no atlas, during static initialisation.
    static std::shared_ptr<SpriteAtlas> (*request)(const std::string& atlas);
};
