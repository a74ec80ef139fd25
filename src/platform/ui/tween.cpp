#include "platform/ui/tween.h"

#include <algorithm>

#include "platform/ui/script_context.h"
#include "platform/ui/shape.h"
#include "platform/log.h"
#include "platform/loop.h"

namespace ui {
namespace {
constexpr TweenField fields[] = {
    {"x", [](const Element& e) { return e.x(); }, [](Element& e, float v) { e.setX(v); }, 0, true},
    {"y", [](const Element& e) { return e.y(); }, [](Element& e, float v) { e.setY(v); }, 0, true},
    {"alpha", [](const Element& e) { return e.alpha; }, [](Element& e, float v) { e.alpha = v; }, 1, false},
    {"scale", [](const Element& e) { return e.scale.x; }, [](Element& e, float v) { e.scale = {v, v}; }, 1, false},
    {"angle", [](const Element& e) { return e.angle; }, [](Element& e, float v) { e.angle = v; }, 0, false},
    {"fillAmount",
     [](const Element& e) {
         const auto* shape = dynamic_cast<const Shape*>(&e);
         return shape ? shape->fillAmount : 1;
     },
     [](Element& e, float v) {
         if (auto* shape = dynamic_cast<Shape*>(&e)) shape->fillAmount = v;
     },
     1, false},
};
}  // namespace

const TweenField& TweenField::find(std::string_view name) {
    const auto found = std::ranges::find(fields, name, &TweenField::name);
    if (found == std::end(fields)) throw ArgumentError("\"" + std::string(name) + "\" cannot move");
    return *found;
}

void Tweens::start(Element& what, const TweenField& field, float from, float to, float seconds, float delay,
                    std::function<void()> done) {
    std::erase_if(mAll, [&](const Tween& m) { return m.what.get() == &what && m.field == &field; });
    field.set(what, from);
    mAll.push_back({&what, &field, from, to, Loop::get().time().unscaledNow + delay, seconds, std::move(done)});
}

float Tweens::targetValue(const Element& what, const TweenField& field) const {
    for (const Tween& motion : mAll)
        if (motion.what.get() == &what && motion.field == &field) return motion.to;
    return field.get(what);
}

void Tweens::advance(double now) {
    std::vector<std::pair<Ref<Element>, std::function<void()>>> done;  // they may start new motions
    for (Tween& motion : mAll) {
        Element* what = motion.what.get();
        if (!what) continue;
        const double passed = now - motion.startTime + Time::Tolerance;
        if (passed < 0) continue;
        const bool over = passed >= motion.seconds;
        const float left = over ? 0 : 1 - static_cast<float>(passed / motion.seconds);
        motion.field->set(*what, motion.to + (motion.from - motion.to) * left * left * left);  // slows down to its end
        if (!over) continue;
        if (motion.done) done.emplace_back(what, std::move(motion.done));
        motion.what = nullptr;
    }
    std::erase_if(mAll, [](const Tween& motion) { return !motion.what; });
    for (const auto& [element, act] : done) runScriptFor(element, "end of a motion", act);
}
}  // namespace ui
