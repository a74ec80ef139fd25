#include "foundation/algorithms/geometry2d.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace Geometry2D {
namespace {
float lengthSquared(Vec2 v) { return v.x * v.x + v.y * v.y; }
float length(Vec2 v) { return std::sqrt(lengthSquared(v)); }
Vec2 pointOnCircle(Vec2 center, float radius, float angle) {
    return center + Vec2{std::cos(angle), std::sin(angle)} * radius;
}
/// `InterfaceLine` returns zero for segments without an intersection, so a point this close to zero is none.
bool isIntersection(Vec2 intersection) { return !(lengthSquared(intersection) < 9.99999944e-11f); }
bool segmentsIntersect(const Line& a, const Line& b) {
    return isIntersection(GeometryUtils::InterfaceLine(a.mP1, a.mP2, b.mP1, b.mP2));
}
std::string textOf(Vec2 v) { return fmt::format("({}, {})", v.x, v.y); }

/// The infinite line through two points: a * x + b * y + c = 0.
struct LineEquation {
    float a, b, c;
    LineEquation(Vec2 l1, Vec2 l2) : a(l2.y - l1.y), b(l1.x - l2.x), c(l1.y * l2.x - l1.x * l2.y) {}
    float evaluate(Vec2 p) const { return a * p.x + b * p.y + c; }
    float normalLengthSquared() const { return a * a + b * b; }
};
}  // namespace

Vec2 GeometryUtils::DisPoint2LineFootPoint(Vec2 p, Vec2 l1, Vec2 l2) {
    const LineEquation line(l1, l2);
    if (double{line.normalLengthSquared()} < 1e-13) return l1;
    if (std::abs(double{line.evaluate(p)}) < 1e-13) return p;
    const auto [a, b, c] = std::array{line.a, line.b, line.c};
    return {(b * b * p.x - a * b * p.y - a * c) / line.normalLengthSquared(),
            (a * a * p.y - a * b * p.x - b * c) / line.normalLengthSquared()};
}

Vec2 GeometryUtils::DisPoint2LineFootPoint2(Vec2 p, Vec2 l1, Vec2 l2) {
    return OnSegment(DisPoint2LineFootPoint(p, l1, l2), l1, l2);
}

float GeometryUtils::DisPoint2Line(Vec2 p, Vec2 l1, Vec2 l2) {
    const LineEquation line(l1, l2);
    if (double{line.normalLengthSquared()} < 1e-12) return length(p - l1);
    const float above = std::abs(line.evaluate(p));
    return double{above} < 1e-13 ? 0 : above / std::sqrt(line.normalLengthSquared());
}

bool GeometryUtils::IsOnSegment(Vec2 p, Vec2 l1, Vec2 l2) {
    const float off = (p.x - l1.x) * (l2.y - l1.y) - (p.y - l1.y) * (l2.x - l1.x);
    return OnSegment(p, l1, l2) == p && std::abs(double{off}) < 1e-13;
}

Vec2 GeometryUtils::OnSegment(Vec2 p, Vec2 l1, Vec2 l2) {
    const auto [left, right] = std::minmax({l1.x, l2.x});
    const auto [low, high] = std::minmax({l1.y, l2.y});
    return {std::clamp(p.x, left, right), std::clamp(p.y, low, high)};
}

Vec2 GeometryUtils::InterfaceLine(Vec2 a, Vec2 b, Vec2 c, Vec2 d) {
    const float divisor = (b.y - a.y) * (d.x - c.x) - (a.x - b.x) * (c.y - d.y);
    if (divisor == 0) return {};
    const auto isBetween = [](float at, float from, float to) { return !((at - from) * (at - to) > 0); };
    const float x = ((b.y - a.y) * (d.x - c.x) * a.x + (c.y - a.y) * (b.x - a.x) * (d.x - c.x) -
                     (b.x - a.x) * (d.y - c.y) * c.x) / divisor;
    const float y = -((b.x - a.x) * (d.y - c.y) * a.y + (c.x - a.x) * (b.y - a.y) * (d.y - c.y) -
                      (b.y - a.y) * (d.x - c.x) * c.y) / divisor;
    const bool onBoth = isBetween(x, a.x, b.x) && isBetween(y, a.y, b.y) && isBetween(x, c.x, d.x) && isBetween(y, c.y, d.y);
    return onBoth ? Vec2{x, y} : Vec2{};
}

void Line::UpdatePoint(Vec2 p1, Vec2 p2) { *this = {p2.x - p1.x, p2.y - p1.y, p1, p2}; }
float Line::Multiply(Vec2 p1, Vec2 p2, Vec2 p3) { return GeometryUtils::Cross(p1 - p3, p2 - p3); }
bool Line::interfaceLine(const Line& other) const { return segmentsIntersect(*this, other); }

void Circle::initData(float x, float y, float r) { *this = {{x, y}, r}; }
bool Circle::interfaceCircle(const Circle& other) const {
    const float reach = radius + other.radius;
    return lengthSquared(center - other.center) < reach * reach;
}
bool Circle::interfaceLine(const Line& line) const {
    return lengthSquared(center - GeometryUtils::DisPoint2LineFootPoint2(center, line.mP1, line.mP2)) <= radius * radius;
}
Vec2 Circle::GetInterfaceRay(Vec2 target, float progress) const {
    const Vec2 offset = target - center;
    const float distance = length(offset);
    return distance == 0 ? center : center + offset * (radius * progress / distance);
}
std::string Circle::ToString() const { return fmt::format("Circle:center:{} radius:{}", textOf(center), radius); }

void Rect::initData(float x, float y, float fullWidth, float fullHeight, float rotation) {
    angle = rotation;
    center = {x, y};
    width = fullWidth * 0.5f;
    height = fullHeight * 0.5f;
    radius = std::sqrt(width * width + height * height);
    UpdateGeometry();
}
void Rect::UpdatePoint(float x, float y) {
    center = {x, y};
    UpdateGeometry();
}
void Rect::UpdateRotation(float rotation) {
    angle = rotation;
    UpdateGeometry();
}
void Rect::UpdateGeometry() {
    const auto corner = [this](float x, float y) { return pointOnCircle(center, radius, std::atan2(y, x) - angle); };
    mP1 = corner(width, height);
    mP2 = corner(width, -height);
    mP3 = corner(-width, -height);
    mP4 = corner(-width, height);
    mL1.UpdatePoint(mP1, mP2);
    mL2.UpdatePoint(mP2, mP3);
    mL3.UpdatePoint(mP4, mP3);
    mL4.UpdatePoint(mP1, mP4);
}
bool Rect::Contains(Vec2 point) const {
    const auto side = [point](Vec2 from, const Line& along) {
        return GeometryUtils::Cross(point - from, {along.dx, along.dy});
    };
    return side(mP1, mL1) * side(mP4, mL3) <= 0 && side(mP1, mL4) * side(mP2, mL2) <= 0;
}
bool Rect::interfaceLine(const Line& line) const {
    return Contains(line.mP1) || Contains(line.mP2) || segmentsIntersect(line, mL1) || segmentsIntersect(line, mL2) ||
           segmentsIntersect(line, mL3) || segmentsIntersect(line, mL4);
}
Vec2 Rect::getInterfaceRay(Vec2 target) const {
    for (const Line* side : {&mL1, &mL2, &mL3, &mL4}) {
        const Vec2 intersection = GeometryUtils::InterfaceLine(side->mP1, side->mP2, target, center);
        if (isIntersection(intersection)) return intersection;
    }
    return {};
}
bool Rect::interfaceRect(const Rect& other) const {
    return other.Contains(center) || Contains(other.center) || interfaceLine(other.mL1) || interfaceLine(other.mL2) ||
           interfaceLine(other.mL3) || interfaceLine(other.mL4);
}
bool Rect::interfaceCircle(const Circle& circle) const {
    const Vec2 offset = circle.center - center;
    const Vec2 localOffset = pointOnCircle({}, length(offset), std::atan2(offset.y, offset.x) - angle);
    const Vec2 outside{std::max(0.0f, std::abs(localOffset.x) - width), std::max(0.0f, std::abs(localOffset.y) - height)};
    return lengthSquared(outside) <= circle.radius * circle.radius;
}
std::string Rect::ToString() const {
    return fmt::format("Rect:center:{} width:{} height:{} angle:{}", textOf(center), width, height, angle);
}

void Sector::initData(float x, float y, float r, float direction, float opening) {
    center = {x, y};
    radius = r;
    angle = direction;
    radian = opening;
    mLeftL.UpdatePoint(center, GetVecRotationMatrix(radian / 2));
    mRightL.UpdatePoint(center, GetVecRotationMatrix(-radian / 2));
}
Vec2 Sector::GetVecRotationMatrix(float offset) const { return pointOnCircle(center, radius, angle + offset); }
bool Sector::containsDirection(Vec2 direction) const {
    return GeometryUtils::Cross(direction, {mRightL.dx, mRightL.dy}) <= 0 &&
           GeometryUtils::Cross(direction, {mLeftL.dx, mLeftL.dy}) >= 0;
}
bool Sector::interfacePoint(float x, float y) const {
    const Vec2 offset = Vec2{x, y} - center;
    return length(offset) < radius && containsDirection(offset);
}
bool Sector::interfaceLine(const Line& line) const {
    const Vec2 offset = GeometryUtils::DisPoint2LineFootPoint2(center, line.mP1, line.mP2) - center;
    const float distance = length(offset);
    if (distance > radius) return false;
    if (distance < radius && containsDirection(offset)) return true;
    return segmentsIntersect(mLeftL, line) || segmentsIntersect(mRightL, line);
}
bool Sector::interfaceRect(const Rect& rect) const {
    const float distance = length(rect.center - center);
    if (distance <= radius || (distance <= rect.width && distance <= rect.height)) return true;
    if (distance > radius + rect.radius) return false;
    return interfaceLine(rect.mL1) || interfaceLine(rect.mL2) || interfaceLine(rect.mL3) || interfaceLine(rect.mL4);
}
bool Sector::interfaceCircle(const Circle& circle) const {
    const Vec2 offset = circle.center - center;
    const float distance = length(offset);
    if (distance <= circle.radius) return true;
    if (distance > radius + circle.radius) return false;
    if (distance != radius && containsDirection(offset)) return true;
    return circle.interfaceLine(mLeftL) || circle.interfaceLine(mRightL);
}
std::string Sector::ToString() const {
    return fmt::format("{{Sector center={}angle={} radian={} rightPoint={} leftPoint={}}}", textOf(center), angle, radian,
                       textOf(mRightL.mP2), textOf(mLeftL.mP2));
}
}  // namespace Geometry2D
