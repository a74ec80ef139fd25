#pragma once
#include <cmath>
#include <cstdint>
#include <random>
#include <vector>

// Coordinates are left-handed: y points up, z forward, and yaw is atan2(x, z). All calculations use single precision.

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
/// Returns the vector with length 1, or zero if its length is 0.00001 or less.
inline Vec3 normalise(Vec3 v) {
    const float size = length(v);
    return size > 1e-5f ? v * (1 / size) : Vec3{};
}
/// Returns the angle in degrees, or 0 if one of the vectors has no length.
float angleBetween(Vec3 a, Vec3 b);
/// Interpolates between two directions along the sphere, with `t` from 0 to 1.
Vec3 slerp(Vec3 from, Vec3 to, float t);

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;
    /// Rotates by `b` first, then by `a`.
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
    /// Takes degrees. Rotates about z first, then about x, then about y.
    static Quat fromEuler(Vec3 degrees);
    static Quat fromAxisAngle(Vec3 axis, float radians);
    /// Returns the upright rotation that turns +z to `direction`, or no rotation if `direction` has no length.
    static Quat lookRotation(Vec3 direction);
};
/// Returns the angles in degrees, as `Quat::fromEuler` takes them.
Vec3 eulerAngles(Quat q);

/// Red, green, blue and opacity from 0 to 1.
struct Color {
    float r = 1, g = 1, b = 1, a = 1;
    friend bool operator==(Color, Color) = default;
};

struct Rect {
    float x = 0, y = 0, width = 0, height = 0;
    bool contains(Vec2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
    friend bool operator==(Rect, Rect) = default;
};

/// A value over time: interpolated smoothly between its keys, constant outside of them. The keys are sorted by time.
struct Curve {
    struct Key {
        float time = 0, value = 0;
    };
    std::vector<Key> keys;
    float evaluate(float time) const;
    float lastTime() const { return keys.empty() ? 0 : keys.back().time; }
};

/// Rounds toward zero. Clamps numbers outside of the range of int32_t, and returns 0 for NaN.
int32_t toInt(double value);
/// Rounds to the nearest whole number, halves to the even one.
double roundEven(double value);

/// A random number generator. Equal seeds give equal numbers with any standard library.
class Random {
   public:
    void seed(uint32_t value) { mEngine.seed(value); }
    int32_t between(int32_t low, int32_t high);  ///< `low` to `high`, both included
    float upTo(float high);                      ///< 0 to `high`, both included

   private:
    std::mt19937 mEngine{1};
};
/// The generator of all random decisions in the game, so that a seed repeats a run.
Random& gameRandom();
