#include "battle/bullets/bullet_render.h"

#include "assets/pool_mgr.h"
#include "battle/bullets/bullet.h"
#include "battle/core/table_rows.h"
#include "battle/units/logic_unit.h"
#include "foundation/utils.h"
#include "platform/class_binding.h"
#include "platform/scene/animator.h"
#include "platform/scene/collision.h"

BulletNode* BulletNode::spawn(int32_t modelId) {
    SceneObject* const model = PoolMgr::GetInstance().LoadPrefab(modelId);
    BulletNode* const node = model ? model->get<BulletNode>() : nullptr;
    if (model && !node) {  // return it, because no caller would
        logMissing("`BulletNode` in model", modelId);
        PoolMgr::GetInstance().Despawn(modelId, model);
    }
    if (node) {  // its last user may have changed these
        node->SetColliderEnabled(true);
        node->SetAnimSpeed(1);
    }
    return node;
}
void BulletNode::SetColliderEnabled(bool enabled) {
    if (Collider* collider = object().get<Collider>()) collider->setEnabled(enabled);
}
void BulletNode::OnCollerEnter(Collider& other) {
    auto* const unit = static_cast<LogicUnit*>(other.owner);
    if (unit && !unit->Die() && mBullet) mBullet->ApplyBullet(*unit);
}
void BulletNode::SetAnimSpeed(float speed) {
    if (mAnimator) mAnimator->speed = speed;
}
void BulletNode::Release() {
    if (mAnimator && mReleaseByAnim)
        mAnimator->set(parameterId("end"), 1);
    else
        ReleaseByPreLoad();
}

void CollisionCollect::OnCollerEnter(Collider& other) {
    if (mContain && std::ranges::find(mColliders, &other.object(), &Ref<SceneObject>::get) != mColliders.end()) return;
    if (mContain) mColliders.push_back(&other.object());
    if (mRender) mRender->OnCollerEnter(other);
}
void BulletRender::onAwake() {
    if (!mcollect) mcollect = object().getInChildren<CollisionCollect>();
}
/// Units inside the collider are reported again.
void BulletRender::ClearColliders() {
    if (mcollect) mcollect->ClearColliders();
    if (Collider* collider = object().getInChildren<Collider>()) {
        collider->setEnabled(false);
        collider->setEnabled(true);
    }
}

int32_t BulletChildrenRender::ShowChild(int32_t count) {
    mShowCount = std::min(static_cast<int32_t>(mChildLst.size()), count);
    for (size_t i = 0; i < mChildLst.size(); ++i)
        if (const Transform* const parent = mChildLst[i]->parent())  // null if a script moved the part out of the ring
            Utils::SetActiveSafe(&parent->object(), static_cast<int32_t>(i) < mShowCount);
    return mShowCount;
}
void BulletChildrenRender::SetChildData(int32_t index, float radius, float showAngle) {
    if (static_cast<size_t>(index) >= mChildLst.size()) return;
    Transform& child = *mChildLst[size_t(index)];
    if (Transform* const parent = child.parent()) parent->setLocalRotation(Quat::fromEuler({0, showAngle, 0}));
    child.setLocalPosition({0, 0, radius});
}
void BulletChildrenRender::SetRadius(float radius) {
    const int32_t count = std::min(mShowCount, static_cast<int32_t>(mChildLst.size()));
    for (int32_t i = 0; i < count; ++i) mChildLst[size_t(i)]->setLocalPosition({0, 0, radius});
}

Vec3 Besier3C::calacBezierPoint(float t) const {
    const float u = 1 - t;
    return mP0 * (u * u * u) + mP1 * (3 * u * u * t) + mP2 * (3 * u * t * t) + mP3 * (t * t * t);
}

namespace {
/// Passes contacts of a child collider on to the model.
struct BulletCollision : Component {
    Ref<BulletNode> mRender;
    Ref<CollisionCollect> mCollect;
    void onContactBegin(Collider& other) override {
        if (mCollect)
            mCollect->OnCollerEnter(other);
        else if (mRender)
            mRender->OnCollerEnter(other);
    }
};
ClassBinding<BulletCollision, Component> collision("BulletCollision", {
    {"mRender", &BulletCollision::mRender},
    {"mCollect", &BulletCollision::mCollect},
});
/// Another name of `BulletCollision`, which some templates use.
struct CollisionSimple : BulletCollision {};
ClassBinding<CollisionSimple, BulletCollision> simple("CollisionSimple", {});
ClassBinding<CollisionCollect, Component> collect("CollisionCollect", {
    {"mRender", &CollisionCollect::mRender},
    {"mContain", &CollisionCollect::mContain},
    {"mColliders", &CollisionCollect::mColliders},
    {"ClearColliders", &CollisionCollect::ClearColliders},
    {"OnCollerEnter", &CollisionCollect::OnCollerEnter},
});
// These differ only in their templates.
struct BulletBindRender : BulletMoveRender {};
struct BulletAnimRender : BulletMoveRender {};
struct BulletParabolaRender : BulletNode {};

ClassBinding<BulletNode, PrefabNode> node("BulletNode", {
    {"mBullet", property(+[](BulletNode& self) { return self.mBullet.get(); })},
    {"mAnimator", &BulletNode::mAnimator},
    {"mReleaseByAnim", &BulletNode::mReleaseByAnim},
    {"SetAnimSpeed", &BulletNode::SetAnimSpeed},
    {"OnCollerEnter", &BulletNode::OnCollerEnter},
});
ClassBinding<BulletMoveRender, BulletNode> moveRender("BulletMoveRender", {});
ClassBinding<BulletBindRender, BulletMoveRender> bindRender("BulletBindRender", {});
ClassBinding<BulletAnimRender, BulletMoveRender> animRender("BulletAnimRender", {});
ClassBinding<BulletParabolaRender, BulletNode> parabolaRender("BulletParabolaRender", {});
ClassBinding<BulletRender, BulletNode> render("BulletRender", {
    {"mcollect", &BulletRender::mcollect},
    {"BindCollect", method([](BulletRender& self, CollisionCollect* filter) { self.mcollect = filter; })},
    {"ClearColliders", &BulletRender::ClearColliders},
});
ClassBinding<BulletChildrenRender, BulletRender> childrenRender("BulletChildrenRender", {
    {"mChildLst", &BulletChildrenRender::mChildLst},
    {"mShowCount", &BulletChildrenRender::mShowCount},
    {"ShowChild", &BulletChildrenRender::ShowChild},
    {"SetChildData", &BulletChildrenRender::SetChildData},
    {"SetRadius", &BulletChildrenRender::SetRadius},
});
ClassBinding<Besier3C> besier("Besier3C", {
    {"mP0", &Besier3C::mP0},
    {"mP1", &Besier3C::mP1},
    {"mP2", &Besier3C::mP2},
    {"mP3", &Besier3C::mP3},
    {"calacBezierPoint", &Besier3C::calacBezierPoint},
    {"ToString", method([](const Besier3C& self) {
         return "Besier3C  p0=" + toText(self.mP0) + " p1=" + toText(self.mP1) + " p2=" + toText(self.mP2) +
                " p3=" + toText(self.mP3);
     })},
});
}  // namespace
