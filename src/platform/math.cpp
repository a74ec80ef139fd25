#include "platform/math.h"

#include <algorithm>
#include <limits>
#include <numbers>

float angleBetween(Vec3 a, Vec3 b) {
    const float size = std::sqrt(dot(a, a) * dot(b, b));
    return size < 1e-15f ? 0 : std::acos(std::clamp(dot(a, b) / size, -1.0f, 1.0f)) * (180 / std::numbers::pi_v<float>);
}

Vec3 slerp(Vec3 from, Vec3 to, float t) {
    const float angle = angleBetween(from, to) * (std::numbers::pi_v<float> / 180), sine = std::sin(angle);
    if (sine < 1e-4f) {  // parallel: interpolates linearly; opposite: rotates about the y axis
        if (angle < 1) return from + (to - from) * t;
        return Quat::fromAxisAngle({0, 1, 0}, angle * t) * from;
    }
    const float fromWeight = std::sin((1 - t) * angle) / sine, toWeight = std::sin(t * angle) / sine;
    return from * fromWeight + to * toWeight;
}

Quat Quat::fromAxisAngle(Vec3 axis, float radians) {
    const Vec3 n = normalise(axis) * std::sin(radians / 2);
    return {n.x, n.y, n.z, std::cos(radians / 2)};
}

Quat Quat::lookRotation(Vec3 direction) {
    if (dot(direction, direction) <= 1e-10f) return {};
    const float horizontal = std::sqrt(direction.x * direction.x + direction.z * direction.z);
    const Quat yaw = fromAxisAngle({0, 1, 0}, std::atan2(direction.x, direction.z));
    return direction.y == 0 ? yaw : yaw * fromAxisAngle({1, 0, 0}, std::atan2(-direction.y, horizontal));
}

Quat Quat::fromEuler(Vec3 degrees) {
    const Vec3 r = degrees * (std::numbers::pi_v<float> / 180);
    return fromAxisAngle({0, 1, 0}, r.y) * fromAxisAngle({1, 0, 0}, r.x) * fromAxisAngle({0, 0, 1}, r.z);
}

Vec3 eulerAngles(Quat q) {
    const float pitch = std::asin(std::clamp(2 * (q.w * q.x - q.y * q.z), -1.0f, 1.0f));
    const float yaw = std::atan2(2 * (q.x * q.z + q.w * q.y), 1 - 2 * (q.x * q.x + q.y * q.y));
    const float roll = std::atan2(2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z));
    return Vec3{pitch, yaw, roll} * (180 / std::numbers::pi_v<float>);
}

float Curve::evaluate(float time) const {
    if (keys.empty()) return 0;
    if (!(time > keys.front().time)) return keys.front().value;  // also for a time that is not a number
    if (!(time < keys.back().time)) return keys.back().value;
    const auto right = std::upper_bound(keys.begin(), keys.end(), time,
                                        [](float t, const Key& key) { return t < key.time; });
    const auto left = right - 1;
    const float t = (time - left->time) / (right->time - left->time);
    return left->value + (right->value - left->value) * t * t * (3 - 2 * t);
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

Random& gameRandom() {
    static Random source;
    return source;
}
