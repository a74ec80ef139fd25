#pragma once
#include <string>

#include "platform/math.h"

/// 2D shapes and their intersection tests, called `interface...`. The shapes are values; angles are in radians. After a change of
/// single fields call the shape's `Update...` function, or `initData` of a `Sector`, to compute its corners and sides again.
namespace Geometry2D {

/// A line segment. The intersection tests use only its end points.
struct Line {
    float dx = 0, dy = 0;  ///< from `mP1` to `mP2`
    Vec2 mP1, mP2;
    void UpdatePoint(Vec2 p1, Vec2 p2);
    /// Returns the cross product (p1 - p3) x (p2 - p3).
    static float Multiply(Vec2 p1, Vec2 p2, Vec2 p3);
    static float multiplyByNumber(Vec2 p1, Vec2 p2, Vec2 p3) { return Multiply(p1, p2, p3); }
    bool interfaceLine(const Line& other) const;
};

struct Circle {
    Vec2 center;
    float radius = 0;
    void initData(float x, float y, float r);
    bool interfaceCircle(const Circle& other) const;  ///< false if the circles only touch
    bool interfaceLine(const Line& line) const;
    /// Returns the point in the direction of `target` at `progress` times the radius: 0 is the centre, 1 the edge.
    Vec2 GetInterfaceRay(Vec2 target, float progress) const;
    std::string ToString() const;
};

/// A rectangle with any rotation.
struct Rect {
    Vec2 center;
    float width = 0, height = 0;  ///< half of the full size
    float radius = 0;             ///< half the diagonal
    float angle = 0;              ///< clockwise, with y pointing up
    Vec2 mP1, mP2, mP3, mP4;
    Line mL1, mL2, mL3, mL4;
    void initData(float x, float y, float fullWidth, float fullHeight, float rotation);
    void UpdatePoint(float x, float y);
    void UpdateRotation(float rotation);
    void UpdateGeometry();
    bool Contains(Vec2 point) const;  ///< includes the edges
    bool interfaceLine(const Line& line) const;
    /// Returns the point where the segment from `target` to the centre crosses a side, or zero if it crosses none.
    Vec2 getInterfaceRay(Vec2 target) const;
    bool interfaceRect(const Rect& other) const;
    bool interfaceCircle(const Circle& circle) const;
    std::string ToString() const;
};

/// A circular sector with an opening angle of at most pi.
struct Sector {
    Vec2 center;
    float radius = 0;
    float angle = 0;   ///< direction of the middle
    float radian = 0;  ///< opening angle
    Line mLeftL, mRightL;
    void initData(float x, float y, float r, float direction, float opening);
    /// Returns the point of the arc at the angle `offset` from the middle.
    Vec2 GetVecRotationMatrix(float offset) const;
    bool interfacePoint(float x, float y) const;  ///< excludes the arc
    bool interfaceLine(const Line& line) const;
    /// Approximate: true for every rectangle whose centre is within `radius`, in any direction.
    bool interfaceRect(const Rect& rect) const;
    bool interfaceCircle(const Circle& circle) const;
    std::string ToString() const;

   private:
    bool containsDirection(Vec2 direction) const;
};

struct GeometryUtils {
    /// Returns the projection of `p` onto the infinite line through `l1` and `l2`.
    static Vec2 DisPoint2LineFootPoint(Vec2 p, Vec2 l1, Vec2 l2);
    /// Returns the point of the segment that is nearest to `p`.
    static Vec2 DisPoint2LineFootPoint2(Vec2 p, Vec2 l1, Vec2 l2);
    static float DisPoint2Line(Vec2 p, Vec2 l1, Vec2 l2);  ///< distance to the infinite line
    static bool IsOnSegment(Vec2 p, Vec2 l1, Vec2 l2);
    static Vec2 OnSegment(Vec2 p, Vec2 l1, Vec2 l2);  ///< clamps `p` to the segment's bounding box
    /// Returns the intersection of the segments ab and cd, end points included, or zero if there is none. Parallel
    /// segments have none.
    static Vec2 InterfaceLine(Vec2 a, Vec2 b, Vec2 c, Vec2 d);
    static float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
};

}  // namespace Geometry2D
