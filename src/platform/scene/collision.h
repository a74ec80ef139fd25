#pragma once
#include <span>
#include <string>
#include <vector>

#include "platform/scene/object.h"

/// Replaces the names and indices of all layers. A mask has one bit for each: bit 11 is layer 11.
void registerLayers(std::initializer_list<std::pair<const char*, int32_t>> layers);

/// A shape that queries find and other colliders can touch. It follows its object, and queries always see its current
/// position. Use one of the three classes below.
class Collider : public Component {
   public:
    /// Relative to the object.
    Vec3 center;
    /// Names of layers. A collider with some of them reports contacts: `onContactBegin` is called on every component of
    /// its object for each collider in these layers that begins to touch it. A moving sphere also finds what it passed
    /// since the last frame, in the order of its path.
    std::vector<std::string> touches;
    /// The component to which the collider belongs, such as a unit. That component sets this field, so that users of a
    /// query need not search the object for it.
    Component* owner = nullptr;

    void onAwake() override;
    void onEnable() override;
    void onDisable() override;
    void onDestroy() override { onDisable(); }
    void onTransformChanged() override;

   protected:
    struct Shape {  // a box with rounded edges: a sphere has no size, a capsule no width
        Vec3 half;  // half of the size without the rounding
        float radius;
    };
    virtual Shape shape(Vec3 scale) const = 0;

   private:
    friend class CollisionWorld;
    uint32_t mSerial = 0;  // order of creation: at equal distance, the older collider comes first
    int32_t mBody = -1;    // index in the CollisionWorld, -1 while it does not run
    bool mHasMoved = false;
};

class SphereCollider : public Collider {
   public:
    float radius = 0.5f;

   protected:
    Shape shape(Vec3 scale) const override;
};
/// Lies along its object's y axis. The height includes both round ends.
class CapsuleCollider : public Collider {
   public:
    float radius = 0.5f, height = 2;

   protected:
    Shape shape(Vec3 scale) const override;
};
class BoxCollider : public Collider {
   public:
    Vec3 size{1, 1, 1};

   protected:
    Shape shape(Vec3 scale) const override;
};

struct Hit {
    Collider* collider;
    float distance;
};

// Queries. They write the nearest colliders to `hits`, sorted by distance, and return their number. At equal distance,
// the older collider comes first. A collider that touches the shape at its start has distance 0.

/// Finds the colliders on the path of a moving sphere, or those that touch it if `distance` is 0.
int sphereCast(Vec3 from, float radius, Vec3 direction, float distance, int32_t mask, std::span<Hit> hits);
/// Finds the colliders that overlap a box. `half` is half of its size.
int overlapBox(Vec3 center, Vec3 half, Quat rotation, int32_t mask, std::span<Hit> hits);
/// Finds the colliders along a ray, without those that contain its start. `direction` may have any length but zero.
int rayCast(Vec3 from, Vec3 direction, float length, int32_t mask, std::span<Hit> hits);
