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
        T& collider = make<T>(anywhere(10));
        collider.transform().setLocalRotation(anyTurn());
        return collider;
    }
    /// Returns the distance of a point to the surface of a collider; negative inside spheres and capsules, 0 inside
    /// boxes.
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
        std::vector<Collider*> colliders;
        for (int i = 0; i < count; ++i) {
            auto& ball = makeSomewhere<SphereCollider>();
            ball.radius = between(0.1f, 2);
            auto& capsule = makeSomewhere<CapsuleCollider>();
            capsule.radius = between(0.1f, 0.8f), capsule.height = between(2, 4);
            auto& box = makeSomewhere<BoxCollider>();
            box.size = {between(0.1f, 3), between(0.1f, 3), between(0.1f, 3)};
            for (Collider* collider : std::initializer_list<Collider*>{&ball, &capsule, &box}) {
                collider->onTransformChanged();
                colliders.push_back(collider);
            }
        }
        return colliders;
    }
};

TEST_F(CollisionTest, QueriesMatchASampledReference) {
    const std::vector<Collider*> colliders = fill(40);
    std::array<Hit, 200> hits;
    const auto check = [&](const Collider* collider, std::span<const Hit> found, float nearest, float tolerance) {
        const auto hit = std::ranges::find(found, collider, &Hit::collider);
        EXPECT_TRUE(nearest > 0 || hit != found.end());
        EXPECT_TRUE(nearest <= tolerance || hit == found.end());
        return hit == found.end() ? -1 : hit->distance;
    };
    for (int search = 0; search < 60; ++search) {
        const Vec3 from = anywhere(10), movement = anywhere(5), half{between(0, 2), between(0, 2), between(0, 2)};
        const Quat turn = anyTurn();
        const float radius = between(0.05f, 1);
        const auto balls =
            std::span(hits).first(size_t(sphereCast(from, radius, movement, length(movement), 1 << 3, hits)));
        EXPECT_TRUE(std::ranges::is_sorted(balls, {}, &Hit::distance));
        for (const Collider* collider : colliders) {
            float nearest = 1000, first = -1;
            for (float fraction = 0; fraction <= 1; fraction += 0.002f) {
                const float gap = distance(*collider, from + movement * fraction) - radius;
                if (gap <= 0 && first < 0) first = length(movement) * fraction;
                nearest = std::min(nearest, gap);
            }
            const float at = check(collider, balls, nearest, 0.02f);
            EXPECT_TRUE(first < 0 || std::abs(at - first) < 0.05f);
        }
        const auto boxes = std::span(hits).first(size_t(overlapBox(from, half, turn, 1 << 3, hits)));
        for (const Collider* collider : colliders) {
            float nearest = 1000;
            for (float x = -1; x <= 1; x += 0.25f)
                for (float y = -1; y <= 1; y += 0.25f)
                    for (float z = -1; z <= 1; z += 0.25f)
                        nearest = std::min(nearest, distance(*collider, from + turn * (half * Vec3{x, y, z})));
            check(collider, boxes, nearest, length(half) / 4);
        }
    }
}

TEST_F(CollisionTest, RaysIgnoreCollidersAroundTheirOrigin) {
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

TEST_F(CollisionTest, ContactsAreReportedOnceInOrder) {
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
    // The first frame starts at the new position, so nothing on the way to it is touched.
    ball.transform().setLocalPosition({-9, 0, 0});
    frames(1);
    ball.transform().setLocalPosition({20, 0, 0});
    frames(1);  // passes all colliders within one frame
    EXPECT_EQ(toucher.met, (std::vector{&near, &far}));
    ball.transform().setLocalPosition({8, 0, 0});
    frames(3);
    EXPECT_EQ(toucher.met, (std::vector{&near, &far, &far}));
}

TEST_F(CollisionTest, AnErrorEndsOneContact) {
    struct Toucher : Component {
        std::vector<Collider*> met;
        void onContactBegin(Collider& other) override {
            met.push_back(&other);
            if (met.size() == 1) throw FormatError("no");
        }
    };
    Collider& first = make<SphereCollider>({0.1f, 0, 0});
    Collider& second = make<SphereCollider>({0.2f, 0, 0});
    SceneObject& ball = SceneObject::create("ball");
    ball.setActive(false);
    auto& toucher = ball.add<Toucher>();
    ball.add<SphereCollider>().touches = {"unit"};
    ball.setActive(true);
    frames(2);
    EXPECT_EQ(toucher.met, (std::vector{&first, &second}));
    EXPECT_THAT(problems, testing::ElementsAre(testing::EndsWith("Toucher.onContactBegin on ball: no")));
}

/// Disabling a collider during a contact, as for a new attack or when an object is pooled, drops the contacts that were
/// still to be reported.
TEST_F(CollisionTest, DisabledCollidersForgetTheirContacts) {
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
