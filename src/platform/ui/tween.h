#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ref.h"

namespace ui {
class Element;

/// A number of an element that can move: "x", "y", "alpha", "scale", "angle", "fillAmount".
struct TweenField {
    const char* name;
    float (*get)(const Element&);
    void (*set)(Element&, float);
    float defaultValue;      ///< where motions of a package begin and end when they do not say it
    bool isRelative;   ///< they count from where the element stands
    static const TweenField& find(std::string_view name);  ///< throws when there is none
};

/// One part of a component's motion, as its package describes it.
struct TransitionStep {
    std::string target;  ///< child, empty for the component itself
    const TweenField* field;
    float from, to;
    float seconds, delay;
};

/// Everything on the screen that is on its way. Runs on unscaled time: a paused game still has a living interface.
class Tweens {
   public:
    /// A later motion of the same field takes the place of the earlier one.
    void start(Element& what, const TweenField& field, float from, float to, float seconds, float delay = 0,
               std::function<void()> done = {});
    /// Where the field will come to rest.
    float targetValue(const Element& what, const TweenField& field) const;
    void advance(double now);

   private:
    struct Tween {
        Ref<Element> what;
        const TweenField* field;
        float from, to;
        double startTime, seconds;
        std::function<void()> done;
    };
    std::vector<Tween> mAll;
};
}  // namespace ui
