// Tests of 2D shapes and of the tree that finds objects by position.
#include <numbers>

#include "foundation/algorithms/geometry2d.h"
#include "foundation/algorithms/linear_scene_tree.h"
#include "game_test.h"

using Geometry2D::Circle;
using Geometry2D::GeometryUtils;
using Geometry2D::Line;
using Geometry2D::Sector;
using Box = Geometry2D::Rect;
static constexpr float Pi = std::numbers::pi_v<float>;

static Line line(float x1, float y1, float x2, float y2) {
    Line result;
    result.UpdatePoint({x1, y1}, {x2, y2});
    return result;
}
template <class Shape, class... A>
static Shape shape(A... values) {
    Shape result;
    result.initData(values...);
    return result;
}

TEST(Geometry2D, SegmentsMeetAtTheirEndsButNotAlongEachOther) {
    const std::tuple<Line, Line, bool> cases[] = {
        {line(1, 0, 1, 4), line(0, 2, 2, 2), true},  {line(1, 1, 2, 2), line(2, 2, 3, 1), true},
        {line(1, 1, 3, 3), line(2, 2, 4, 4), false}, {line(1, 0, 1, 4), line(2, 2, 3, 2), false},
        {line(-1, 0, 1, 0), line(0, -1, 0, 1), false}};  // an intersection at the origin counts as none
    for (const auto& [a, b, meets] : cases) EXPECT_EQ(a.interfaceLine(b), meets) << a.mP1.x << " " << b.mP1.x;
    EXPECT_EQ(GeometryUtils::DisPoint2LineFootPoint({5, 3}, {0, 0}, {2, 0}), (Vec2{5, 0}));
    EXPECT_EQ(GeometryUtils::DisPoint2LineFootPoint2({5, 3}, {0, 0}, {2, 0}), (Vec2{2, 0}));
    EXPECT_EQ(GeometryUtils::DisPoint2Line({5, 3}, {0, 0}, {2, 0}), 3);
    EXPECT_EQ(GeometryUtils::DisPoint2Line({3, 4}, {0, 0}, {0, 0}), 5);
    EXPECT_TRUE(GeometryUtils::IsOnSegment({1, 1}, {0, 0}, {2, 2}));
    EXPECT_FALSE(GeometryUtils::IsOnSegment({3, 3}, {0, 0}, {2, 2}));
    EXPECT_EQ(Line::Multiply({1, 0}, {0, 1}, {0, 0}), 1);
}

TEST(Geometry2D, CirclesOverlapBeforeTheyTouch) {
    const auto circle = shape<Circle>(0, 0, 1);
    EXPECT_TRUE(circle.interfaceCircle(shape<Circle>(1.9f, 0, 1)));
    EXPECT_FALSE(circle.interfaceCircle(shape<Circle>(2, 0, 1)));
    EXPECT_TRUE(circle.interfaceLine(line(1, -5, 1, 5)));
    EXPECT_FALSE(circle.interfaceLine(line(1.1f, -5, 1.1f, 5)));
    EXPECT_EQ(circle.GetInterfaceRay({0, 9}, 0.5f), (Vec2{0, 0.5f}));
    EXPECT_EQ(circle.GetInterfaceRay({0, 0}, 0.5f), (Vec2{0, 0}));
    EXPECT_EQ(circle.ToString(), "Circle:center:(0, 0) radius:1");
}

TEST(Geometry2D, RectangleStoresHalfExtents) {
    auto box = shape<Box>(0, 0, 4, 2, 0);
    const auto near = [](Vec2 a, Vec2 b) { return std::abs(a.x - b.x) < 1e-5f && std::abs(a.y - b.y) < 1e-5f; };
    EXPECT_EQ(box.width, 2);
    EXPECT_EQ(box.height, 1);
    EXPECT_TRUE(near(box.mP1, {2, 1}) && near(box.mP3, {-2, -1}));
    EXPECT_TRUE(box.Contains({1.9f, 0.9f}));
    EXPECT_FALSE(box.Contains({2.1f, 0}));
    EXPECT_TRUE(box.interfaceCircle(shape<Circle>(3, 0, 1)));
    EXPECT_FALSE(box.interfaceCircle(shape<Circle>(2.9f, 1.9f, 1)));
    EXPECT_TRUE(near(box.getInterfaceRay({5, 0.5f}), {2, 0.2f}));
    box.UpdateRotation(Pi / 2);
    EXPECT_TRUE(near(box.mP1, {1, -2}));
    EXPECT_FALSE(box.Contains({1.9f, 0.5f}));
    box.UpdatePoint(10, 0);
    EXPECT_TRUE(box.interfaceRect(shape<Box>(11, 0, 1, 1, 0.3f)));
    // A cross: neither rectangle contains a corner of the other.
    EXPECT_TRUE(box.interfaceRect(shape<Box>(10, 0, 20, 0.5f, 0)));
    EXPECT_FALSE(box.interfaceRect(shape<Box>(13, 0, 1, 1, 0)));
}

TEST(Geometry2D, SectorContainsPointsInFront) {
    const auto sector = shape<Sector>(1, 1, 10, 0, Pi / 2);
    EXPECT_TRUE(sector.interfacePoint(5, 2));
    EXPECT_FALSE(sector.interfacePoint(11, 1));  // points on the arc are outside
    EXPECT_FALSE(sector.interfacePoint(-5, 1));
    EXPECT_TRUE(sector.interfaceLine(line(5, -20, 5, 20)));
    EXPECT_FALSE(sector.interfaceLine(line(-5, -20, -5, 20)));
    EXPECT_TRUE(sector.interfaceRect(shape<Box>(-4, 1, 2, 2, 0)));  // behind the sector, but close to its origin
    EXPECT_FALSE(sector.interfaceRect(shape<Box>(13, 1, 2, 2, 0)));
    EXPECT_TRUE(sector.interfaceCircle(shape<Circle>(12, 1, 1.5f)));
    EXPECT_FALSE(sector.interfaceCircle(shape<Circle>(1, 8, 1)));
    EXPECT_TRUE(sector.interfaceCircle(shape<Circle>(1, 3, 1.9f)));  // overlaps the side of the sector
}

TEST(Morton, InterleavesBits) {
    EXPECT_EQ(TreeTest::Morton2(3, 5), 39u);
    EXPECT_EQ(TreeTest::Part1By1(0xFFFF), 0x55555555u);
    EXPECT_EQ(TreeTest::Morton3(5, 3, 1), 87u);
    for (const uint32_t x : {0u, 1u, 717u, 1023u})
        for (const uint32_t y : {0u, 2u, 1000u}) {
            EXPECT_EQ(TreeTest::UnMorton2(TreeTest::Morton2(x * 64, y)), (Vec2{float(x * 64), float(y)}));
            EXPECT_EQ(TreeTest::UnMoton3d(TreeTest::Morton3(x, y, 5)), (Vec3{float(x), float(y), 5}));
        }
}

namespace {
struct Tree {
    BoundingBox box;
    LinearSceneTree<Tree>::LeafEntries leafEntries;
    BoundingBox bounds() const { return box; }
};
/// A detector for all objects that touch a box.
struct Window : IDetector {
    BoundingBox box;
    explicit Window(BoundingBox area) : box(area) {}
    bool IsDetected(const BoundingBox& other) const override { return box.Intersects(other); }
    int GetDetectedCode(float x, float, float z, bool) const override {
        const Vec3 low = box.min(), high = box.max();
        const bool left = low.x <= x, right = high.x >= x, near = low.z <= z, far = high.z >= z;
        return (left && near) | (left && far) << 1 | (right && near) << 2 | (right && far) << 3;
    }
};
}  // namespace

TEST(LinearSceneTree, FindsWhatTheDetectorReaches) {
    for (const int depth : {0, 3}) {
        LinearSceneTree<Tree> forest({0, 0, 0}, {80, 10, 80}, depth);
        Tree oak{{{5, 0, 5}, {2, 2, 2}}, {}}, pine{{{-35, 0, 35}, {2, 2, 2}}, {}}, far{{{100, 0, 0}, {2, 2, 2}}, {}};
        for (Tree* tree : {&oak, &pine, &far}) forest.Add(*tree);
        const auto found = [&](Vec3 center) {
            std::vector<Tree*> all;
            forest.Trigger(Window({center, {4, 4, 4}}), [&](Tree& tree) { all.push_back(&tree); });
            return all;
        };
        EXPECT_THAT(found({5, 0, 5}), testing::ElementsAre(&oak));
        EXPECT_THAT(found({-35, 0, 35}), testing::ElementsAre(&pine));
        EXPECT_THAT(found({30, 0, 30}), testing::IsEmpty());
        EXPECT_FALSE(forest.Contains(far));
        oak.box.center = {0, 0, 5};  // overlaps two cells, so each of them reports it
        forest.Add(oak);
        EXPECT_EQ(found({0, 0, 5}).size(), depth ? 2u : 1u);
        forest.Remove(oak);
        forest.Remove(far);
        EXPECT_FALSE(forest.Contains(oak));
        forest.Clear();
        forest.Remove(pine);
        EXPECT_THAT(found({-35, 0, 35}), testing::IsEmpty());
    }
}
