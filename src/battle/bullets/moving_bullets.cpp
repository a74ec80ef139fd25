// Bullets with a model that flies, or is carried by a unit.
#include "battle/bullets/moving_bullets.h"

#include "battle/strike.h"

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
    hit(target, {Damage, FollowUpHere, HitEffect, HitBuff});
}

void Bullet_MoveLineBoom::begin(const BulletArgs& args) {
    BulletMoveLine::begin(args);
    AddPierceAttackMult(1, 0);
}
void Bullet_MoveLineBoom::AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack) {
    mPierceCount = pierceCount;
    mPierceAddAttack = std::max(pierceAddAttack, 0.0f);
}
void Bullet_MoveLineBoom::ApplyBullet(LogicUnit& target) {
    if (mApply) return;
    if (--mPierceCount <= 0) stop();
    hit(target, {Damage, HitEffect, FollowUp});
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    mAttack += part(mPierceAddAttack, mBaseAttack);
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
/// Hits a unit, wherever it is.
struct Bullet_LockTarget : IBulletBase {
    void begin(const BulletArgs& args) override {
        playAudio(0, pos);
        showOnMap(mCfg->effectId, pos);
        if (args.target) hit(*args.target, {Damage, HitEffect});
    }
    Run onUpdate(float) override { return Run::Over; }
};

/// Marks a unit, goes with it, and hits it when the time is over.
struct Bullet_LockTargetDelay : IBulletBase {
    Lease<LogicUnit> mTarget;
    Lease<EffectItem> mEffect;
    void begin(const BulletArgs& args) override {
        mTarget = args.target;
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

Known<IBulletBase, BulletMoveLine> moveLine(EBulletType::MoveLine, EBulletType::BulletDanMu);
Known<IBulletBase, Bullet_MoveLineBoom> moveLineBoom(EBulletType::MoveLineBoom);
Known<IBulletBase, Bullet_BindUnit> bindUnit(EBulletType::Bind_Unit);
Known<IBulletBase, Bullet_LockTarget> lockTarget(EBulletType::LockTarget);
Known<IBulletBase, Bullet_LockTargetDelay> lockTargetDelay(EBulletType::LockTargetDelay);
}  // namespace
