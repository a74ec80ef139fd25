#include "platform/math.h"

#include <algorithm>
#include <limits>
#include <numbers>

float dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Vec3 cross(Vec3 a, Vec3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
float length(Vec3 v) { return std::sqrt(dot(v, v)); }

Vec3 normalise(Vec3 v) {
    const float size = length(v);
    return size > 1e-5f ? v * (1 / size) : Vec3{};
}

Quat operator*(Quat a, Quat b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
            a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Vec3 operator*(Quat q, Vec3 v) {
    const Vec3 axis{q.x, q.y, q.z};
    const Vec3 turned = cross(axis, v) * 2;
    return v + turned * q.w + cross(axis, turned);
}

Quat Quat::about(Vec3 axis, float radians) {
    const Vec3 n = normalise(axis) * std::sin(radians / 2);
    return {n.x, n.y, n.z, std::cos(radians / 2)};
}

Quat Quat::euler(Vec3 degrees) {
    const Vec3 r = degrees * (std::numbers::pi_v<float> / 180);
    return about({0, 1, 0}, r.y) * about({1, 0, 0}, r.x) * about({0, 0, 1}, r.z);
}

Vec3 eulerAngles(Quat q) {
    const float pitch = std::asin(std::clamp(2 * (q.w * q.x - q.y * q.z), -1.0f, 1.0f));
    const float yaw = std::atan2(2 * (q.x * q.z + q.w * q.y), 1 - 2 * (q.x * q.x + q.y * q.y));
    const float roll = std::atan2(2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z));
    return Vec3{pitch, yaw, roll} * (180 / std::numbers::pi_v<float>);
}

float Curve::evaluate(float time) const {
    if (keys.empty()) return 0;
    if (time <= keys.front().time) return keys.front().value;
    if (time >= keys.back().time) return keys.back().value;
    const auto right = std::upper_bound(keys.begin(), keys.end(), time,
                                        [](float t, const Key& key) { return t < key.time; });
    const auto left = right - 1;
    const float part = (time - left->time) / (right->time - left->time);
    return left->value + (right->value - left->value) * part * part * (3 - 2 * part);
}

int32_t toInt(double value) {
    if (std::isnan(value)) return 0;
    return static_cast<int32_t>(std::clamp<double>(value, std::numeric_limits<int32_t>::min(),
                                                   std::numeric_limits<int32_t>::max()));
}

double roundEven(double value) { return std::nearbyint(value); }

int32_t Random::between(int32_t low, int32_t high) {
    if (high <= low) return low;
    const uint64_t count = static_cast<uint64_t>(int64_t{high} - low) + 1;
    return static_cast<int32_t>(low + static_cast<int64_t>(mEngine() * count >> 32));
}

float Random::upTo(float high) { return static_cast<float>(mEngine()) / 4294967296.0f * high; }

Random& dice() {
    static Random source;
    return source;
}
