#include "platform/scene/renderables.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

#include "platform/class_binding.h"
#include "platform/system/device.h"

Camera* Camera::main() {
    const auto highest = std::ranges::max_element(all(), {}, &Camera::depth);
    return highest == all().end() ? nullptr : *highest;
}

float Camera::pixelsPerMetre(float distance) const {
    const float unit = std::min(static_cast<float>(device().screenWidth) / 1280,
                                static_cast<float>(device().screenHeight) / 720);
    if (orthographicSize > 0) return 360 * unit / orthographicSize;
    return 360 * unit / (distance * std::tan(fieldOfView / 2 * std::numbers::pi_v<float> / 180));
}

static Vec2 screenCenter(const Camera& camera) {
    return {camera.center.x * static_cast<float>(device().screenWidth),
            camera.center.y * static_cast<float>(device().screenHeight)};
}

Vec3 Camera::worldToScreen(Vec3 world) const {
    const Vec3 local = transform().rotation().inverse() * (world - transform().position());
    const float scale = pixelsPerMetre(std::max(local.z, 0.0001f));
    const Vec2 origin = screenCenter(*this);
    return {origin.x + local.x * scale, origin.y - local.y * scale, local.z};
}

Vec3 Camera::screenToWorld(Vec3 screen) const {
    const float scale = pixelsPerMetre(screen.z);
    const Vec2 origin = screenCenter(*this);
    const Vec3 local{(screen.x - origin.x) / scale, (origin.y - screen.y) / scale, screen.z};
    return transform().position() + transform().rotation() * local;
}

AmbientLight& ambientLight() {
    static AmbientLight light;
    return light;
}

Box::Pose Box::poseAt(float stride, float raise) const {
    if (lean == 0 && bend == 0 && swing == 0) return {center, {}};
    const float forwards = bend + swing * stride - (isRaised ? raise : 0);
    const Quat limb = Quat::fromAxisAngle({0, 0, 1}, lean) * Quat::fromAxisAngle({1, 0, 0}, forwards);
    return {joint + limb * (center - joint), limb};
}

float BoxFigure::boundingRadius() const {
    if (mBoundingRadius > 0) return mBoundingRadius;
    for (const auto& box : boxes) {
        if (!box) continue;
        const float rotation = std::abs(box->lean) + std::abs(box->bend) + std::abs(box->swing) + (box->isRaised ? 2.0f : 0.0f);
        const float displacement = std::min(rotation, 2.0f) * length(box->center - box->joint);
        mBoundingRadius = std::max(mBoundingRadius, length(box->center) + displacement + length(box->size) / 2);
    }
    return mBoundingRadius;
}

uint64_t BoxFigure::shapeHash() const {
    if (mShapeHash) return mShapeHash;
    mShapeHash = 14695981039346656037u;
    for (const auto& box : boxes) {
        if (!box) continue;
        const Vec3 limb{box->lean, box->bend, box->swing}, rest{box->top, box->isRaised ? 1.0f : 0.0f, 0};
        for (const Vec3 part : {box->center, box->size, box->joint, limb, rest})
            for (const float number : {part.x, part.y, part.z})
                mShapeHash = (mShapeHash ^ std::bit_cast<uint32_t>(number)) * 1099511628211u;
    }
    return mShapeHash;
}

static ClassBinding<Camera, Component> camera("Camera", {
    {"fieldOfView", &Camera::fieldOfView},
    {"orthographicSize", &Camera::orthographicSize},
    {"nearPlane", &Camera::nearPlane},
    {"farPlane", &Camera::farPlane},
    {"depth", &Camera::depth},
    {"center", &Camera::center},
    {"background", &Camera::background},
    {"main", property(&Camera::main)},
    {"WorldToScreenPoint", &Camera::worldToScreen},
    {"ScreenToWorldPoint", &Camera::screenToWorld},
});
static ClassBinding<Box> boxClass("Box", {
    {"center", &Box::center},
    {"size", &Box::size},
    {"top", &Box::top},
    {"tint", &Box::tint},
    {"color", &Box::color},
    {"joint", &Box::joint},
    {"lean", &Box::lean},
    {"bend", &Box::bend},
    {"swing", &Box::swing},
    {"isRaised", &Box::isRaised},
    {"glows", &Box::glows},
});
static ClassBinding<BoxFigure, Component> boxFigure("BoxFigure", {
    {"boxes", &BoxFigure::boxes},
    {"colors", &BoxFigure::colors},
    {"phase", &BoxFigure::phase},
    {"raise", &BoxFigure::raise},
    {"fall", &BoxFigure::fall},
    {"size", &BoxFigure::size},
    {"tone", &BoxFigure::tone},
    {"wave", &BoxFigure::wave},
    {"shadow", &BoxFigure::shadow},
    {"fade", &BoxFigure::fade},
});
static ClassBinding<Disc, Component> disc("Disc", {
    {"form", &Disc::form},
    {"color", &Disc::color},
    {"center", &Disc::center},
    {"radius", &Disc::radius},
    {"facesCamera", &Disc::facesCamera},
});
static ClassBinding<Panel> panel("Panel", {
    {"rect", &Panel::rect},
    {"radius", &Panel::radius},
    {"top", &Panel::top},
    {"bottom", &Panel::bottom},
});
static ClassBinding<Backdrop, Component> backdrop("Backdrop", {
    {"depth", &Backdrop::depth},
    {"panels", &Backdrop::panels},
});
static ClassBinding<Material> material("Material", {
    {"shader", &Material::shader},
    {"values", &Material::values},
});
