#pragma once
#include <vector>

#include "assets/prefab_node.h"

class Animator;
class Collider;
class IBulletBase;

/// The model of a bullet. Reports the units that its colliders touch to the bullet. When it is released, it may first play an end
/// animation.
class BulletNode : public PrefabNode {
   public:
    PooledRef<IBulletBase> mBullet;  ///< null as soon as the bullet has ended, while the model may still be visible
    Ref<Animator> mAnimator;
    bool mReleaseByAnim = false;

    /// Takes a model out of its pool, without a bullet yet. Null if there is no such model.
    static BulletNode* spawn(int32_t modelId);
    void OnCollerEnter(Collider& other);
    void SetColliderEnabled(bool enabled);  ///< its own collider only; enabling it reports the units inside again
    void SetAnimSpeed(float speed);
    void Release() override;
    void ReleaseByAnimator() override { ReleaseByPreLoad(); }
};

/// A model whose own collider reports contacts.
class BulletMoveRender : public BulletNode {
   public:
    void onContactBegin(Collider& other) override { OnCollerEnter(other); }
};

/// Reports each object only once until it is cleared, so that a model with many colliders does not hit a unit twice. The
/// colliders are on the same object, or below it with a `BulletCollision`.
class CollisionCollect : public Component {
   public:
    Ref<BulletNode> mRender;
    bool mContain = true;                      ///< false: reports every contact
    std::vector<Ref<SceneObject>> mColliders;  ///< the objects that were reported
    void ClearColliders() { mColliders.clear(); }
    void OnCollerEnter(Collider& other);
    void onContactBegin(Collider& other) override { OnCollerEnter(other); }
    void onEnable() override { ClearColliders(); }
};

/// A model whose child colliders report contacts, directly or through a `CollisionCollect`.
class BulletRender : public BulletNode {
   public:
    BulletRender() { mReleaseByAnim = true; }
    Ref<CollisionCollect> mcollect;  ///< the one on this object or below it, unless the template sets another
    void ClearColliders();
    void onAwake() override;
};

/// A ring of parts. Each has a parent that rotates it about the centre.
class BulletChildrenRender : public BulletRender {
   public:
    std::vector<Ref<Transform>> mChildLst;
    int32_t mShowCount = 1;
    int32_t ShowChild(int32_t count);  ///< returns the number of visible parts
    void SetChildData(int32_t index, float radius, float showAngle);  ///< places a part; the angle is in degrees
    void SetRadius(float radius);
};

/// A cubic Bézier curve.
struct Besier3C : Object {
    Vec3 mP0, mP1, mP2, mP3;
    Besier3C() = default;
    Besier3C(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3) : mP0(p0), mP1(p1), mP2(p2), mP3(p3) {}
    Vec3 calacBezierPoint(float t) const;
};
