#include "platform/scene/collision.h"

#include <algorithm>
#include <array>

#include "foundation/utils.h"
#include "game_test.h"

static float between(float low, float high) { return low + Utils::Range(high - low); }
static Vec3 anywhere(float reach) { return {between(-reach, reach), between(-2, 2), between(-reach, reach)}; }
static Quat anyTurn() { return Quat::fromEuler({between(0, 360), between(0, 360), between(0, 360)}); }

class CollisionTest : public GameTest {
   protected:
    CollisionTest() {
        gameRandom().seed(1);
        registerLayers({{"unit", 3}, {"wall", 4}});
    }
    template <class T>
    T& make(Vec3 place, const char* layer = "unit") {
        SceneObject& object = SceneObject::create();
        object.layer = layer;
        object.transform().setLocalPosition(place);
        return object.add<T>();
    }
    template <class T>
    T& makeSomewhere() {
        T& made = make<T>(anywhere(10));
        made.transform().setLocalRotation(anyTurn());
        return made;
    }
    /// How far a point is from a shape, below 0 inside round ones.
    static float distance(const Collider& collider, Vec3 point) {
        Vec3 half;
        float radius = 0;
        if (const auto* ball = dynamic_cast<const SphereCollider*>(&collider)) radius = ball->radius;
        if (const auto* box = dynamic_cast<const BoxCollider*>(&collider)) half = box->size * 0.5f;
        if (const auto* capsule = dynamic_cast<const CapsuleCollider*>(&collider))
            half.y = capsule->height / 2 - capsule->radius, radius = capsule->radius;
        const Vec3 local = collider.transform().toLocal(point);
        const Vec3 out{std::max(std::abs(local.x) - half.x, 0.0f), std::max(std::abs(local.y) - half.y, 0.0f),
                       std::max(std::abs(local.z) - half.z, 0.0f)};
        return length(out) - radius;
    }
    std::vector<Collider*> fill(int count) {
        std::vector<Collider*> all;
        for (int i = 0; i < count; ++i) {
            auto& ball = makeSomewhere<SphereCollider>();
            ball.radius = between(0.1f, 2);
            auto& capsule = makeSomewhere<CapsuleCollider>();
            capsule.radius = between(0.1f, 0.8f), capsule.height = between(2, 4);
            auto& box = makeSomewhere<BoxCollider>();
            box.size = {between(0.1f, 3), between(0.1f, 3), between(0.1f, 3)};
            for (Collider* collider : {static_cast<Collider*>(&ball), static_cast<Collider*>(&capsule), static_cast<Collider*>(&box)}) {
                collider->onTransformChanged();
                all.push_back(collider);
            }
        }
        return all;
    }
};

TEST_F(CollisionTest, SearchesFindWhatStandsThere) {
    const std::vector<Collider*> all = fill(40);
    std::array<Hit, 200> hits;
    const auto check = [&](const Collider* collider, std::span<const Hit> found, float nearest, float loose) {
        const auto hit = std::ranges::find(found, collider, &Hit::collider);
        EXPECT_TRUE(nearest > 0 || hit != found.end());
        EXPECT_TRUE(nearest <= loose || hit == found.end());
        return hit == found.end() ? -1 : hit->distance;
    };
    for (int search = 0; search < 60; ++search) {
        const Vec3 from = anywhere(10), way = anywhere(5), half{between(0, 2), between(0, 2), between(0, 2)};
        const Quat turn = anyTurn();
        const float radius = between(0.05f, 1);
        const auto balls = std::span(hits).first(size_t(sphereCast(from, radius, way, length(way), 1 << 3, hits)));
        EXPECT_TRUE(std::ranges::is_sorted(balls, {}, &Hit::distance));
        for (const Collider* collider : all) {
            float nearest = 1000, first = -1;
            for (float part = 0; part <= 1; part += 0.002f) {
                const float apart = distance(*collider, from + way * part) - radius;
                if (apart <= 0 && first < 0) first = length(way) * part;
                nearest = std::min(nearest, apart);
            }
            const float at = check(collider, balls, nearest, 0.02f);
            EXPECT_TRUE(first < 0 || std::abs(at - first) < 0.05f);
        }
        const auto boxes = std::span(hits).first(size_t(overlapBox(from, half, turn, 1 << 3, hits)));
        for (const Collider* collider : all) {
            float nearest = 1000;
            for (float x = -1; x <= 1; x += 0.25f)
                for (float y = -1; y <= 1; y += 0.25f)
                    for (float z = -1; z <= 1; z += 0.25f)
                        nearest = std::min(nearest, distance(*collider, from + turn * (half * Vec3{x, y, z})));
            check(collider, boxes, nearest, length(half) / 4);
        }
    }
}

TEST_F(CollisionTest, RaysPassWhatStandsAroundTheirStart) {
    make<SphereCollider>({}), make<SphereCollider>({4, 0, 0}, "wall");
    Collider& far = make<SphereCollider>({6, 0, 0});
    Collider& twin = make<SphereCollider>({6, 0, 0});
    std::array<Hit, 4> hits;
    ASSERT_EQ(rayCast({}, {2, 0, 0}, 10, 1 << 3, hits), 2);
    EXPECT_EQ(hits[0].collider, &far);
    EXPECT_EQ(hits[1].collider, &twin);
    EXPECT_FLOAT_EQ(hits[0].distance, 5.5f);
    EXPECT_EQ(rayCast({}, {2, 0, 0}, 5.4f, 1 << 3, hits), 0);
}

TEST_F(CollisionTest, ContactsBeginOnceAndInOrder) {
    struct Toucher : Component {
        std::vector<Collider*> met;
        void onContactBegin(Collider& other) override { met.push_back(&other); }
    };
    Collider& far = make<SphereCollider>({8, 0, 0});
    Collider& near = make<SphereCollider>({4, 0, 0});
    make<SphereCollider>({6, 0, 0}, "wall");
    SceneObject& ball = SceneObject::create();
    ball.setActive(false);
    auto& toucher = ball.add<Toucher>();
    ball.add<SphereCollider>().touches = {"unit"};
    ball.setActive(true);
    ball.transform().setLocalPosition({-9, 0, 0});  // what lies on this way is not touched
    frames(1);
    ball.transform().setLocalPosition({20, 0, 0});
    frames(1);  // through all of them within one frame
    EXPECT_EQ(toucher.met, (std::vector{&near, &far}));
    ball.transform().setLocalPosition({8, 0, 0});
    frames(3);
    EXPECT_EQ(toucher.met, (std::vector{&near, &far, &far}));
}

/// A sword that strikes anew, or comes out of its pool again: what its former life was about to touch is forgotten.
TEST_F(CollisionTest, ContactsEndWithTheCollider) {
    struct Toucher : Component {
        int met = 0;
        void onContactBegin(Collider&) override {
            if (met++) return;
            object().get<Collider>()->setEnabled(false);
            object().get<Collider>()->setEnabled(true);
        }
    };
    make<SphereCollider>({0.1f, 0, 0});
    make<SphereCollider>({0.2f, 0, 0});
    SceneObject& ball = SceneObject::create();
    ball.setActive(false);
    auto& toucher = ball.add<Toucher>();
    ball.add<SphereCollider>().touches = {"unit"};
    ball.setActive(true);
    frames(1);
    EXPECT_EQ(toucher.met, 1);
    frames(2);
    EXPECT_EQ(toucher.met, 3);
}
