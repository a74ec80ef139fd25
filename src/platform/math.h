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

float dot(Vec3 a, Vec3 b);
Vec3 cross(Vec3 a, Vec3 b);
float length(Vec3 v);
/// A vector of length 1; one of at most 0.00001 gives zero.
Vec3 normalise(Vec3 v);

struct Quat {
    float x = 0, y = 0, z = 0, w = 1;
    friend Quat operator*(Quat a, Quat b);  ///< `b` first, then `a`
    friend Vec3 operator*(Quat q, Vec3 v);
    friend bool operator==(Quat, Quat) = default;
    Quat inverse() const { return {-x, -y, -z, w}; }
    /// Degrees, applied about z, then x, then y.
    static Quat euler(Vec3 degrees);
    static Quat about(Vec3 axis, float radians);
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
Random& dice();
