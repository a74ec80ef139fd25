#pragma once
#include <cmath>
#include <cstdint>
#include <random>
#include <span>
#include <vector>

// Space is left-handed: y up, forward +z, yaw = atan2(x, z). Everything is computed in single precision.

struct Vec2 {
    float x = 0, y = 0;
    friend Vec2 operator+(Vec2 a, Vec2 b) { return {a.x + b.x, a.y + b.y}; }
    friend Vec2 operator-(Vec2 a, Vec2 b) { return {a.x - b.x, a.y - b.y}; }
    friend Vec2 operator*(Vec2 a, float s) { return {a.x * s, a.y * s}; }
    friend bool operator==(Vec2, Vec2) = default;
};

struct Vec3 {
    float x = 0, y = 0, z = 0;
    friend Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vec3 operator*(Vec3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
    friend Vec3 operator*(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
    friend bool operator==(Vec3, Vec3) = default;
};

inline float dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline Vec3 cross(Vec3 a, Vec3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
inline float length(Vec3 v) { return std::sqrt(dot(v, v)); }
/// A vector of length 1; one of at most 0.00001 gives zero.
inline Vec3 normalise(Vec3 v) {
    const float size = length(v);
    return size > 1e-5f ? v * (1 / size) : Vec3{};
}
/// Degrees, 0 where one of them has no length.
float angleBetween(Vec3 a, Vec3 b);
/// Part of the way from one direction to another, over the sphere.
Vec3 slerp(Vec3 from, Vec3 to, float part);

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;
    /// `b` first, then `a`.
    friend Quat operator*(Quat a, Quat b) {
        return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
                a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
    }
    friend Vec3 operator*(Quat q, Vec3 v) {
        const Vec3 axis{q.x, q.y, q.z};
        const Vec3 turned = cross(axis, v) * 2;
        return v + turned * q.w + cross(axis, turned);
    }
    friend bool operator==(Quat, Quat) = default;
    Quat inverse() const { return {-x, -y, -z, w}; }
    /// Degrees, applied about z, then x, then y.
    static Quat fromEuler(Vec3 degrees);
    static Quat fromAxisAngle(Vec3 axis, float radians);
    /// Turns what faces +z along `direction`, upright; one without length leaves it as it is.
    static Quat lookRotation(Vec3 direction);
};
Vec3 eulerAngles(Quat q);

struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    friend bool operator==(Color, Color) = default;
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    bool contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
    friend bool operator==(Rect, Rect) = default;
};

/// A value over time through keyed points, smooth between them and constant outside.
struct Curve {
    struct Key {
        float time = 0, value = 0;
    };
    std::vector<Key> keys;
    float evaluate(float time) const;
    float lastTime() const { return keys.empty() ? 0 : keys.back().time; }
};

/// Toward zero; what does not fit becomes the nearest limit, NaN becomes 0.
int32_t toInt(double value);
/// To the nearest whole number, a half to the even neighbour.
double roundEven(double value);

/// The one source of every random draw of the game, so that a seed repeats a run.
class Random {
   public:
    void seed(uint32_t value) { mEngine.seed(value); }
    int32_t between(int32_t low, int32_t high);  ///< both included
    float upTo(float high);                      ///< 0 to `high`, both included

   private:
    std::mt19937 mEngine{1};
};
Random& gameRandom();
