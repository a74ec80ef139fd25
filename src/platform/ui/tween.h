#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ref.h"

namespace ui {
class Element;

/// A field of an element that can be animated: "x", "y", "alpha", "scale", "angle" or "fillAmount".
struct TweenField {
    const char* name;
    float (*get)(const Element&);
    void (*set)(Element&, float);
    float defaultValue;  ///< start and end of transitions in packages that give none
    bool isRelative;     ///< true: the values in packages are offsets from the element's position
    static const TweenField& find(std::string_view name);  ///< throws an ArgumentError for other names
};

/// One tween of a component's transition, as defined in its package.
struct TransitionStep {
    std::string target;  ///< name of a child, empty for the component itself
    const TweenField* field;
    float from, to;
    float seconds, delay;
};

/// All running tweens. They use unscaled time, so that the user interface is also animated while the game is paused.
class Tweens {
   public:
    /// Moves a field from `from` to `to`, slowing down at the end, and then calls `done`. Replaces a running tween of
    /// the field, whose `done` is not called. `seconds` is the duration after `delay`.
    void start(Element& element, const TweenField& field, float from, float to, float seconds, float delay = 0,
               std::function<void()> done = {});
    /// Calls `done` after `seconds`, unless the element has been disposed. Replaces an earlier call for the element, also if
    /// `done` is empty.
    void callAfter(Element& element, float seconds, std::function<void()> done);
    /// Returns the end value of the field's running tween, or else its current value.
    float targetValue(const Element& element, const TweenField& field) const;
    void advance(double now);  ///< once per frame; `now` is the unscaled time in seconds

   private:
    struct Tween {
        Ref<Element> element;
        const TweenField* field;
        float from, to;
        double startTime, seconds;
        std::function<void()> done;
    };
    void stop(const Element& element, const TweenField& field);  // does not call `done`
    std::vector<Tween> mTweens;
};
}  // namespace ui
