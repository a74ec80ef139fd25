#include "platform/visual.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/class_table.h"
#include "platform/device.h"

namespace {
std::vector<Camera*>& cameras() {
    static std::vector<Camera*> active;
    return active;
}
}  // namespace

Camera* Camera::main() {
    const auto highest = std::ranges::max_element(cameras(), {}, &Camera::depth);
    return highest == cameras().end() ? nullptr : *highest;
}
void Camera::enable() { cameras().push_back(this); }
void Camera::disable() { std::erase(cameras(), this); }

static float halfHeightAt(const Camera& camera, float distance) {
    if (camera.orthographicSize > 0) return camera.orthographicSize;
    return distance * std::tan(camera.fieldOfView / 2 * std::numbers::pi_v<float> / 180);
}

Vec3 Camera::toScreen(Vec3 world) const {
    const Vec3 local = transform().rotation().inverse() * (world - transform().position());
    const float half = halfHeightAt(*this, std::max(local.z, 0.0001f));
    const float scale = static_cast<float>(device().screenHeight) / 2 / half;
    return {static_cast<float>(device().screenWidth) / 2 + local.x * scale,
            static_cast<float>(device().screenHeight) / 2 - local.y * scale, local.z};
}

Vec3 Camera::toWorld(Vec3 screen) const {
    const float scale = halfHeightAt(*this, screen.z) / (static_cast<float>(device().screenHeight) / 2);
    const Vec3 local{(screen.x - static_cast<float>(device().screenWidth) / 2) * scale,
                     (static_cast<float>(device().screenHeight) / 2 - screen.y) * scale, screen.z};
    return transform().position() + transform().rotation() * local;
}

static Define<Camera, Component> camera("Camera", {
    {"fieldOfView", &Camera::fieldOfView},
    {"orthographicSize", &Camera::orthographicSize},
    {"nearPlane", &Camera::nearPlane},
    {"farPlane", &Camera::farPlane},
    {"depth", &Camera::depth},
    {"background", &Camera::background},
    {"main", getter(&Camera::main)},
    {"WorldToScreenPoint", &Camera::toScreen},
    {"ScreenToWorldPoint", &Camera::toWorld},
});
static Define<Box> box("Box", {
    {"center", &Box::center},
    {"size", &Box::size},
    {"top", &Box::top},
    {"tint", &Box::tint},
    {"color", &Box::color},
    {"joint", &Box::joint},
    {"swing", &Box::swing},
    {"lean", &Box::lean},
});
static Define<BoxFigure, Component> boxFigure("BoxFigure", {
    {"boxes", &BoxFigure::boxes},
    {"colors", &BoxFigure::colors},
    {"phase", &BoxFigure::phase},
    {"flash", &BoxFigure::flash},
    {"shadow", &BoxFigure::shadow},
});
static Define<Material> material("Material", {
    {"shader", &Material::shader},
    {"values", &Material::values},
});
