#include "platform/ui/tween.h"

#include <algorithm>

#include "platform/ui/shape.h"
#include "platform/loop.h"

namespace ui {
namespace {
constexpr TweenField Fields[] = {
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
constexpr TweenField NoField{  // of a tween that only calls `done`
    "", [](const Element&) { return 0.0f; }, [](Element&, float) {}, 0, false};
}  // namespace

const TweenField& TweenField::find(std::string_view name) {
    const auto found = std::ranges::find(Fields, name, &TweenField::name);
    if (found == std::end(Fields)) throw ArgumentError("\"" + std::string(name) + "\" cannot be animated");
    return *found;
}

void Tweens::stop(const Element& element, const TweenField& field) {
    std::erase_if(mTweens, [&](const Tween& tween) { return tween.element.get() == &element && tween.field == &field; });
}

void Tweens::start(Element& element, const TweenField& field, float from, float to, float seconds, float delay,
                   std::function<void()> done) {
    stop(element, field);
    field.set(element, from);
    mTweens.push_back({&element, &field, from, to, Loop::get().time().unscaledNow + delay, seconds, std::move(done)});
}

void Tweens::callAfter(Element& element, float seconds, std::function<void()> done) {
    stop(element, NoField);
    if (done) start(element, NoField, 0, 0, seconds, 0, std::move(done));
}

float Tweens::targetValue(const Element& element, const TweenField& field) const {
    for (const Tween& tween : mTweens)
        if (tween.element.get() == &element && tween.field == &field) return tween.to;
    return field.get(element);
}

void Tweens::advance(double now) {
    std::vector<std::pair<Ref<Element>, std::function<void()>>> done;  // called at the end, because callbacks may start tweens
    for (Tween& tween : mTweens) {
        Element* element = tween.element.get();
        if (!element) continue;
        const double elapsed = now - tween.startTime + Time::Tolerance;
        if (elapsed < 0) continue;
        const bool isFinished = elapsed >= tween.seconds;
        const float remaining = isFinished ? 0 : 1 - static_cast<float>(elapsed / tween.seconds);
        tween.field->set(*element, tween.to + (tween.from - tween.to) * remaining * remaining * remaining);  // cubic ease-out
        if (!isFinished) continue;
        if (tween.done) done.emplace_back(element, std::move(tween.done));
        tween.element = nullptr;
    }
    std::erase_if(mTweens, [](const Tween& tween) { return !tween.element; });
    for (const auto& [element, callback] : done) runScriptFor(element, "end of a tween", callback);
}
}  // namespace ui
