#include "renderer/hidden_faces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
/// A box as it stands in its figure at one moment of the walk.
struct PlacedBox : Box::Pose {
    const Box* box;
    PlacedBox(const Box& of, float swing, float raise) : Pose(of.poseAt(swing, raise)), box(&of) {}
    /// How wide it is at a height, in parts of its foot. -1 is the lower end, 1 the upper.
    float width(float height) const { return 1 + (box->top - 1) * (height + 1) / 2; }
    Vec3 at(Vec3 parts) const {
        const Vec3 half = box->size * 0.5f;
        const float wide = width(parts.y);
        return center + rotation * Vec3{parts.x * half.x * wide, parts.y * half.y, parts.z * half.z * wide};
    }
    /// Whether somebody who looks from a point along `way` sees it.
    bool isHitByRay(Vec3 from, Vec3 way) const;
};

bool PlacedBox::isHitByRay(Vec3 from, Vec3 way) const {
    const Quat back = rotation.inverse();
    const Vec3 start = back * (from - center), step = back * way;
    const Vec3 half{box->size.x / 2, std::max(box->size.y / 2, 0.001f), box->size.z / 2};
    float enter = 0.01f, leave = 1000;
    // Inside is what lies on the inner side of all six planes; `out` is how far the start is beyond one of them.
    const auto cut = [&](float out, float growth) {
        if (growth > 0) leave = std::min(leave, -out / growth);
        if (growth < 0) enter = std::max(enter, -out / growth);
        if (growth == 0 && out > 0) leave = 0;
    };
    const float height = start.y / half.y, slope = (box->top - 1) / 2 / half.y;
    for (const float side : {-1.0f, 1.0f}) {
        cut(side * start.y - half.y, side * step.y);
        cut(side * start.x - half.x * width(height), side * step.x - half.x * slope * step.y);
        cut(side * start.z - half.z * width(height), side * step.z - half.z * slope * step.y);
    }
    return enter < leave;
}

/// A side is hidden when something stands before each of sixteen points that are spread over it.
bool isHidden(const PlacedBox& one, HiddenFaces::Face side, const std::vector<PlacedBox>& all, Vec3 toEye) {
    for (const float a : {-0.95f, -0.32f, 0.32f, 0.95f})
        for (const float b : {-0.95f, -0.32f, 0.32f, 0.95f}) {
            const float end = side & (HiddenFaces::Right | HiddenFaces::Top | HiddenFaces::Front) ? 1.0f : -1.0f;
            const Vec3 from = one.at(side <= HiddenFaces::Left     ? Vec3{end, a, b}
                                     : side <= HiddenFaces::Bottom ? Vec3{a, end, b}
                                                                   : Vec3{a, b, end});
            const auto covers = [&](const PlacedBox& other) { return other.box != one.box && other.isHitByRay(from, toEye); };
            if (std::ranges::none_of(all, covers)) return false;
        }
    return true;
}

/// What stays hidden while the limbs swing.
std::vector<uint8_t> findHidden(const BoxFigure& figure, float raise, Vec3 toEye) {
    std::vector<uint8_t> hidden(figure.boxes.size());
    if (std::ranges::count(figure.boxes, nullptr)) return hidden;
    std::ranges::fill(hidden, 63);
    for (const float swing : {-1.0f, 0.0f, 1.0f}) {
        std::vector<PlacedBox> all;
        for (const auto& box : figure.boxes) all.emplace_back(*box, swing, raise);
        for (size_t i = 0; i < all.size(); ++i)
            for (int side = 1; side < 64; side *= 2)
                if ((hidden[i] & side) && !isHidden(all[i], static_cast<HiddenFaces::Face>(side), all, toEye))
                    hidden[i] = static_cast<uint8_t>(hidden[i] & ~side);
    }
    return hidden;
}
}  // namespace

const std::vector<uint8_t>* HiddenFaces::of(const BoxFigure& figure, Vec3 eye) {
    constexpr float Step = std::numbers::pi_v<float> / 16;
    // Who sways has no fixed form, and what is near is seen from several directions at once.
    if (figure.wave != 0 || figure.boundingRadius() > length(eye) * Step / 2) return nullptr;
    const auto steps = [](float angle) { return toInt(std::round(angle / Step)); };
    const int yaw = steps(std::atan2(eye.x, eye.z)), pitch = steps(std::atan2(eye.y, std::hypot(eye.x, eye.z)));
    const int raise = steps(figure.raise / 2);
    uint64_t key = figure.shapeHash();
    for (const int part : {yaw, pitch, raise}) key = key * 64 + static_cast<uint64_t>(part + 32);
    if (const auto known = mKnown.find(key); known != mKnown.end()) return &known->second;
    if (mBudget == 0) return nullptr;
    --mBudget;
    const auto angle = [](int count) { return static_cast<float>(count) * Step; };
    const Vec3 flat{std::sin(angle(yaw)), 0, std::cos(angle(yaw))};
    const Vec3 toEye = flat * std::cos(angle(pitch)) + Vec3{0, std::sin(angle(pitch)), 0};
    return &(mKnown[key] = findHidden(figure, angle(raise) * 2, toEye));
}
