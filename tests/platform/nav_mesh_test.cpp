#include "platform/scene/nav_mesh.h"

#include <gtest/gtest.h>

static Block box(Vec3 low, Vec3 high) {
    Block block;
    for (const Vec2 corner : {Vec2{low.x, low.z}, Vec2{low.x, high.z}, Vec2{high.x, high.z}, Vec2{high.x, low.z}}) {
        block.base.push_back({corner.x, low.y, corner.y});
        block.top.push_back({corner.x, high.y, corner.y});
    }
    return block;
}

/// A courtyard with a wall across, which has a gap at its eastern end.
TEST(NavMeshTest, PathsAvoidObstacles) {
    const std::vector<Block> yard{box({0, -0.2f, 0}, {20, 0, 20}), box({0, 0, 9}, {16, 3, 11})};
    const auto mesh = NavMesh::build(yard, {0, -12, 0}, {30, 12, 30});
    const std::vector<Vec3> around = mesh->findPath({3, 0, 3}, {3, 0, 17}), straight = mesh->findPath({3, 0, 3}, {15, 0, 5});
    ASSERT_GE(around.size(), 3);
    EXPECT_GT(around[1].x, 16.3f);
    EXPECT_EQ(straight.size(), 2);
    EXPECT_TRUE(mesh->findPath({3, 0, 3}, {8, 0, 10}).empty());  // the target is inside the wall
    EXPECT_TRUE(NavMesh::build({}, {0, -12, 0}, {30, 12, 30})->findPath({3, 0, 3}, {5, 0, 5}).empty());
}
