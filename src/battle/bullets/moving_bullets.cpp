// Bullets with a model that flies, or is carried by a unit.
#include "battle/bullets/moving_bullets.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

void BulletMoveLine::begin(const BulletArgs& args) {
    mPierceCount = mCfg->pierce;
    if (args.show) show();
    playAudio(0, pos);
}
Run BulletMoveLine::onUpdate(float dt) {
    if (mApply) return Run::Over;
    fly(dt, mCfg->speed);
    return runs((mTime -= dt) > 0);
}
void BulletMoveLine::ApplyBullet(LogicUnit& target) {
    if (mApply) return;
    if (--mPierceCount <= 0) stop();  // this hit still counts
    strike(target);
}

void Bullet_MoveLineBoom::begin(const BulletArgs& args) {
    BulletMoveLine::begin(args);
    AddPierceAttackMult(1, 0);
}
void Bullet_MoveLineBoom::AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack) {
    mPierceCount = pierceCount;
    mPierceAddAttack = std::max(pierceAddAttack, 0.0f);
}
void Bullet_MoveLineBoom::strike(LogicUnit& target) {
    hit(target, {Damage, HitEffect, FollowUp});
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    mAttack += part(mPierceAddAttack, mBaseAttack);
}

void Bullet_Anim_Collider::begin(const BulletArgs& args) {
    mHitBuffId = 0;
    if (args.targetPos) mDirect = toward(pos, *args.targetPos);
    show();
}
Run Bullet_Anim_Collider::onUpdate(float dt) {
    fly(dt, mCfg->speed);
    if ((mTime -= dt) > 0) return Run::On;
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    return Run::Over;
}

void RisingBullet::begin(const BulletArgs& args) {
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
Run RisingBullet::onUpdate(float dt) {
    if (mApply) return Run::Over;
    mRises ? climb(dt) : dive(dt);
    return runs((mTime -= dt) > 0);
}
void RisingBullet::climb(float dt) {
    mBesierTime += dt;
    if (mBesierTime >= mCfg->delay) {
        mRises = false;
        mDirect = normalise(mTargetPos - pos);
        return;
    }
    const Vec3 next = mBesier.calacBezierPoint(mBesierTime / mCfg->delay);
    turnTo(normalise(next - pos));
    pos = next;
    place();
}

constexpr float Gravity = 9.8f;
void Lob::aim(Vec3 from, Vec3 to, float speed) {
    mTime = speed > 0 ? length(to - from) / speed : 0;
    if (mTime <= 0) return;
    mVelocity = toward(from, to) * speed;
    mVelocity.y = (to.y - from.y) / mTime + Gravity / 2 * mTime;
}
bool Lob::fly(Vec3& pos, EffectItem* effect, float dt) {
    if (mTime <= 0) return false;
    mTime -= dt;
    pos = pos + mVelocity * dt;
    if (effect) {
        effect->transform().setLocalPosition(pos);
        effect->transform().setRotation(Quat::along(mTime > 0 ? mVelocity : Up * -1));
    }
    mVelocity.y -= Gravity * dt;
    return mTime <= 0;
}

void ThrownBullet::begin(const BulletArgs& args) {
    mTargetPos = args.targetPos.value_or(pos);
    mLob.aim(pos, mTargetPos, mCfg->speed);
    mEffect = showOnMap(mCfg->effectId, pos, toward(pos, mTargetPos));
    playAudio(0, pos);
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
/// Hits all that its model touches, until its time is over.
struct BulletMoveLineInfinite : BulletMoveLine {
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
};
/// The same on its way to a place, if it was given one.
struct Bullet_MoveTargetPos : BulletMoveLineInfinite {
    void begin(const BulletArgs& args) override {
        if (args.targetPos) {
            mDirect = toward(pos, *args.targetPos);
            if (mCfg->speed > 0) mTime = length(*args.targetPos - pos) / mCfg->speed;
        }
        BulletMoveLineInfinite::begin(args);
    }
};

/// One shot of a monster's barrage.
struct Bullet_DanMu : BulletMoveLine {
    void strike(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect, HitBuff}); }
};

/// Strikes where it was thrown, after it has lain there for a while.
struct Bullet_ParaCure : ThrownBullet {
    void begin(const BulletArgs& args) override {
        ThrownBullet::begin(args);
        mTime += mLob.mTime;
    }
    Run onUpdate(float dt) override {
        if (mLob.fly(pos, mEffect.get(), dt) && mEffect) mEffect->SetTrigger("end");
        if ((mTime -= dt) > 0) return Run::On;
        pos = mTargetPos;
        strikeRound(mCfg->radius, 100, {Damage, HitEffect});
        return Run::Over;
    }
    void triggerBullet() const { fire(mCfg->triggerbullet, {.pos = mTargetPos}); }
};

/// Hits a unit, wherever it is.
struct Bullet_LockTarget : IBulletBase {
    static constexpr Aim needs = Aim::AtUnit;
    void begin(const BulletArgs& args) override {
        playAudio(0, pos);
        showOnMap(mCfg->effectId, pos);
        if (args.target) hit(*args.target, {Damage, HitEffect});
    }
    Run onUpdate(float) override { return Run::Over; }
};

/// Marks a unit, goes with it, and hits it when the time is over.
struct Bullet_LockTargetDelay : IBulletBase {
    static constexpr Aim needs = Aim::AtUnit;
    Lease<LogicUnit> mTarget;
    Lease<EffectItem> mEffect;
    void begin(const BulletArgs& args) override {
        mTarget = args.target;
        if (!mTarget) return;
        playAudio(0, mTarget->Pos());
        mEffect = showOnMap(mCfg->effectId, pos, static_cast<float>(Utils::Random(0, 360)));
    }
    Run onUpdate(float dt) override {
        mTime -= dt;
        if (!mTarget || mTarget->Die()) return Run::Over;
        if (mTime <= 0) hit(*mTarget, {Damage, HitEffect});
        if (mEffect) mEffect->transform().setPosition(mTarget->Pos());
        return runs(mTime > 0);
    }
};

Kind<BulletMoveLine> moveLine(EBulletType::MoveLine, "BulletMoveLine", {FIELDS(BulletMoveLine, mPierceCount)});
Kind<Bullet_DanMu, BulletMoveLine> danMu(EBulletType::BulletDanMu, "Bullet_DanMu");
Kind<Bullet_MoveLineBoom, BulletMoveLine> moveLineBoom(EBulletType::MoveLineBoom, "Bullet_MoveLineBoom", {
    FIELDS(Bullet_MoveLineBoom, mPierceAddAttack, AddPierceAttackMult)});
Kind<BulletMoveLineInfinite> infiniteArrow(EBulletType::BulletInfiniteArrow, "BulletMoveLineInfinite");
Kind<Bullet_MoveTargetPos> moveTargetPos(EBulletType::MoveLineToTargetPos, "Bullet_MoveTargetPos");
Kind<Bullet_Anim_Collider> animCollider(EBulletType::BulletAnimCollider, "Bullet_Anim_Collider", {
    {"mBuffId", &Bullet_Anim_Collider::mHitBuffId},
    {"SetBuff", method([](Bullet_Anim_Collider& self, bool has, int32_t buffId) { self.mHitBuffId = has ? buffId : 0; })}});
Kind<Bullet_BindUnit> bindUnit(EBulletType::Bind_Unit, "Bullet_BindUnit");
Kind<Bullet_LockTarget> lockTarget(EBulletType::LockTarget, "Bullet_LockTarget");
Kind<Bullet_LockTargetDelay> lockTargetDelay(EBulletType::LockTargetDelay, "Bullet_LockTargetDelay", {
    FIELDS(Bullet_LockTargetDelay, mTarget, mEffect)});

DefineOfBattle<ThrownBullet, IBulletBase> thrown("ThrownBullet", {FIELDS(ThrownBullet, mTargetPos, mEffect)});
Kind<Bullet_ParaCure, ThrownBullet> paraCure(EBulletType::MoveParacure, "Bullet_ParaCure", {FIELDS(Bullet_ParaCure, triggerBullet)});
}  // namespace
