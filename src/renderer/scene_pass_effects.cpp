// The parts of effects as shapes and boxes.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/loop.h"
#include "renderer/scene_pass.h"

static constexpr float Degree = std::numbers::pi_v<float> / 180;

/// A number from 0 to 1 that belongs to a spark for ever: no state, and the same picture in every run.
static float stableRandom(uint32_t seed, int index, int which) {
    uint32_t bits =
        seed * 747796405u + static_cast<uint32_t>(index) * 2891336453u + static_cast<uint32_t>(which) * 277803737u;
    bits = ((bits >> ((bits >> 28) + 4)) ^ bits) * 277803737u;
    return static_cast<float>((bits >> 22 ^ bits) & 0xFFFFFF) / 0x1000000;
}

Color ScenePass::tintedColor(Color color, const Effect* effect, float crowdFade) const {
    if (!effect) return color;
    const Color& tint = effect->tint;
    const float calm = effect->isHostile ? 1 : 1 - (1 - mPlayerEffectOpacity) * crowdFade;
    return {color.r * tint.r, color.g * tint.g, color.b * tint.b, color.a * tint.a * calm};
}

/// An edge comes and goes with the colour that it surrounds.
static Color fadedWith(Color edge, const std::vector<Color>& colors, float way) {
    float highest = 0;
    for (const Color& color : colors) highest = std::max(highest, color.a);
    if (highest > 0) edge.a *= colorAt(colors, way).a / highest;
    return edge;
}

void ScenePass::add(Shape shape, Vec3 middle, Vec3 across, Vec3 along) {
    const Vec3 corners[4] = {middle - across - along, middle + across - along, middle - across + along,
                             middle + across + along};
    std::copy_n(corners, 4, shape.corners);
    mShapeList.push_back(shape);
}

void ScenePass::addFlat(const Transform& on, Vec3 center, Vec2 radius, bool facesCamera, Shape shape, float depthOffset) {
    const Vec3 scale = on.scale();
    // What faces the camera comes a little towards it, or the ground would cut its lower part off.
    const Vec3 middle = on.toWorld(center) - mForward * (facesCamera ? radius.y * scale.y : depthOffset);
    const Quat turn = on.rotation();
    const Vec3 across = (facesCamera ? mRight : turn * Vec3{1, 0, 0}) * (radius.x * scale.x);
    const Vec3 along = facesCamera ? mUp * (radius.y * scale.y) : turn * Vec3{0, 0, radius.y * scale.z};
    shape.half = {std::abs(radius.x * scale.x), radius.y * (facesCamera ? scale.y : scale.z)};
    constexpr float Thin = 0.6f;
    if (shape.isRectangular == 0 && shape.hole > Thin && shape.side.z > 0) return addRing(middle, across, along, shape, depthOffset > 0 && shape.half.x < 1);
    add(shape, middle, across, along);
}

/// A thin ring of many pieces: one large square would be empty for the most part, and still cost its pixels. Of one that shines through
/// the crowd only the near half is drawn if somebody in its middle stands before the other.
void ScenePass::addRing(Vec3 middle, Vec3 across, Vec3 along, Shape shape, bool isNearHalf) {
    const int pieces = 14 + static_cast<int>(shape.half.x * 7);
    const float hole = shape.hole;
    shape.half = {shape.half.x * (1 - hole) / 2, 1e5f};
    shape.hole = -1;
    shape.isRectangular = 1;
    for (int i = 0; i <= pieces; ++i) {
        const float angle = 360 * Degree * static_cast<float>(i) / static_cast<float>(pieces);
        const Vec3 out = across * std::sin(angle) + along * std::cos(angle);
        shape.corners[2] = middle + out * hole;
        shape.corners[3] = middle + out;
        if (i > 0 && !(isNearHalf && dot(out, mForward) > 0)) mShapeList.push_back(shape);
        shape.corners[0] = shape.corners[2];
        shape.corners[1] = shape.corners[3];
    }
}

void ScenePass::collect(const Disc& disc) {
    Shape shape;
    shape.near = shape.far = toBytes(disc.color);
    shape.soft = disc.form == Disc::Soft || disc.form == Disc::Light ? 1 : 0;
    if (disc.form == Disc::Ring) shape.hole = 0.9f;
    shape.light = disc.form == Disc::Light ? 1 : 0;
    addFlat(disc.transform(), disc.center, disc.radius, disc.facesCamera, shape);
}

void ScenePass::collect(const Mark& mark, bool isOverlay) {
    const float way = mark.progress();
    if (way < 0 || way > 1) return;
    const Effect* const effect = mark.effect();
    const float size = sizeAt(mark.size, way);
    if (size <= 0) return;
    Shape shape;
    const float crowdFade = mark.through > 0 ? 0.0f : 1.0f;  // what has to be seen in a crowd is not made paler by it
    shape.near = shape.far = toBytes(tintedColor(colorAt(mark.colors, way), effect, crowdFade));
    shape.edge = toBytes(tintedColor(fadedWith(mark.edge, mark.colors, way), effect, crowdFade));
    if (mark.hole > 0) shape.hole = mark.hole;
    shape.soft = mark.soft;
    shape.border = mark.border;
    if (!mark.fill.keys.empty()) shape.fill = mark.fill.evaluate(way);
    shape.isRectangular = mark.form == Mark::Form::Lane ? 1 : 0;
    shape.light = mark.light;
    const float half = mark.arc / 2 * Degree;
    if (mark.arc < 360) shape.side = {std::sin(half), std::cos(half), 0};
    if (isOverlay) {
        constexpr float Plate = 1 / 7.0f, Edge = 0.5f;  // of a warning
        const auto part = [](uint8_t alpha, float through) { return static_cast<uint8_t>(static_cast<float>(alpha) * through); };
        shape.near[3] = shape.far[3] = part(shape.near[3], std::max(mark.through, mark.fill.keys.empty() ? 0 : Plate));
        shape.edge[3] = part(shape.edge[3], std::max(mark.through, Edge));
    }
    addFlat(mark.transform(), mark.center, mark.radius * size, mark.facesCamera, shape, isOverlay ? 4.0f : 0.0f);
}

/// Where a spark is after a part of its own life, from the middle of the others, and how large.
static std::pair<Vec3, float> sparkAt(const Sparks& sparks, uint32_t seed, int index, float way) {
    const auto draw = [&](int which) { return stableRandom(seed, index, which); };
    constexpr float Golden = 0.618034f;  // spreads any number of them evenly, and neighbours in time far apart
    const float turn = Golden * (static_cast<float>(index) + 0.6f * draw(0));
    const float angle = (turn - std::floor(turn) - 0.5f) * sparks.arc * Degree;
    const float slowed = 1 - (1 - way) * (1 - way), far = 0.45f + 0.55f * draw(1);
    const float out = sparks.area * std::sqrt(draw(2)) + sparks.reach * far * slowed;
    const float height = sparks.rise * way * (0.6f + 0.4f * draw(3)) + sparks.hop * far * 4 * way * (1 - way);
    return {{std::sin(angle) * out, height, std::cos(angle) * out},
            sparks.radius * (0.6f + 0.4f * draw(4)) * sizeAt(sparks.size, way)};
}

/// How far a spark is in its own life; below 0 or above 1 while it is not there. Those that live shorter than all of
/// them together are born one after the other.
static float sparkProgress(const Sparks& sparks, int index, float way, bool loops) {
    const float order = static_cast<float>(index) / static_cast<float>(sparks.count);
    const float since = loops ? way - order : way - order * (1 - sparks.life);
    return (since < 0 && loops ? since + 1 : since) / sparks.life;
}

void ScenePass::collect(const Sparks& sparks) {
    const float all = sparks.progress();
    if (all < 0 || all > 1) return;
    const Effect* const effect = sparks.effect();
    const uint32_t seed = effect ? effect->seed : 0;
    const Transform& on = sparks.transform();
    for (int i = 0; i < sparks.count; ++i) {
        const float way = sparkProgress(sparks, i, all, effect && effect->loops);
        if (way < 0 || way > 1) continue;
        const auto [place, size] = sparkAt(sparks, seed, i, way);
        const Color color = tintedColor(colorAt(sparks.colors, way), effect);
        const float radius = size * std::abs(on.scale().x);
        if (radius <= 0 || color.a <= 0) continue;
        constexpr float Moment = 0.03f, Glow = 0.35f;  // small things in shade would look dirty
        const Vec3 at = on.toWorld(sparks.center + place);
        const Vec3 heading = normalise(on.rotation() * (sparkAt(sparks, seed, i, way + Moment).first - place));
        switch (sparks.form) {
            case Sparks::Form::Dot:
                addDot(at, radius, color, sparks.light);
                break;
            case Sparks::Form::Streak:
                addStreak(at, heading, radius, color, sparks.light);
                break;
            case Sparks::Form::Cube: {
                const Vec3 axis{stableRandom(seed, i, 5), 1, stableRandom(seed, i, 6)};
                addBox(at, Quat::fromAxisAngle(axis, way * 7 + static_cast<float>(i)), {radius, radius, radius}, 1, Glow, color);
                break;
            }
            case Sparks::Form::Shard: {
                const Quat along =
                    Quat::fromAxisAngle(cross({0, 1, 0}, heading), std::acos(std::clamp(heading.y, -1.0f, 1.0f)));
                addBox(at, along, {radius / 2, radius * 2, radius / 2}, 0.15f, Glow, color);
            }
        }
    }
}

void ScenePass::addDot(Vec3 at, float radius, Color color, float light) {
    Shape shape;
    shape.near = shape.far = toBytes(color);
    shape.half = {radius, radius};
    shape.soft = 0.5f;
    shape.light = light;
    add(shape, at, mRight * radius, mUp * radius);
}

/// Thin and pale behind, so that one sees where it flies.
void ScenePass::addStreak(Vec3 at, Vec3 heading, float radius, Color color, float light) {
    Shape shape;
    shape.near = toBytes({color.r, color.g, color.b, color.a * 0.3f});
    shape.far = toBytes(color);
    shape.half = {radius, 1e5f};
    shape.isRectangular = 1;
    shape.light = light;
    const Vec3 side = normalise(cross(heading, mForward)) * radius, behind = at - heading * (radius * 10);
    const Vec3 corners[4] = {behind - side * 0.1f, behind + side * 0.1f, at - side * 0.55f, at + side * 0.55f};
    std::copy_n(corners, 4, shape.corners);
    mShapeList.push_back(shape);
}

/// A soft bow through the given points: six pieces between each two of them.
static void appendSpline(const std::vector<Vec3>& through, std::vector<Vec3>& into) {
    constexpr int Pieces = 6;
    const size_t last = through.size() - 1;
    for (size_t i = 0; i < last; ++i) {
        const Vec3 a = through[i > 0 ? i - 1 : 0], b = through[i], c = through[i + 1],
                   d = through[std::min(i + 2, last)];
        for (int piece = 0; piece < Pieces; ++piece) {
            const float t = static_cast<float>(piece) / Pieces;
            into.push_back(
                (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) *
                0.5f);
        }
    }
    into.push_back(through[last]);
}

static void appendArc(Vec3 form, std::vector<Vec3>& into) {
    constexpr float Piece = 7;  // degrees
    const int pieces = std::max(2, static_cast<int>(std::abs(form.y) / Piece));
    for (int i = 0; i <= pieces; ++i) {
        const float part = static_cast<float>(i) / static_cast<float>(pieces), angle = (0.5f - part) * form.y * Degree;
        into.push_back({std::sin(angle) * form.x, part * form.z, std::cos(angle) * form.x});
    }
}

void ScenePass::collect(const Ribbon& ribbon) {
    const float way = ribbon.progress();
    if (way < 0 || way > 1) return;
    mPoints.clear();
    if (ribbon.trail > 0) {
        for (const Ribbon::TrailPoint& moment : ribbon.trailPoints()) mPoints.push_back(moment.place);
    } else if (ribbon.jag > 0 && ribbon.points.size() > 1) {
        constexpr int Pieces = 7;
        const double frame = Loop::get().time().now * 18;  // it changes its way so often a second
        const Effect* const effect = ribbon.effect();
        const uint32_t seed = (effect ? effect->seed : 0) * 977 + static_cast<uint32_t>(frame);
        const Vec3 from = ribbon.transform().toWorld(ribbon.center + ribbon.points.front());
        const Vec3 to = ribbon.transform().toWorld(ribbon.center + ribbon.points.back());
        const Vec3 side = normalise(cross(to - from, mForward));
        for (int i = 0; i <= Pieces; ++i) {
            const bool isEnd = i == 0 || i == Pieces;
            const float part = (static_cast<float>(i) + (isEnd ? 0 : stableRandom(seed, i, 1) - 0.5f)) / Pieces;
            const float off = isEnd ? 0 : (stableRandom(seed, i, 0) * 0.85f + 0.15f) * (i % 2 ? 1.0f : -1.0f);
            mPoints.push_back(from + (to - from) * part + side * (off * ribbon.jag));
        }
    } else {
        if (ribbon.bow.x > 0)
            appendArc(ribbon.bow, mPoints);
        else if (ribbon.points.size() > 2)
            appendSpline(ribbon.points, mPoints);
        else
            mPoints = ribbon.points;
        for (Vec3& point : mPoints) point = ribbon.transform().toWorld(ribbon.center + point);
    }
    if (mPoints.size() > 1) addStroke(ribbon, mPoints, way);
}

void ScenePass::addStroke(const Ribbon& ribbon, const std::vector<Vec3>& points, float way) {
    const Effect* const effect = ribbon.effect();
    const float head = ribbon.head.keys.empty() ? 1 : ribbon.head.evaluate(way);
    const float tail = ribbon.tail.keys.empty() ? 0 : ribbon.tail.evaluate(way);
    if (head <= tail) return;
    const float last = static_cast<float>(points.size() - 1);
    const float width = ribbon.width * std::abs(ribbon.transform().scale().x) * sizeAt(ribbon.size, way) / 2;
    const auto placeAt = [&](float part) {
        const float at = std::clamp(part, 0.0f, 1.0f) * last;
        const size_t i = std::min(static_cast<size_t>(at), points.size() - 2);
        return points[i] + (points[i + 1] - points[i]) * (at - static_cast<float>(i));
    };
    Shape shape;
    constexpr float Calmed = 0.4f;  // strokes are thin
    shape.edge = toBytes(tintedColor(fadedWith(ribbon.edge, ribbon.colors, way), effect, Calmed));
    shape.near = shape.far = toBytes(tintedColor(colorAt(ribbon.colors, way), effect, Calmed));
    shape.half = {width, 1e5f};  // its ends have no edge
    shape.border = ribbon.border;
    shape.isRectangular = 1;
    shape.light = ribbon.light;
    // Pieces share their corners, so that nothing is covered twice.
    const int pieces = std::max(1, static_cast<int>(std::ceil((head - tail) * last)));
    Vec3 left, right;
    for (int i = 0; i <= pieces; ++i) {
        const float part = tail + (head - tail) * static_cast<float>(i) / static_cast<float>(pieces);
        const float along = (part - tail) / (head - tail), near = 0.02f;
        const Vec3 place = placeAt(part) - mForward * (width + 0.05f);
        const Vec3 across = normalise(cross(placeAt(part + near) - placeAt(part - near), mForward)) *
                            (width * (ribbon.shape.keys.empty() ? 1 : ribbon.shape.evaluate(along)));
        if (i > 0) {
            const Vec3 corners[4] = {left, right, place - across, place + across};
            std::copy_n(corners, 4, shape.corners);
            mShapeList.push_back(shape);
        }
        left = place - across;
        right = place + across;
    }
}
