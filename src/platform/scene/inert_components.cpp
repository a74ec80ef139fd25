// Components that templates may contain and scripts may look up, but that have no effect: nothing simulates rigid bodies
// or meshes. They keep their fields.
#include "platform/class_binding.h"
#include "platform/scene/collision.h"

namespace {
class Animation : public Component {
   public:
    std::string motions;  ///< name of an animation file
};
class CharacterController : public Component {
   public:
    Vec3 center;
    float radius = 0.5f, height = 2;
};
class Rigidbody : public Component {
   public:
    float mass = 1;
};
/// Counts as an object's collider, but no query finds it.
class MeshCollider : public Collider {
   public:
    void onEnable() override {}

   protected:
    Shape shape(Vec3) const override { return {}; }
};

const ClassBinding<Animation, Component> animation("Animation", {FIELDS(Animation, motions)});
const ClassBinding<CharacterController, Component> characterController("CharacterController", {
    FIELDS(CharacterController, center, radius, height)});
const ClassBinding<Rigidbody, Component> rigidbody("Rigidbody", {FIELDS(Rigidbody, mass)});
const ClassBinding<MeshCollider, Collider> meshCollider("MeshCollider", {});
}  // namespace
