#pragma once
#include <string>

#include "platform/math.h"

/// Plane shapes and whether they meet. All are plain values; angles are in radians. Whoever sets a field by hand calls the
/// shape's update afterwards.
namespace Geometry2D {

/// A segment. Its tests use the end points alone.
struct Line {
    float dx = 0, dy = 0;
    Vec2 mP1, mP2;
    void UpdatePoint(Vec2 p1, Vec2 p2);
    /// (p1 - p3) x (p2 - p3).
    static float Multiply(Vec2 p1, Vec2 p2, Vec2 p3);
    static float multiplyByNumber(Vec2 p1, Vec2 p2, Vec2 p3) { return Multiply(p1, p2, p3); }
    bool interfaceLine(const Line& other) const;
};

struct Circle {
    Vec2 center;
    float radius = 0;
    void initData(float x, float y, float r);
    bool interfaceCircle(const Circle& other) const;  ///< touching is not enough
    bool interfaceLine(const Line& line) const;
    /// So far towards `target`: 0 is the centre, 1 the edge.
    Vec2 GetInterfaceRay(Vec2 target, float progress) const;
    std::string ToString() const;
};

/// A rectangle that may be turned. It keeps half of its width and height.
struct Rect {
    Vec2 center;
    float width = 0, height = 0;
    float radius = 0;  ///< half the diagonal
    float angle = 0;   ///< clockwise, y up
    Vec2 mP1, mP2, mP3, mP4;
    Line mL1, mL2, mL3, mL4;
    void initData(float x, float y, float fullWidth, float fullHeight, float rotation);
    void UpdatePoint(float x, float y);
    void UpdateRotation(float rotation);
    void UpdateGeometry();
    bool Contains(Vec2 point) const;  ///< its edge too
    bool interfaceLine(const Line& line) const;
    /// Where the way from `target` to the centre crosses a side; zero where it does not.
    Vec2 getInterfaceRay(Vec2 target) const;
    bool interfaceRect(const Rect& other) const;
    bool interfaceCircle(const Circle& circle) const;
    std::string ToString() const;
};

/// A piece of a disc, up to half of it.
struct Sector {
    Vec2 center;
    float radius = 0;
    float angle = 0;   ///< of its middle
    float radian = 0;  ///< how far it opens
    Line mLeftL, mRightL;
    void initData(float x, float y, float r, float direction, float opening);
    /// The point of the arc so far from its middle.
    Vec2 GetVecRotationMatrix(float offset) const;
    bool interfacePoint(float x, float y) const;  ///< the arc itself lies outside
    bool interfaceLine(const Line& line) const;
    /// Also true for one whose centre is close enough in any direction.
    bool interfaceRect(const Rect& rect) const;
    bool interfaceCircle(const Circle& circle) const;
    std::string ToString() const;

   private:
    bool containsDirection(Vec2 direction) const;
};

struct GeometryUtils {
    /// The foot of the perpendicular from `p` to the endless line.
    static Vec2 DisPoint2LineFootPoint(Vec2 p, Vec2 l1, Vec2 l2);
    /// The point of the segment that is nearest to `p`.
    static Vec2 DisPoint2LineFootPoint2(Vec2 p, Vec2 l1, Vec2 l2);
    static float DisPoint2Line(Vec2 p, Vec2 l1, Vec2 l2);
    static bool IsOnSegment(Vec2 p, Vec2 l1, Vec2 l2);
    static Vec2 OnSegment(Vec2 p, Vec2 l1, Vec2 l2);  ///< `p` moved into the segment's box
    /// Where two segments meet, their ends included. Zero means that they do not, as for parallel ones.
    static Vec2 InterfaceLine(Vec2 a, Vec2 b, Vec2 c, Vec2 d);
    static float Cross(Vec2 a, Vec2 b) { return a.x * b.y - a.y * b.x; }
};

}  // namespace Geometry2D
