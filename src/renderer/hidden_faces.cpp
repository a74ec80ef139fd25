#include "renderer/hidden_faces.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
/// A box in the model's space, at one moment of the walk animation.
struct PlacedBox : Box::Pose {
    const Box* box;
    PlacedBox(const Box& of, float swing, float raise) : Pose(of.poseAt(swing, raise)), box(&of) {}
    /// Returns the width relative to the base. `height` is -1 at the base and 1 at the top.
    float width(float height) const { return 1 + (box->top - 1) * (height + 1) / 2; }
    /// Converts a point of the box, with coordinates from -1 to 1, to the model's space.
    Vec3 at(Vec3 point) const {
        const Vec3 half = box->size * 0.5f;
        const float widthFactor = width(point.y);
        return center + rotation * Vec3{point.x * half.x * widthFactor, point.y * half.y, point.z * half.z * widthFactor};
    }
    bool isHitByRay(Vec3 from, Vec3 direction) const;
};

bool PlacedBox::isHitByRay(Vec3 from, Vec3 direction) const {
    const Quat inverse = rotation.inverse();
    const Vec3 start = inverse * (from - center), step = inverse * direction;
    const Vec3 half{box->size.x / 2, std::max(box->size.y / 2, 0.001f), box->size.z / 2};
    float enter = 0.01f, leave = 1000;
    // Clips the ray by each of the six planes. `distance` is that of the
    // start outside of the plane, `change` how it changes along the ray.
    const auto cut = [&](float distance, float change) {
        if (change > 0) leave = std::min(leave, -distance / change);
        if (change < 0) enter = std::max(enter, -distance / change);
        if (change == 0 && distance > 0) leave = 0;
    };
    const float height = start.y / half.y, slope = (box->top - 1) / 2 / half.y;
    for (const float side : {-1.0f, 1.0f}) {
        cut(side * start.y - half.y, side * step.y);
        cut(side * start.x - half.x * width(height), side * step.x - half.x * slope * step.y);
        cut(side * start.z - half.z * width(height), side * step.z - half.z * slope * step.y);
    }
    return enter < leave;
}

// The points at which a face is examined, along each of its edges. Fewer would miss the visible parts of long boxes.
constexpr float GridPoints[]{-0.95f, -0.68f, -0.41f, -0.14f, 0.14f, 0.41f, 0.68f, 0.95f};

constexpr uint8_t AllFaces = 63;  // the flags of `HiddenFaces::Face`

/// True if other boxes cover all grid points of the face.
bool isHidden(const PlacedBox& box, HiddenFaces::Face face, const std::vector<PlacedBox>& boxes, Vec3 toEye) {
    for (const float a : GridPoints)
        for (const float b : GridPoints) {
            const float end = face & (HiddenFaces::Right | HiddenFaces::Top | HiddenFaces::Front) ? 1.0f : -1.0f;
            const Vec3 from = box.at(face <= HiddenFaces::Left     ? Vec3{end, a, b}
                                     : face <= HiddenFaces::Bottom ? Vec3{a, end, b}
                                                                   : Vec3{a, b, end});
            const auto covers = [&](const PlacedBox& other) { return other.box != box.box && other.isHitByRay(from, toEye); };
            if (std::ranges::none_of(boxes, covers)) return false;
        }
    return true;
}

/// Returns the faces that are hidden in all phases of the walk animation.
std::vector<uint8_t> findHidden(const BoxFigure& figure, float raise, Vec3 toEye) {
    std::vector<uint8_t> hidden(figure.boxes.size());
    if (std::ranges::count(figure.boxes, nullptr)) return hidden;  // a template may leave out a box
    std::ranges::fill(hidden, AllFaces);
    for (const float swing : {-1.0f, 0.0f, 1.0f}) {
        std::vector<PlacedBox> boxes;
        for (const auto& box : figure.boxes) boxes.emplace_back(*box, swing, raise);
        for (size_t i = 0; i < boxes.size(); ++i)
            for (int face = 1; face <= AllFaces; face *= 2)
                if ((hidden[i] & face) && !isHidden(boxes[i], static_cast<HiddenFaces::Face>(face), boxes, toEye))
                    hidden[i] = static_cast<uint8_t>(hidden[i] & ~face);
    }
    return hidden;
}
}  // namespace

const std::vector<uint8_t>* HiddenFaces::of(const BoxFigure& figure, Vec3 eye) {
    constexpr float Step = std::numbers::pi_v<float> / 16;  // angles are rounded to this
    // A waving model changes its shape, and a near one is seen from several directions at once.
    if (figure.wave != 0 || figure.boundingRadius() > length(eye) * Step / 2) return nullptr;
    const auto steps = [](float angle) { return toInt(std::round(angle / Step)); };
    const int yaw = steps(std::atan2(eye.x, eye.z)), pitch = steps(std::atan2(eye.y, std::hypot(eye.x, eye.z)));
    const int raise = steps(figure.raise / 2);
    uint64_t key = figure.shapeHash();
    for (const int part : {yaw, pitch, raise}) key = key * 64 + static_cast<uint64_t>(part + 32);
    if (const auto cached = mCache.find(key); cached != mCache.end()) return &cached->second;
    if (mBudget == 0) return nullptr;
    --mBudget;
    const auto angle = [](int count) { return static_cast<float>(count) * Step; };
    const Vec3 flat{std::sin(angle(yaw)), 0, std::cos(angle(yaw))};
    const Vec3 toEye = flat * std::cos(angle(pitch)) + Vec3{0, std::sin(angle(pitch)), 0};
    return &(mCache[key] = findHidden(figure, angle(raise) * 2, toEye));
}
