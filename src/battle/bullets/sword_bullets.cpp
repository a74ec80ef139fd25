// The swords of the hero's skills.
#include "battle/bullets/sword_bullets.h"

#include "battle/strike.h"

// ------------------------------------------------------------------ the flying sword

void BulletFeiJian::begin(const BulletArgs& args) {
    mDirect = mDirect * -1;
    mTargetPos = args.targetPos.value_or(pos);
    rise();
    show();
    playAudio(0, pos);
}
void BulletFeiJian::SetExtraData(LogicUnit* target, int32_t pierceCount, bool boom, float boomAttackMult) {
    mTarget = target;
    mPierceCount = pierceCount;
    mBoom = boom;
    mBoomdAttackAddMult = boomAttackMult;
}

/// A loop that ends straight above its beginning.
void BulletFeiJian::rise() {
    const float height = mCfg->radius;
    const Vec3 away = Vec3{mDirect.x, 0, mDirect.z} * height;
    mBesier = {pos, pos + away + Up * (0.15f * height), pos + away + Up * height, pos + Up * height};
    mBesierTime = 0;
    mRises = true;
}

Run BulletFeiJian::onUpdate(float dt) {
    if (mApply) return Run::Over;
    mRises ? climb(dt) : dive(dt);
    return runs((mTime -= dt) > 0);
}

void BulletFeiJian::climb(float dt) {
    mBesierTime += dt;
    if (mBesierTime >= mCfg->delay) {
        mRises = false;
        mDirect = normalise(mTargetPos - pos);
        return;
    }
    const Vec3 next = mBesier.calacBezierPoint(mBesierTime / mCfg->delay);
    turnTo(normalise(next - pos));
    pos = next;
    fly(0, 0);
}

void BulletFeiJian::dive(float dt) {
    if (mTarget && !mTarget->Die()) {
        mTargetPos = mTarget->Pos();
        const Vec3 way = mTargetPos - pos;
        if (mPierceCount < 1 || pos.y > 2 || way.x * way.x + way.z * way.z >= 0.1f) {
            mDirect = normalise(way);
        } else {
            --mPierceCount;
            ApplyBullet(*mTarget);
            if (mPierceCount > 0) findTarget(mTargetPos);
            if (mPierceCount > 0 && mTarget)
                rise();
            else
                mApply = true;
        }
    } else if (pos.y < -1) {
        mApply = true;
    }
    turnTo(mDirect);
    fly(dt, mCfg->speed);
}

/// Who survived is struck again.
void BulletFeiJian::findTarget(Vec3 around) {
    if (mTarget && !mTarget->Die()) return;
    mTarget = {};
    inRound(around, 4, GameConsts::monsterMask, 100, [&](LogicUnit& unit) {
        if (mTarget || unit.Die()) return;
        mTarget = &unit;
        mTargetPos = unit.Pos();
    });
}

void BulletFeiJian::ApplyBullet(LogicUnit& target) {
    const Vec3 at = target.Pos();
    hit(target, {Damage, FollowUp, HitEffect});
    if (mBoom) fire(mCfg->triggerbullet, {.pos = at, .dir = Up}, mBaseAttack + part(mBoomdAttackAddMult, mBaseAttack));
}

// ------------------------------------------------------------------ the ring of swords

void BulletHuShenJIanqi::begin(const BulletArgs&) {
    mHitBuffId = 0;
    playAudio(0, pos);
    show();
}

void BulletHuShenJIanqi::SetBulletData(float radius, float angleMult, int32_t count, bool jianyong, float maxRadius) {
    mRadius = {radius, radius, maxRadius};
    mJianYong = jianyong;
    mAngleSpeed = mCfg->anglespeed * angleMult;
    auto* const ring = show<BulletChildrenRender>();
    for (int32_t i = 0, shown = ring ? ring->ShowChild(count) : 0; i < shown; ++i)
        ring->SetChildData(i, radius, 90 - static_cast<float>(i) * stepOf(count));
}
void BulletHuShenJIanqi::UpdatePos(Vec3 at) {
    if (mRender) mRender->transform().setLocalPosition(at);
}

Run BulletHuShenJIanqi::onUpdate(float dt) {
    mAngle = std::fmod(mAngle + mAngleSpeed * dt, 360.0f);
    if (mRender) mRender->transform().setLocalRotation(Quat::euler({0, mAngle, 0}));
    if (mJianYong) {
        mRadius.step(dt, mCfg->speed, mCfg->time);
        if (auto* ring = show<BulletChildrenRender>()) ring->SetRadius(mRadius.radius);
    }
    return over(mApply);
}

void BulletHuShenJIanqi::ApplyBullet(LogicUnit& target) {
    if (!mApply) hit(target, {Damage, HitBuff, FollowUp, HitEffect});
}

// ------------------------------------------------------------------ others

void Bullet_QianHuanJianZhen::begin(const BulletArgs&) {
    mRadius = mCfg->radius;
    playAudio(0, pos);
}
Run Bullet_QianHuanJianZhen::onUpdate(float) {
    strikeRound(mRadius, 100, {Damage, HitBuff, HitEffect});
    return Run::Over;
}

namespace {
/// A cut from its place to its target's.
struct Bullet_ZhuMoJianZhen : IBulletBase {
    Vec3 mPoint2;
    void begin(const BulletArgs& args) override {
        mPoint2 = args.targetPos.value_or(pos);
        playAudio(0, pos);
    }
    Run onUpdate(float) override {
        inLine(pos, mPoint2, mCfg->w / 2, maskOf(mCampType), 50, [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect, HitBuff}); });
        return Run::Over;
    }
};

/// Falls, and strikes where it lands.
struct Bullet_ZhongJian : IBulletBase {
    void begin(const BulletArgs&) override {
        showOnMap(mCfg->effectId, pos);
        playAudio(0, pos);
    }
    Run onUpdate(float dt) override {
        if ((mTime -= dt) > 0) return Run::On;
        strikeRound(mCfg->radius, 100, {Damage, HitEffect, HitBuff});
        return Run::Over;
    }
};

Known<IBulletBase, BulletFeiJian> feiJian(EBulletType::BulletFeiJian);
Known<IBulletBase, BulletHuShenJIanqi> huShenJianQi(EBulletType::HuShenJianQi);
Known<IBulletBase, Bullet_QianHuanJianZhen> qianHuanJianZhen(EBulletType::QianHuanJianZhen);
Known<IBulletBase, Bullet_ZhuMoJianZhen> zhuMoJianZhen(EBulletType::ZhuMoJianZhen);
Known<IBulletBase, Bullet_ZhongJian> zhongJian(EBulletType::ZhongJian);
}  // namespace
