#include "platform/interface/motion.h"

#include <algorithm>

#include "platform/interface/acting.h"
#include "platform/interface/shape.h"
#include "platform/log.h"
#include "platform/loop.h"

namespace ui {
namespace {
constexpr MovingField fields[] = {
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

const MovingField& MovingField::find(std::string_view name) {
    const auto found = std::ranges::find(fields, name, &MovingField::name);
    if (found == std::end(fields)) throw ArgumentError("\"" + std::string(name) + "\" cannot move");
    return *found;
}

void Motions::start(Element& what, const MovingField& field, float from, float to, float seconds, float delay,
                    std::function<void()> done) {
    std::erase_if(mAll, [&](const Motion& m) { return m.what.get() == &what && m.field == &field; });
    field.set(what, from);
    mAll.push_back({&what, &field, from, to, Loop::get().time().unscaledNow + delay, seconds, std::move(done)});
}

float Motions::restOf(const Element& what, const MovingField& field) const {
    for (const Motion& motion : mAll)
        if (motion.what.get() == &what && motion.field == &field) return motion.to;
    return field.get(what);
}

void Motions::advance(double now) {
    std::vector<std::pair<Ref<Element>, std::function<void()>>> done;  // they may start new motions
    for (Motion& motion : mAll) {
        Element* what = motion.what.get();
        if (!what) continue;
        const double passed = now - motion.began + Time::Early;
        if (passed < 0) continue;
        const bool over = passed >= motion.seconds;
        const float left = over ? 0 : 1 - static_cast<float>(passed / motion.seconds);
        motion.field->set(*what, motion.to + (motion.from - motion.to) * left * left * left);  // slows down to its end
        if (!over) continue;
        if (motion.done) done.emplace_back(what, std::move(motion.done));
        motion.what = nullptr;
    }
    std::erase_if(mAll, [](const Motion& motion) { return !motion.what; });
    for (const auto& [element, act] : done) actFor(element, "end of a motion", act);
}
}  // namespace ui
