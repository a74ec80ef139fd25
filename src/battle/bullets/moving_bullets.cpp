// Bullets with a model that flies or is carried by a unit.
#include "battle/bullets/moving_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"

void BulletMoveLine::onBegin(const BulletArgs& args) {
    mPierceCount = mCfg->pierce;
    if (args.show) show();
    playAudio(0, pos);
}
UpdateResult BulletMoveLine::onUpdate(float dt) {
    if (mApply) return UpdateResult::Finished;
    fly(dt, mCfg->speed);
    return finishIf(countDown(mTime, dt));
}
void BulletMoveLine::ApplyBullet(LogicUnit& target) {
    if (mApply) return;
    if (--mPierceCount <= 0) stop();  // this hit still counts
    applyHit(target);
}

void Bullet_MoveLineBoom::onBegin(const BulletArgs& args) {
    BulletMoveLine::onBegin(args);
    AddPierceAttackMult(1, 0);
}
void Bullet_MoveLineBoom::AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack) {
    mPierceCount = pierceCount;
    mPierceAddAttack = std::max(pierceAddAttack, 0.0f);
}
void Bullet_MoveLineBoom::applyHit(LogicUnit& target) {
    hit(target, {Damage, HitEffect, FollowUp});
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    addTo(mAttack, scaled(mPierceAddAttack, mBaseAttack));
}

void Bullet_Anim_Collider::onBegin(const BulletArgs& args) {
    mHitBuffId = 0;
    if (args.targetPos) mDirect = directionTo(pos, *args.targetPos);
    show();
}
UpdateResult Bullet_Anim_Collider::onUpdate(float dt) {
    fly(dt, mCfg->speed);
    if (!countDown(mTime, dt)) return UpdateResult::Continue;
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    return UpdateResult::Finished;
}

void RisingBullet::onBegin(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    rise();
    show();
    playAudio(0, pos);
}
void RisingBullet::rise() {
    const float height = mCfg->radius;
    const Vec3 away = Vec3{mDirect.x, 0, mDirect.z} * height;
    mBesier = {pos, pos + away + Up * (0.15f * height), pos + away + Up * height, pos + Up * height};
    mBesierTime = 0;
    mRises = true;
}
UpdateResult RisingBullet::onUpdate(float dt) {
    if (mApply) return UpdateResult::Finished;
    mRises ? climb(dt) : dive(dt);
    return finishIf(countDown(mTime, dt));
}
void RisingBullet::climb(float dt) {
    mBesierTime += dt;
    if (mBesierTime >= mCfg->delay - Time::Tolerance) {
        mRises = false;
        mDirect = normalise(mTargetPos - pos);
        return;
    }
    const Vec3 next = mBesier.calacBezierPoint(mBesierTime / mCfg->delay);
    turnTo(normalise(next - pos));
    pos = next;
    updateModelPos();
}

constexpr float Gravity = 9.8f;
void ProjectileArc::aim(Vec3 from, Vec3 to, float speed) {
    mTime = speed > 0 ? length(to - from) / speed : 0;
    if (mTime <= 0) return;
    mVelocity = directionTo(from, to) * speed;
    mVelocity.y = (to.y - from.y) / mTime + Gravity / 2 * mTime;
}
bool ProjectileArc::fly(Vec3& pos, EffectItem* effect, float dt) {
    if (mTime <= 0) return false;
    countDown(mTime, dt);
    pos = pos + mVelocity * dt;
    if (effect) {
        effect->transform().setLocalPosition(pos);
        effect->transform().setRotation(Quat::lookRotation(mTime > 0 ? mVelocity : Up * -1));
    }
    mVelocity.y -= Gravity * dt;
    return mTime <= 0;
}

void ThrownBullet::onBegin(const BulletArgs& args) {
    launch(args);
    playAudio(0, pos);
}
void ThrownBullet::launch(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    mArc.aim(pos, mTargetPos, mCfg->speed);
    mEffect = spawnEffect(mCfg->effectId, pos, directionTo(pos, mTargetPos));
}

void Bullet_BindUnit::ShowRender(LogicUnit& unit) {
    pos = {};
    mDirect = Forward;
    if (BulletNode* render = show()) Utils::AddChild(unit.GetBulletPoint(mCfg->startpos), &render->transform(), false);
}
void Bullet_BindUnit::ApplyBullet(LogicUnit& target) {
    if (!mApply) hit(target, {Damage, HitEffect});
}

namespace {
/// Hits all units that its model touches, until its time is over.
struct BulletMoveLineInfinite : BulletMoveLine {
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};
/// Flies to the target position and ends there. Without one it flies straight on.
struct Bullet_MoveTargetPos : BulletMoveLineInfinite {
    void onBegin(const BulletArgs& args) override {
        if (args.targetPos) {
            mDirect = directionTo(pos, *args.targetPos);
            if (mCfg->speed > 0) mTime = length(*args.targetPos - pos) / mCfg->speed;
        }
        BulletMoveLineInfinite::onBegin(args);
    }
};

/// A bullet of a monster's barrage.
struct Bullet_DanMu : BulletMoveLine {
    void applyHit(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
};

/// Thrown at a position. Hits there after it has lain for a while.
struct Bullet_ParaCure : ThrownBullet {
    void onBegin(const BulletArgs& args) override {
        ThrownBullet::onBegin(args);
        mTime += mArc.mTime;
    }
    UpdateResult onUpdate(float dt) override {
        if (mArc.fly(pos, mEffect.get(), dt) && mEffect) mEffect->SetTrigger("end");
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        pos = mTargetPos;
        hitCircle(mCfg->radius, 100, {Damage, HitEffect});
        return UpdateResult::Finished;
    }
    void triggerBullet() const { fire(mCfg->triggerbullet, {.pos = mTargetPos}); }
};

/// Hits a unit at any distance.
struct Bullet_LockTarget : IBulletBase {
    static constexpr Aim requiredAim = Aim::AtUnit;
    void onBegin(const BulletArgs& args) override {
        playAudio(0, pos);
        spawnEffect(mCfg->effectId, pos);
        if (args.target) hit(*args.target, {Damage, HitEffect});
    }
    UpdateResult onUpdate(float) override { return UpdateResult::Finished; }
};

/// Marks a unit, follows it, and hits it when the time is over.
struct Bullet_LockTargetDelay : IBulletBase {
    static constexpr Aim requiredAim = Aim::AtUnit;
    PooledRef<LogicUnit> mTarget;
    PooledRef<EffectItem> mEffect;
    void onBegin(const BulletArgs& args) override {
        mTarget = args.target;
        if (!mTarget) return;
        playAudio(0, mTarget->Pos());
        mEffect = spawnEffect(mCfg->effectId, pos, static_cast<float>(Utils::Random(0, 360)));  // any angle, so radians will do
    }
    UpdateResult onUpdate(float dt) override {
        if (!mTarget || mTarget->Die()) return UpdateResult::Finished;
        if (mEffect) mEffect->transform().setPosition(mTarget->Pos());
        if (!countDown(mTime, dt)) return UpdateResult::Continue;
        hit(*mTarget, {Damage, HitEffect});
        return UpdateResult::Finished;
    }
};

TypeBinding<BulletMoveLine> moveLine(EBulletType::MoveLine, "BulletMoveLine", {FIELDS(BulletMoveLine, mPierceCount)});
TypeBinding<Bullet_DanMu, BulletMoveLine> danMu(EBulletType::BulletDanMu, "Bullet_DanMu");
TypeBinding<Bullet_MoveLineBoom, BulletMoveLine> moveLineBoom(EBulletType::MoveLineBoom, "Bullet_MoveLineBoom", {
    FIELDS(Bullet_MoveLineBoom, mPierceAddAttack, AddPierceAttackMult)});
TypeBinding<BulletMoveLineInfinite> infiniteArrow(EBulletType::BulletInfiniteArrow, "BulletMoveLineInfinite");
TypeBinding<Bullet_MoveTargetPos> moveTargetPos(EBulletType::MoveLineToTargetPos, "Bullet_MoveTargetPos");
TypeBinding<Bullet_Anim_Collider> animCollider(EBulletType::BulletAnimCollider, "Bullet_Anim_Collider", {
    {"mBuffId", &Bullet_Anim_Collider::mHitBuffId},
    {"SetBuff", method([](Bullet_Anim_Collider& self, bool has, int32_t buffId) { self.mHitBuffId = has ? buffId : 0; })}});
TypeBinding<Bullet_BindUnit> bindUnit(EBulletType::Bind_Unit, "Bullet_BindUnit");
TypeBinding<Bullet_LockTarget> lockTarget(EBulletType::LockTarget, "Bullet_LockTarget");
TypeBinding<Bullet_LockTargetDelay> lockTargetDelay(EBulletType::LockTargetDelay, "Bullet_LockTargetDelay", {
    FIELDS(Bullet_LockTargetDelay, mTarget, mEffect)});

BattleClassBinding<ThrownBullet, IBulletBase> thrown("ThrownBullet", {FIELDS(ThrownBullet, mTargetPos, mEffect)});
TypeBinding<Bullet_ParaCure, ThrownBullet> paraCure(EBulletType::MoveParacure, "Bullet_ParaCure", {
    FIELDS(Bullet_ParaCure, triggerBullet)});
}  // namespace
