// The part of ScenePass that converts discs, marks, sparks and ribbons to shapes and boxes. Positions are in world
// space and lengths in metres. `progress` runs from 0 to 1 during the life of an effect or spark.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/loop.h"
#include "renderer/scene_pass.h"

static constexpr float Degree = std::numbers::pi_v<float> / 180;
static constexpr float Endless = 1e5f;  // half length of a shape whose ends have no soft edge

/// Returns a number from 0 to 1 that depends on the arguments only, so that sparks need no state and every run looks
/// the same. `property` tells the random numbers of one spark apart.
static float stableRandom(uint32_t seed, int index, int property) {
    uint32_t bits =
        seed * 747796405u + static_cast<uint32_t>(index) * 2891336453u + static_cast<uint32_t>(property) * 277803737u;
    bits = ((bits >> ((bits >> 28) + 4)) ^ bits) * 277803737u;
    return static_cast<float>((bits >> 22 ^ bits) & 0xFFFFFF) / 0x1000000;
}

Color ScenePass::tintedColor(Color color, const Effect* effect, float crowdFade) const {
    if (!effect) return color;
    const Color& tint = effect->tint;
    const float opacity = effect->isHostile ? 1 : 1 - (1 - mPlayerEffectOpacity) * crowdFade;
    return {color.r * tint.r, color.g * tint.g, color.b * tint.b, color.a * tint.a * opacity};
}

/// Fades a border's colour in and out together with the colour of its area.
static Color fadedWith(Color edge, const std::vector<Color>& colors, float progress) {
    float maxAlpha = 0;
    for (const Color& color : colors) maxAlpha = std::max(maxAlpha, color.a);
    if (maxAlpha > 0) edge.a *= colorAt(colors, progress).a / maxAlpha;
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
    // Moves shapes that face the camera towards it. Otherwise the ground would hide their lower part.
    const Vec3 middle = on.toWorld(center) - mForward * (facesCamera ? radius.y * scale.y : depthOffset);
    const Quat rotation = on.rotation();
    const Vec3 across = (facesCamera ? mRight : rotation * Vec3{1, 0, 0}) * (radius.x * scale.x);
    const Vec3 along = facesCamera ? mUp * (radius.y * scale.y) : rotation * Vec3{0, 0, radius.y * scale.z};
    shape.half = {std::abs(radius.x * scale.x), radius.y * (facesCamera ? scale.y : scale.z)};
    constexpr float Thin = 0.6f;  // relative radius of the hole from which on a ring is drawn in pieces
    const bool isSector = shape.side.z == 0;
    const bool isThinRing = shape.isRectangular == 0 && shape.hole > Thin && !isSector;
    if (isThinRing) return addRing(middle, across, along, shape, depthOffset > 0 && shape.half.x < 1);
    add(shape, middle, across, along);
}

/// Adds a thin ring as many small pieces, because most pixels of one large square would be empty but cost time. With
/// `isNearHalf` only the half towards the camera is added: a unit in the centre would hide the other half.
void ScenePass::addRing(Vec3 middle, Vec3 across, Vec3 along, Shape shape, bool isNearHalf) {
    const int pieces = 14 + static_cast<int>(shape.half.x * 7);
    const float hole = shape.hole;
    shape.half = {shape.half.x * (1 - hole) / 2, Endless};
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
    const float progress = mark.progress();
    if (progress < 0 || progress > 1) return;
    const Effect* const effect = mark.effect();
    const float size = sizeAt(mark.size, progress);
    if (size <= 0) return;
    Shape shape;
    const float crowdFade = mark.through > 0 ? 0.0f : 1.0f;  // marks that must be visible in a crowd do not fade
    shape.near = shape.far = toBytes(tintedColor(colorAt(mark.colors, progress), effect, crowdFade));
    shape.edge = toBytes(tintedColor(fadedWith(mark.edge, mark.colors, progress), effect, crowdFade));
    if (mark.hole > 0) shape.hole = mark.hole;
    shape.soft = mark.soft;
    shape.border = mark.border;
    if (!mark.fill.keys.empty()) shape.fill = mark.fill.evaluate(progress);
    shape.isRectangular = mark.form == Mark::Form::Lane ? 1 : 0;
    shape.light = mark.light;
    const float half = mark.arc / 2 * Degree;
    if (mark.arc < 360) shape.side = {std::sin(half), std::cos(half), 0};
    if (isOverlay) {
        constexpr float AreaOpacity = 1 / 7.0f, EdgeOpacity = 0.5f;  // of telegraphs
        const auto scaled = [](uint8_t alpha, float factor) { return static_cast<uint8_t>(static_cast<float>(alpha) * factor); };
        shape.near[3] = shape.far[3] = scaled(shape.near[3], std::max(mark.through, mark.fill.keys.empty() ? 0 : AreaOpacity));
        shape.edge[3] = scaled(shape.edge[3], std::max(mark.through, EdgeOpacity));
    }
    constexpr float OverlayOffset = 4;  // metres
    addFlat(mark.transform(), mark.center, mark.radius * size, mark.facesCamera, shape, isOverlay ? OverlayOffset : 0);
}

/// Returns a spark's position relative to the effect's centre, and its radius. `progress` is the spark's own.
static std::pair<Vec3, float> sparkAt(const Sparks& sparks, uint32_t seed, int index, float progress) {
    const auto random = [&](int property) { return stableRandom(seed, index, property); };
    constexpr float GoldenRatio = 0.618034f;  // distributes any number of directions evenly, successive ones far apart
    const float turns = GoldenRatio * (static_cast<float>(index) + 0.6f * random(0));
    const float angle = (turns - std::floor(turns) - 0.5f) * sparks.arc * Degree;
    const float eased = 1 - (1 - progress) * (1 - progress), range = 0.45f + 0.55f * random(1);
    const float distance = sparks.area * std::sqrt(random(2)) + sparks.reach * range * eased;
    const float height =
        sparks.rise * progress * (0.6f + 0.4f * random(3)) + sparks.hop * range * 4 * progress * (1 - progress);
    return {{std::sin(angle) * distance, height, std::cos(angle) * distance},
            sparks.radius * (0.6f + 0.4f * random(4)) * sizeAt(sparks.size, progress)};
}

/// Converts the effect's progress to that of one spark, which is below 0 before its start and above 1 after its end.
/// Sparks with a `life` below 1 start one after another.
static float sparkProgress(const Sparks& sparks, int index, float progress, bool loops) {
    const float order = static_cast<float>(index) / static_cast<float>(sparks.count);
    const float since = loops ? progress - order : progress - order * (1 - sparks.life);
    return (since < 0 && loops ? since + 1 : since) / sparks.life;
}

void ScenePass::collect(const Sparks& sparks) {
    const float effectProgress = sparks.progress();
    if (effectProgress < 0 || effectProgress > 1) return;
    const Effect* const effect = sparks.effect();
    const uint32_t seed = effect ? effect->seed : 0;
    const Transform& on = sparks.transform();
    for (int i = 0; i < sparks.count; ++i) {
        const float progress = sparkProgress(sparks, i, effectProgress, effect && effect->loops);
        if (progress < 0 || progress > 1) continue;
        const auto [offset, size] = sparkAt(sparks, seed, i, progress);
        const Color color = tintedColor(colorAt(sparks.colors, progress), effect);
        const float radius = size * std::abs(on.scale().x);
        if (radius <= 0 || color.a <= 0) continue;
        constexpr float Step = 0.03f;  // progress, to compute the direction of flight
        constexpr float Glow = 0.35f;  // small boxes in shade would look dirty
        const Vec3 at = on.toWorld(sparks.center + offset);
        const Vec3 heading = normalise(on.rotation() * (sparkAt(sparks, seed, i, progress + Step).first - offset));
        switch (sparks.form) {
            case Sparks::Form::Dot:
                addDot(at, radius, color, sparks.light);
                break;
            case Sparks::Form::Streak:
                addStreak(at, heading, radius, color, sparks.light);
                break;
            case Sparks::Form::Cube: {
                const Vec3 axis{stableRandom(seed, i, 5), 1, stableRandom(seed, i, 6)};
                const Quat rotation = Quat::fromAxisAngle(axis, progress * 7 + static_cast<float>(i));
                addBox(at, rotation, {radius, radius, radius}, 1, Glow, color);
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

/// Adds a spark's streak, which gets thinner and more transparent towards its end.
void ScenePass::addStreak(Vec3 at, Vec3 heading, float radius, Color color, float light) {
    Shape shape;
    shape.near = toBytes({color.r, color.g, color.b, color.a * 0.3f});
    shape.far = toBytes(color);
    shape.half = {radius, Endless};
    shape.isRectangular = 1;
    shape.light = light;
    const Vec3 side = normalise(cross(heading, mForward)) * radius, behind = at - heading * (radius * 10);
    const Vec3 corners[4] = {behind - side * 0.1f, behind + side * 0.1f, at - side * 0.55f, at + side * 0.55f};
    std::copy_n(corners, 4, shape.corners);
    mShapeList.push_back(shape);
}

/// Appends a Catmull-Rom spline through the given points, with six segments between two of them.
static void appendSpline(const std::vector<Vec3>& points, std::vector<Vec3>& line) {
    constexpr int Pieces = 6;
    const size_t last = points.size() - 1;
    for (size_t i = 0; i < last; ++i) {
        const Vec3 a = points[i > 0 ? i - 1 : 0], b = points[i], c = points[i + 1], d = points[std::min(i + 2, last)];
        for (int piece = 0; piece < Pieces; ++piece) {
            const float t = static_cast<float>(piece) / Pieces;
            line.push_back(
                (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) + (b * 3 - a - c * 3 + d) * (t * t * t)) *
                0.5f);
        }
    }
    line.push_back(points[last]);
}

/// Appends an arc around the origin. `arc` holds its radius, its angle in degrees, and how far it rises to its end.
static void appendArc(Vec3 arc, std::vector<Vec3>& line) {
    constexpr float PieceAngle = 7;  // degrees
    const int pieces = std::max(2, static_cast<int>(std::abs(arc.y) / PieceAngle));
    for (int i = 0; i <= pieces; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(pieces), angle = (0.5f - t) * arc.y * Degree;
        line.push_back({std::sin(angle) * arc.x, t * arc.z, std::cos(angle) * arc.x});
    }
}

/// Adds a ribbon along a trail, a lightning bolt, an arc, a spline or a straight line.
void ScenePass::collect(const Ribbon& ribbon) {
    const float progress = ribbon.progress();
    if (progress < 0 || progress > 1) return;
    mPoints.clear();
    if (ribbon.trail > 0) {
        for (const Ribbon::TrailPoint& point : ribbon.trailPoints()) mPoints.push_back(point.position);
    } else if (ribbon.jag > 0 && ribbon.points.size() > 1) {
        constexpr int Pieces = 7;
        const double frame = Loop::get().time().now * 18;  // the bolt changes 18 times per second
        const Effect* const effect = ribbon.effect();
        const uint32_t seed = (effect ? effect->seed : 0) * 977 + static_cast<uint32_t>(frame);
        const Vec3 from = ribbon.transform().toWorld(ribbon.center + ribbon.points.front());
        const Vec3 to = ribbon.transform().toWorld(ribbon.center + ribbon.points.back());
        const Vec3 side = normalise(cross(to - from, mForward));
        for (int i = 0; i <= Pieces; ++i) {
            const bool isEnd = i == 0 || i == Pieces;
            const float t = (static_cast<float>(i) + (isEnd ? 0 : stableRandom(seed, i, 1) - 0.5f)) / Pieces;
            const float deviation = isEnd ? 0 : (stableRandom(seed, i, 0) * 0.85f + 0.15f) * (i % 2 ? 1.0f : -1.0f);
            mPoints.push_back(from + (to - from) * t + side * (deviation * ribbon.jag));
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
    if (mPoints.size() > 1) addStroke(ribbon, mPoints, progress);
}

/// Adds the visible part of a line, from `tail` to `head`, as quads that face the camera.
void ScenePass::addStroke(const Ribbon& ribbon, const std::vector<Vec3>& points, float progress) {
    const Effect* const effect = ribbon.effect();
    const float head = ribbon.head.keys.empty() ? 1 : ribbon.head.evaluate(progress);
    const float tail = ribbon.tail.keys.empty() ? 0 : ribbon.tail.evaluate(progress);
    if (head <= tail) return;
    const float last = static_cast<float>(points.size() - 1);
    const float width = ribbon.width * std::abs(ribbon.transform().scale().x) * sizeAt(ribbon.size, progress) / 2;
    const auto pointAt = [&](float t) {
        const float at = std::clamp(t, 0.0f, 1.0f) * last;
        const size_t i = std::min(static_cast<size_t>(at), points.size() - 2);
        return points[i] + (points[i + 1] - points[i]) * (at - static_cast<float>(i));
    };
    Shape shape;
    constexpr float CrowdFade = 0.4f;  // strokes are thin, so they fade less than marks
    shape.edge = toBytes(tintedColor(fadedWith(ribbon.edge, ribbon.colors, progress), effect, CrowdFade));
    shape.near = shape.far = toBytes(tintedColor(colorAt(ribbon.colors, progress), effect, CrowdFade));
    shape.half = {width, Endless};
    shape.border = ribbon.border;
    shape.isRectangular = 1;
    shape.light = ribbon.light;
    // Neighbouring quads share their corners, because overlapping ones would be visible in transparent strokes.
    const int pieces = std::max(1, static_cast<int>(std::ceil((head - tail) * last)));
    Vec3 left, right;
    for (int i = 0; i <= pieces; ++i) {
        const float t = tail + (head - tail) * static_cast<float>(i) / static_cast<float>(pieces);
        constexpr float Step = 0.02f;  // to compute the line's direction
        const float along = (t - tail) / (head - tail);
        const Vec3 center = pointAt(t) - mForward * (width + 0.05f);
        const Vec3 across = normalise(cross(pointAt(t + Step) - pointAt(t - Step), mForward)) *
                            (width * (ribbon.shape.keys.empty() ? 1 : ribbon.shape.evaluate(along)));
        if (i > 0) {
            const Vec3 corners[4] = {left, right, center - across, center + across};
            std::copy_n(corners, 4, shape.corners);
            mShapeList.push_back(shape);
        }
        left = center - across;
        right = center + across;
    }
}
