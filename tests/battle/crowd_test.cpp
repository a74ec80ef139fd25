#include "battle/crowd/crowd.h"

#include <gtest/gtest.h>

static float distance(const Agent& a, const Agent& b) {
    return std::hypot(a.position.x - b.position.x, a.position.y - b.position.y);
}

/// 100 agents that walk to the same point get close to it without overlapping, and take exactly the same paths every time.
TEST(CrowdTest, AgentsGatherWithoutOverlapping) {
    const auto play = [] {
        Crowd crowd;
        std::vector<std::shared_ptr<Agent>> agents;
        for (int i = 0; i < 100; ++i) {
            const Vec2 cell{static_cast<float>(i % 10), static_cast<float>(i / 10)};
            agents.push_back(crowd.addAgent(i, cell * 4 - Vec2{18, 18}, 0.5f, 3));
        }
        for (int frame = 0; frame < 600; ++frame) {
            for (const auto& agent : agents) {
                const Vec2 at = agent->position;
                agent->preferredVelocity = at * (-2 / std::max(std::hypot(at.x, at.y), 0.1f));
            }
            crowd.onUpdate(1 / 60.0f);
        }
        std::vector<Vec2> places;
        for (const auto& agent : agents) places.push_back(agent->position);
        for (size_t i = 0; i < agents.size(); ++i) {
            EXPECT_LT(std::hypot(places[i].x, places[i].y), 12);
            for (size_t k = 0; k < i; ++k) EXPECT_GT(distance(*agents[i], *agents[k]), 0.7f);
        }
        return places;
    };
    EXPECT_EQ(play(), play());
}

TEST(CrowdTest, ResultsApplyOneUpdateLater) {
    Crowd crowd;
    const auto walks = crowd.addAgent(1, {0, 0}, 0.5f, 3), isMoved = crowd.addAgent(2, {20, 0}, 0.5f, 3);
    for (const auto& agent : {walks, isMoved}) agent->preferredVelocity = {2, 0};
    crowd.onUpdate(Crowd::TimeStep);
    EXPECT_EQ(walks->position.x, 0);
    isMoved->teleport({40, 0});
    crowd.onUpdate(Crowd::TimeStep);
    EXPECT_NEAR(walks->position.x, 0.2f, 0.001f);
    EXPECT_EQ(isMoved->position, (Vec2{40, 0}));
    isMoved->preferredVelocity = {2, 0};
    crowd.onUpdate(0);  // a frame in which no time passes
    crowd.onUpdate(Crowd::TimeStep);
    EXPECT_NEAR(walks->position.x, 0.4f, 0.001f);
    EXPECT_EQ(isMoved->position, (Vec2{40, 0}));  // it had no preferred velocity when this update began
    crowd.onUpdate(Crowd::TimeStep);
    EXPECT_NEAR(isMoved->position.x, 40.2f, 0.001f);
}

TEST(CrowdTest, IgnoresPositionsOutsideOfTheWorld) {
    Crowd crowd;
    const auto lost = crowd.addAgent(1, {INFINITY, 0}, 0.5f, 3), agent = crowd.addAgent(2, {20, 0}, 0.5f, 3);
    agent->teleport({0, NAN});
    for (int i = 0; i < 2; ++i) crowd.onUpdate(Crowd::TimeStep);
    EXPECT_EQ(lost->position, Vec2());
    EXPECT_EQ(agent->position, (Vec2{20, 0}));
}

TEST(CrowdTest, FindsNearbyAgentsAndDropsRemovedOnes) {
    Crowd crowd;
    crowd.addObstacle({{-1, -1}, {1, -1}, {1, 1}, {-1, 1}});
    std::vector<std::shared_ptr<Agent>> agents;
    for (int i = 0; i < 30; ++i) agents.push_back(crowd.addAgent(i, {static_cast<float>(30 - i), 0}, 0.5f, 3));
    std::array<const Agent*, 4> near;
    ASSERT_EQ(crowd.findNearest({0, 0}, 10, near), 4);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(near[size_t(i)]->mUid, 29 - i);
    agents.resize(10);
    crowd.onUpdate(Crowd::TimeStep);
    EXPECT_EQ(crowd.findNearest({0, 0}, 100, near), 4);
    EXPECT_EQ(near[0]->mUid, 9);
}

/// A hill of 12 x 12 blocks is as solid as one block, from every side. Agents in front of it still avoid each other.
TEST(CrowdTest, AgentsStayOutsideOfHillsOfManyBlocks) {
    for (const Vec2 side : {Vec2{1, 0}, Vec2{-1, 0}, Vec2{0, 1}, Vec2{0, -1}}) {
        Crowd crowd;
        for (float x = -6; x < 6; ++x)
            for (float z = -6; z < 6; ++z) crowd.addObstacle({{x, z}, {x + 1, z}, {x + 1, z + 1}, {x, z + 1}});
        const auto first = crowd.addAgent(1, side * 12, 0.4f, 10), second = crowd.addAgent(2, side * 14, 0.4f, 10);
        for (int step = 0; step < 50; ++step) {
            for (const auto& agent : {first, second}) agent->preferredVelocity = side * -10;
            crowd.onUpdate(Crowd::TimeStep);
            ASSERT_GT(distance(*first, *second), 0.7f) << side.x << " " << side.y << " step " << step;
        }
        for (const auto& agent : {first, second})
            EXPECT_GT(std::max(std::abs(agent->position.x), std::abs(agent->position.y)), 6.3f) << side.x << " " << side.y;
    }
}
