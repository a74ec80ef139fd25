// Flying swords.
#include "battle/bullets/sword_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/saturating_math.h"
#include "battle/core/type_binding.h"
#include "battle/map/map_mgr.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"
#include "platform/scene/animator.h"

// ------------------------------------------------------------------ the flying sword

void BulletFeiJian::onBegin(const BulletArgs& args) {
    mDirect = mDirect * -1;  // rises away from its target
    RisingBullet::onBegin(args);
}
void BulletFeiJian::SetExtraData(LogicUnit* target, int32_t pierceCount, bool boom, float boomAttackMult) {
    mTarget = target;
    mPierceCount = pierceCount;
    mBoom = boom;
    mBoomdAttackAddMult = boomAttackMult;
}

void BulletFeiJian::dive(float dt) {
    float step = mCfg->speed * dt;
    if (mTarget && !mTarget->Die()) {
        mTargetPos = mTarget->Pos();
        const Vec3 offset = mTargetPos - pos;
        // Flies on until it is above the target, at most 2 m high.
        if (mPierceCount < 1 || pos.y > 2 || offset.x * offset.x + offset.z * offset.z >= 0.1f) {
            mDirect = normalise(offset);
            step = std::min(step, length(offset));  // a fast sword would fly past the target again and again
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
    fly(1, step);  // `step` metres
}

/// Picks the next target. A target that survived the last hit is kept.
void BulletFeiJian::findTarget(Vec3 center) {
    if (mTarget && !mTarget->Die()) return;
    mTarget = {};
    forEachInCircle(center, 4, GameConsts::monsterMask, 100, [&](LogicUnit& unit) {
        if (mTarget || unit.Die()) return;
        mTarget = &unit;
        mTargetPos = unit.Pos();
    });
}

void BulletFeiJian::ApplyBullet(LogicUnit& target) {
    const Vec3 at = target.Pos();
    hit(target, {Damage, FollowUp, HitEffect});
    if (mBoom) fire(mCfg->triggerbullet, {.pos = at, .dir = Up}, increasedBy(mBaseAttack, mBoomdAttackAddMult));
}

// ------------------------------------------------------------------ other flying swords

void Bullet_ZiWeiJianJue::onBegin(const BulletArgs&) {
    show();
    if (const int32_t sounds = sizeOf(mCfg->audioId)) playAudio(Utils::Random(0, sounds - 1), pos);
}
UpdateResult Bullet_ZiWeiJianJue::onUpdate(float dt) {
    if (mApply) return UpdateResult::Finished;
    if (BulletMoveLine::onUpdate(dt) == UpdateResult::Continue) return UpdateResult::Continue;
    fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    return UpdateResult::Finished;
}

namespace {
/// Base of swords that fly first and then do something else.
struct TwoPhaseSword : IBulletBase {
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    void onBegin(const BulletArgs&) override { show(); }
    void changeModel() const {
        Animator* const animator = mRender ? mRender->object().getInChildren<Animator>() : nullptr;
        if (animator) animator->set(parameterId("state"), 1);
    }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, FollowUp, HitEffect}); }
};

/// Stops after its flight, bursts 0.3 s later and ends after another 0.2 s.
struct Bullet_LingYun_XuanTing : TwoPhaseSword {
    float mBurstTime = 0.3f, mEndTime = 0.5f;  ///< seconds after the flight
    UpdateResult onUpdate(float dt) override {
        if (mTime > 0) {
            countDown(mTime, dt) ? changeModel() : fly(dt, mCfg->speed);
            return UpdateResult::Continue;
        }
        if (delayJustElapsed(mBurstTime, dt)) burst();
        return finishIf(countDown(mEndTime, dt));
    }
    void burst() const {
        playAudio(0, pos);
        fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    }
};

/// Flies out, rests, triggers a bullet, turns around, and flies back to where the hero is then.
struct Bullet_LingYun_JianFan : TwoPhaseSword {
    enum : int32_t { FlyingOut, Resting, Waiting, Turning, Returning } mState = FlyingOut;
    /// Seconds until the turn may begin, and then until it ends. Begins with the flight time, so it has passed when the sword has
    /// rested: unless a script prolongs it, `Waiting` ends in the update in which it begins.
    float mChangedTime = 0;

    void onBegin(const BulletArgs& args) override {
        TwoPhaseSword::onBegin(args);
        mChangedTime = mTime;
    }
    UpdateResult onUpdate(float dt) override {
        countDown(mTime, dt);
        countDown(mChangedTime, dt);
        if (mState == FlyingOut)
            mTime > 0 ? fly(dt, mCfg->speed) : rest();
        else if (mState == Resting && mTime <= 0)
            burst();
        if (mState == Waiting)
            waitForTurn();
        else if (mState == Turning && mChangedTime <= 0)
            flyBack();
        else if (mState == Returning)
            fly(dt, mCfg->speed2);
        return continueIf(mState != Returning || mTime > 0);
    }
    void rest() {
        mState = Resting;
        mTime += 0.3f;
        changeModel();
    }
    void burst() {
        mState = Waiting;
        playAudio(0, pos);
        fire(mCfg->triggerbullet, {.pos = pos, .dir = mDirect});
    }
    void waitForTurn() {
        faceHero();
        if (mChangedTime > 0) return;
        mState = Turning;
        mChangedTime = 0.35f;
        changeModel();
    }
    void flyBack() {
        mState = Returning;
        mTime = mCfg->speed2 > 0 ? faceHero() / mCfg->speed2 - 0.05f : 0;
        playAudio(1, pos);
    }
    /// Returns the distance to the hero.
    float faceHero() {
        const Vec3 offset = MapMgr::GetInstance().mCenterPos - pos;
        turnTo(normalise(offset));
        return length(offset);
    }
    void ApplyBullet(LogicUnit& target) override {
        if (mState != Resting && mState != Waiting) TwoPhaseSword::ApplyBullet(target);
    }
};

/// Flies in an arc to a position, which may also be set later, and hits there.
struct Bullet_DaQianJianXia : IBulletBase {
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    Vec3 mStartPos, mCenterPos, mTargetPos;
    float mMaxTime = 0;

    void onBegin(const BulletArgs& args) override {
        mTime = 0;
        mTargetPos = pos;
        playAudio(0, pos);
        if (args.targetPos) initTarget(*args.targetPos);
    }
    void initTarget(Vec3 targetPos) {
        mStartPos = pos;
        mTargetPos = targetPos;
        mCenterPos = (pos + mTargetPos) * 0.5f + Up * 5;
        mMaxTime = mCfg->speed > 0 ? length(mTargetPos - pos) / mCfg->speed : 0;
        mTime = 0;
        mDirect = normalise(mCenterPos - pos);
        spawnEffect(mCfg->effectId, mTargetPos);
        show();
    }
    UpdateResult onUpdate(float dt) override {
        mTime += dt;
        if (mTime < mMaxTime) {
            const float t = mTime / mMaxTime, u = 1 - t;
            const Vec3 next = mStartPos * (u * u) + mCenterPos * (2 * t * u) + mTargetPos * (t * t);
            turnTo(normalise(next - std::exchange(pos, next)));
            updateModelPos();
            return UpdateResult::Continue;
        }
        const Vec3 lastPos = std::exchange(pos, mTargetPos);
        hitCircle(mCfg->radius, 100, {Damage, FollowUp, HitBuff, HitEffect});
        fire(mCfg->triggerbullet, {.pos = lastPos, .dir = mDirect});  // where its model was last shown
        return UpdateResult::Finished;
    }
};

BattleClassBinding<RisingBullet, IBulletBase> rising("RisingBullet", {FIELDS(RisingBullet, mTargetPos, mBesierTime)});
TypeBinding<BulletFeiJian, RisingBullet> feiJian(EBulletType::BulletFeiJian, "BulletFeiJian", {
    FIELDS(BulletFeiJian, mTarget, mPierceCount, mBoom, mBoomdAttackAddMult, SetExtraData)});
TypeBinding<Bullet_ZiWeiJianJue, BulletMoveLine> ziWeiJianJue(EBulletType::ZiWeiJianJUe, "Bullet_ZiWeiJianJue");
TypeBinding<Bullet_LingYun_XuanTing> xuanTing(EBulletType::LingYunJianJueJianXuan, "Bullet_LingYun_XuanTing");
TypeBinding<Bullet_LingYun_JianFan> jianFan(EBulletType::LingYunJianJueJianFan, "Bullet_LingYun_JianFan", {
    FIELDS(Bullet_LingYun_JianFan, mState, mChangedTime)});
TypeBinding<Bullet_DaQianJianXia> daQianJianXia(EBulletType::DaQianJianXia, "Bullet_DaQianJianXia", {
    FIELDS(Bullet_DaQianJianXia, mStartPos, mCenterPos, mTargetPos, mMaxTime, initTarget)});
}  // namespace
