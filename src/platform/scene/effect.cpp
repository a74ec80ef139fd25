/*
 * Runs the clock of visual effects and the parts that change with it each frame, and binds the
 * fields of the effect classes by name. `Effect::update` advances one progress value, which
 * ribbons and motions look up through their parents. Ribbons use it only to stop recording while
 * the effect is paused, whereas motions derive a complete pose from it. Colour lists and motion
 * paths share one interpolation over evenly spread keys.
 */
#include "platform/scene/effect.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/class_binding.h"
#include "platform/loop.h"

// The counter is shared by all effects, so an effect that is enabled again restarts at 0 with a
// new seed.
void Effect::onEnable() {
    static uint32_t count = 0;
    Renderable::onEnable();
    seed = ++count;
    progress = 0;
    isPaused = false;
}

void Effect::update() {
    if (isPaused) return;
    // The lower bound keeps a duration of 0 from dividing by zero. With a duration of 0.5, a frame
    // of 0.1 seconds adds 0.2.
    progress += loop().time().dt / std::max(duration, 0.001f);
    // Keeps the excess, so 1.1 becomes 0.1 and the loop loses no time. Without `loops`, progress
    // runs on past 1.
    if (loops) progress -= std::floor(progress);
}

/// Interpolates between neighbouring items of a list, which are spread evenly over the progress from 0 to 1.
template <class T, class Mix>
static T interpolateKeys(const std::vector<T>& keys, float progress, Mix mix) {
    // `keys` must not be empty, because its size minus 1 would wrap around; both callers check
    // this. With three keys, progress 0.75 gives 1.5, halfway between keys 1 and 2. At progress 1,
    // left and right are both the last key.
    const float at = std::clamp(progress, 0.0f, 1.0f) * static_cast<float>(keys.size() - 1);
    const size_t left = std::min(static_cast<size_t>(at), keys.size() - 1), right = std::min(left + 1, keys.size() - 1);
    return mix(keys[left], keys[right], at - static_cast<float>(left));
}

Color colorAt(const std::vector<Color>& colors, float progress) {
    if (colors.empty()) return {};
    return interpolateKeys(colors, progress, [](Color a, Color b, float t) {
        const auto mix = [t](float from, float to) { return from + (to - from) * t; };
        return Color{mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), mix(a.a, b.a)};
    });
}

void Ribbon::onEnable() {
    Renderable::onEnable();
    // Otherwise the trail would stretch from where the object was before it was disabled.
    mTrailPoints.clear();
}

void Ribbon::lateUpdate() {
    const Effect* const clock = effect();
    if (trail <= 0 || (clock && clock->isPaused)) return;
    // This clock stands still during a pause, so the points do not age and the trail keeps its
    // length.
    mNow += loop().time().dt;
    std::erase_if(mTrailPoints, [&](const TrailPoint& point) { return point.time < mNow - trail; });
    mTrailPoints.push_back({transform().position(), mNow});
}

// Saves the template's pose, from which each late update calculates anew. Nothing accumulates, so
// calling it twice in a frame does no harm.
void Motion::onAwake() {
    mPosition = transform().localPosition();
    mRotation = transform().localRotation();
    mScale = transform().localScale();
}

/// Colliders on the object report contacts before the first late update.
void Motion::onEnable() { lateUpdate(); }
void Motion::lateUpdate() {
    const Effect* const effect = object().getInParents<Effect>();
    if (!effect) return;
    // From 0.2 to 0.6, an effect progress of 0.3 gives 0.25. The object rests at its first pose
    // before `from` and at its last after `to`.
    const float passed = std::clamp((effect->progress - from) / (to - from), 0.0f, 1.0f);
    const float progress = ease.keys.empty() ? passed : ease.evaluate(passed);
    // The parabola is 0 at both ends and reaches `arc` at progress 0.5. The result of `ease` is
    // not clamped here, so 1.1 dips below the path, while the path itself stops at its last key.
    Vec3 position = mPosition + Vec3{0, arc * 4 * progress * (1 - progress), 0};
    const auto mix = [](Vec3 a, Vec3 b, float t) { return a + (b - a) * t; };
    if (!path.empty()) position = position + interpolateKeys(path, progress, mix);
    transform().setLocalPosition(position);
    transform().setLocalRotation(mRotation * Quat::fromEuler(turn * progress));
    // Scale follows the whole effect, not the time between `from` and `to`, and ignores `ease`.
    if (!scale.keys.empty()) transform().setLocalScale(mScale * scale.evaluate(effect->progress));
    // One step is a full turn of the phase: with 2 steps, progress 0.5 gives 2π. At 0 steps the
    // figure's phase is left alone.
    if (auto* figure = object().get<BoxFigure>(); figure && steps != 0)
        figure->phase = progress * steps * 2 * std::numbers::pi_v<float>;
}

// The fields that all effect parts have in common.
#define EFFECT_PART_FIELDS(Class)                                                                                   \
    {"from", &Class::from}, {"to", &Class::to}, {"colors", &Class::colors}, {"size", &Class::size}

// The numbers here and below match the order of the enumerators in the header, so reordering those
// means changing these too.
static EnumBinding<Mark::Form> markForms("Mark.Form", {{"Round", 0}, {"Lane", 1}});
static EnumBinding<Sparks::Form> sparkForms("Sparks.Form", {{"Dot", 0}, {"Streak", 1}, {"Cube", 2}, {"Shard", 3}});
static ClassBinding<Effect, Component> effect("Effect", {
    {"time", &Effect::duration},
    {"loops", &Effect::loops},
    {"isHostile", &Effect::isHostile},
    {"tint", &Effect::tint},
    {"age", &Effect::progress},
});
static ClassBinding<Mark, Component> mark("Mark", {
    EFFECT_PART_FIELDS(Mark),
    {"form", &Mark::form},
    {"center", &Mark::center},
    {"radius", &Mark::radius},
    {"hole", &Mark::hole},
    {"arc", &Mark::arc},
    {"soft", &Mark::soft},
    {"edge", &Mark::edge},
    {"border", &Mark::border},
    {"fill", &Mark::fill},
    {"light", &Mark::light},
    {"through", &Mark::through},
    {"facesCamera", &Mark::facesCamera},
});
static ClassBinding<Sparks, Component> sparks("Sparks", {
    EFFECT_PART_FIELDS(Sparks),
    {"form", &Sparks::form},
    {"count", &Sparks::count},
    {"center", &Sparks::center},
    {"radius", &Sparks::radius},
    {"area", &Sparks::area},
    {"arc", &Sparks::arc},
    {"reach", &Sparks::reach},
    {"rise", &Sparks::rise},
    {"hop", &Sparks::hop},
    {"life", &Sparks::life},
    {"light", &Sparks::light},
});
static ClassBinding<Ribbon, Component> ribbon("Ribbon", {
    EFFECT_PART_FIELDS(Ribbon),
    {"center", &Ribbon::center},
    {"points", &Ribbon::points},
    {"bow", &Ribbon::bow},
    {"width", &Ribbon::width},
    {"shape", &Ribbon::shape},
    {"head", &Ribbon::head},
    {"tail", &Ribbon::tail},
    {"edge", &Ribbon::edge},
    {"border", &Ribbon::border},
    {"jag", &Ribbon::jag},
    {"trail", &Ribbon::trail},
    {"light", &Ribbon::light},
});
// Lists `from` and `to` itself, since a motion has no colours or size for the common fields.
static ClassBinding<Motion, Component> motion("Motion", {
    {"from", &Motion::from},
    {"to", &Motion::to},
    {"path", &Motion::path},
    {"arc", &Motion::arc},
    {"turn", &Motion::turn},
    {"ease", &Motion::ease},
    {"scale", &Motion::scale},
    {"steps", &Motion::steps},
});
