#pragma once
#include <span>
#include <string>
#include <vector>

#include "platform/scene/object.h"

/// Layers have names in templates and numbers in masks: bit 11 is layer 11. An unknown name gives -1.
int32_t layerIndex(std::string_view name);
void registerLayers(std::initializer_list<std::pair<const char*, int32_t>> layers);

/// A shape that searches find and that others touch. It follows its object, whoever moves it, and a search sees where it
/// is now. Use one of the three kinds below.
class Collider : public Component {
   public:
    Vec3 center;
    /// Names of layers. A collider with some of them seeks contacts: `touched` is called on every component of its object
    /// once for each collider of these layers that begins to touch it, in the order in which a ball meets them on its way.
    std::vector<std::string> touches;
    /// What a search is after, set by whoever lives on the object: so that nobody has to look through its components.
    Component* owner = nullptr;

    void onAwake() override;
    void onEnable() override;
    void onDisable() override;
    void onDestroy() override { onDisable(); }
    void onTransformChanged() override;

   protected:
    struct Shape {  // a box with round edges: a ball is one without size, a capsule one without width
        Vec3 half;
        float radius;
    };
    virtual Shape shape(Vec3 scale) const = 0;

   private:
    friend class CollisionWorld;
    uint32_t mSerial = 0;  // by creation: of two at the same distance the older one comes first
    int32_t mBody = -1;    // while it runs
    bool mHasMoved = false;
};

class SphereCollider : public Collider {
   public:
    float radius = 0.5f;

   protected:
    Shape shape(Vec3 scale) const override;
};
/// Stands along its object's y axis. The height includes both round ends.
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

// Searches. They fill `hits` with the nearest ones in order, of equals the oldest first, and say how many there are. What
// the shape touches where it starts has distance 0.

/// A ball on its way; without a distance, what touches it where it is.
int sphereCast(Vec3 from, float radius, Vec3 direction, float distance, int32_t mask, std::span<Hit> hits);
int overlapBox(Vec3 center, Vec3 half, Quat turn, int32_t mask, std::span<Hit> hits);
/// Whoever stands around the start is not hit. The direction may have any length.
int rayCast(Vec3 from, Vec3 direction, float length, int32_t mask, std::span<Hit> hits);
