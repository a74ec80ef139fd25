#pragma once
#include <vector>

#include "assets/prefab_node.h"

class Animator;
class Collider;
class IBulletBase;

/// The model of a bullet. Whom its colliders touch it tells its bullet; let go, it may play an end before it goes back.
class BulletNode : public PrefabNode {
   public:
    PooledRef<IBulletBase> mBullet;  ///< empty as soon as that one is over, though the model may still be seen
    Ref<Animator> mAnimator;
    bool mReleaseByAnim = false;

    /// Brings one out, still without a bullet. Null without such a model.
    static BulletNode* spawn(int32_t modelId);
    void OnCollerEnter(Collider& other);
    void SetColliderEnabled(bool touches);  ///< whether its own collider does; switched on it touches anew whoever is there
    void SetAnimSpeed(float speed);
    void Release() override;
    void ReleaseByAnimator() override { ReleaseByPreLoad(); }
};

/// One whose own collider touches.
class BulletMoveRender : public BulletNode {
   public:
    void onContactBegin(Collider& other) override { OnCollerEnter(other); }
};

/// Lets each thing through once, until it is cleared: a model with many colliders hits nobody twice. The models' colliders
/// stand on its own object or below it, there with a `BulletCollision`.
class CollisionCollect : public Component {
   public:
    Ref<BulletNode> mRender;
    bool mContain = true;
    std::vector<Ref<SceneObject>> mColliders;  ///< what it let through
    void ClearColliders() { mColliders.clear(); }
    void OnCollerEnter(Collider& other);
    void onContactBegin(Collider& other) override { OnCollerEnter(other); }
    void onEnable() override { ClearColliders(); }
};

/// One whose child colliders touch, through a `CollisionCollect` or straight.
class BulletRender : public BulletNode {
   public:
    BulletRender() { mReleaseByAnim = true; }
    Ref<CollisionCollect> mcollect;  ///< the one on its object or below it, unless the template names another
    void ClearColliders();
    void onAwake() override;
};

/// A ring of parts, each under a holder that turns it about the middle.
class BulletChildrenRender : public BulletRender {
   public:
    std::vector<Ref<Transform>> mChildLst;
    int32_t mShowCount = 1;
    int32_t ShowChild(int32_t count);  ///< how many there are to show
    void SetChildData(int32_t index, float radius, float showAngle);
    void SetRadius(float radius);
};

/// A cubic curve.
struct Besier3C : Object {
    Vec3 mP0, mP1, mP2, mP3;
    Besier3C() = default;
    Besier3C(Vec3 p0, Vec3 p1, Vec3 p2, Vec3 p3) : mP0(p0), mP1(p1), mP2(p2), mP3(p3) {}
    Vec3 calacBezierPoint(float t) const;
};
