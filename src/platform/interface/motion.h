#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ref.h"

namespace ui {
class Element;

/// A number of an element that can move: "x", "y", "alpha", "scale", "angle", "fillAmount".
struct MovingField {
    const char* name;
    float (*get)(const Element&);
    void (*set)(Element&, float);
    float rest;      ///< where motions of a package begin and end when they do not say it
    bool isOffset;   ///< they count from where the element stands
    static const MovingField& find(std::string_view name);  ///< throws when there is none
};

/// One part of a component's motion, as its package describes it.
struct MotionStep {
    std::string target;  ///< child, empty for the component itself
    const MovingField* field;
    float from, to;
    float seconds, delay;
};

/// Everything on the screen that is on its way. Runs on unscaled time: a paused game still has a living interface.
class Motions {
   public:
    /// A later motion of the same field takes the place of the earlier one.
    void start(Element& what, const MovingField& field, float from, float to, float seconds, float delay = 0,
               std::function<void()> done = {});
    /// Where the field will come to rest.
    float restOf(const Element& what, const MovingField& field) const;
    void advance(double now);

   private:
    struct Motion {
        Ref<Element> what;
        const MovingField* field;
        float from, to;
        double began, seconds;
        std::function<void()> done;
    };
    std::vector<Motion> mAll;
};
}  // namespace ui
