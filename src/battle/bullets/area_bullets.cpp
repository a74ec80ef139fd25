// Bullets that hit an area of the ground, once or at intervals.
#include "battle/bullets/area_bullets.h"

#include "battle/bullets/types.h"
#include "battle/core/type_binding.h"
#include "battle/units/area_query.h"
#include "config/tables/bullets.h"

void AreaBullet::placeArea(Vec3 facing) {
    pos.y = 0;
    mRadius = mCfg->radius;
    playAudio(0, pos);
    mEffect = spawnEffect(mCfg->effectId, pos, facing);
}
void AreaBullet::resize(float radius, float scale) {
    mRadius = radius;
    if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
}

void DelayedArea::onBegin(const BulletArgs&) {
    mDelay = mCfg->delay;
    showTelegraph();
}
UpdateResult DelayedArea::onUpdate(float dt) {
    if (!delayElapsed(mDelay, dt)) return UpdateResult::Continue;
    hitArea();
    return UpdateResult::Finished;
}

void LastingArea::onEnd() {
    if (mEffect) mEffect->Release();
}

// ------------------------------------------------------------------ one hit

UpdateResult BulletRound::onUpdate(float) {
    hitCircle(mRadius, MaxHits, {Damage, HitEffect});
    return UpdateResult::Finished;
}

void Bullet_BloodBomb::onBegin(const BulletArgs& args) {
    BulletRound::onBegin(args);
    mCrit = 0;
}
void Bullet_BloodBomb::SetAttack(int32_t attack) { mAttack = scaled(mCfg->damagemult, attack); }

void Bullet_BoxRay::onBegin(const BulletArgs&) {
    mLen = mCfg->h;
    spawnEffect(mCfg->effectId, pos, mDirect);
}
UpdateResult Bullet_BoxRay::onUpdate(float) {
    const Vec3 center = pos + mDirect * (mLen / 2);
    playAudio(0, center);
    forEachInRectangle(center, mDirect, mCfg->w, mLen, targetMask(mCampType), 50, [&](LogicUnit& unit) { hitTarget(unit); });
    return UpdateResult::Finished;
}

namespace {
/// A rectangle along its direction. Shows one effect for all units that it hits.
struct BulletBox : IBulletBase {
    UpdateResult onUpdate(float) override {
        playAudio(0, pos);
        if (hitRectangle(pos, 50) > 0) spawnEffect(mCfg->hiteffect, pos);
        return UpdateResult::Finished;
    }
};

/// Hits all units on a line. The line begins at the height of `pos`, but at least 0.5 m above the ground, where all units are
/// wide enough to be hit.
struct Bullet_LineRay : AreaBullet {
    void onBegin(const BulletArgs&) override { playAudio(0, pos); }
    UpdateResult onUpdate(float) override {
        std::array<Hit, 50> hits;
        const int count = rayCast({pos.x, std::max(pos.y, 0.5f), pos.z}, mDirect, mCfg->h, targetMask(mCampType), hits);
        area::forEachUnit(std::span(hits).first(size_t(count)), [&](LogicUnit& unit) { hitTarget(unit); });
        return UpdateResult::Finished;
    }
};

/// A monster's attack on the ground.
struct Bullet_MonsterRound : AreaBullet {
    UpdateResult onUpdate(float) override {
        hitCircle(mRadius, MaxHits, {Damage, HitEffect, HitBuff});
        return UpdateResult::Finished;
    }
};

/// A sector of a circle.
struct BulletSector : DelayedArea {
    void showTelegraph() override { placeArea(mDirect); }
    void hitArea() override {
        forEachInSector(pos, mRadius, mDirect, static_cast<float>(mCfg->angle), targetMask(mCampType), MaxHits,
                        [&](LogicUnit& unit) { hitTarget(unit); });
    }
};

/// A circle. Shows one effect for all units that it hits.
struct BulletDelayRound : DelayedArea {
    void hitArea() override {
        if (hitCircle(mRadius, MaxHits) > 0) spawnEffect(mCfg->hiteffect, pos);
    }
};
/// An attack by the map itself: hits all units, and counts for no skill.
struct BulletSceneRound : DelayedArea {
    void hitArea() override {
        mSkillId = -1;
        forEachInCircle(pos, mRadius, GameConsts::sceneUnitMask, MaxHits,
                        [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect}); });
    }
};

/// A circle with a hole.
struct Bullet_Annular : BulletRound {
    float mMinRadius = 0;
    void onBegin(const BulletArgs& args) override {
        BulletRound::onBegin(args);
        mMinRadius = mCfg->radius2;
    }
    UpdateResult onUpdate(float) override {
        forEachInCircle(pos, mRadius, targetMask(mCampType), MaxHits, [&](LogicUnit& unit) {
            if (length(unit.transform().position() - pos) > mMinRadius) hit(unit, {Damage, HitEffect});
        });
        return UpdateResult::Finished;
    }
};

/// Kills normal monsters outright and takes a fraction of their max HP from elites. Bosses are immune.
struct BulletRoundQinPing : BulletRound {
    UpdateResult onUpdate(float) override {
        forEachInCircle(pos, mRadius, GameConsts::monsterMask, MaxHits, [&](LogicUnit& unit) {
            if (!unit.Die()) unit.HandleHitDie(mCfg->damagemult);
        });
        return UpdateResult::Finished;
    }
};

/// A circle that hits at once, and always only monsters. Fired at a position instead of a unit, it leaves out monsters whose
/// centre is outside.
struct Bullet_LockTargetArea : AreaBullet {
    void onBegin(const BulletArgs& args) override {
        AreaBullet::onBegin(args);
        forEachInCircle(pos, mRadius, GameConsts::monsterMask, MaxHits, [&](LogicUnit& unit) {
            const Vec3 offset = unit.transform().position() - pos;
            if (args.target || offset.x * offset.x + offset.z * offset.z <= mRadius * mRadius) hit(unit, {Damage, HitEffect});
        });
    }
    UpdateResult onUpdate(float) override { return UpdateResult::Finished; }
};

// ------------------------------------------------------------------ repeated hits

/// Hits in its first update and then every `interval` seconds.
struct Bullet_LongTimeRound : LastingArea {
    float mInterval = 0;
    void SetScale(float scale) override { resize(mRadius * scale, scale); }
    UpdateResult onUpdate(float dt) override {
        if (intervalElapsed(mInterval, dt, mCfg->interval)) pulse();
        return finishIf(countDown(mTime, dt) || mApply);
    }
    virtual void pulse() {
        if (hitArea() == 0) return;
        playAudio(0, pos);
        spawnEffect(mCfg->hiteffect, pos);
    }
    virtual int hitArea() { return hitCircle(mRadius, 10); }
};
/// Hits a rectangle whose centre is `pos`.
struct Bullet_LongTimeRect : Bullet_LongTimeRound {
    void onBegin(const BulletArgs&) override { placeArea(mDirect); }
    int hitArea() override { return hitRectangle(pos, 10); }
};
/// Hits a rectangle that begins at `pos`, for the first time after a delay.
struct Bullet_DelayLongTimeRect : Bullet_LongTimeRect {
    float mDelay = 0;
    Vec3 mCenter;
    void onBegin(const BulletArgs& args) override {
        Bullet_LongTimeRect::onBegin(args);
        mCenter = args.pos + mDirect * (mCfg->h / 2);
        mDelay = mCfg->delay;
    }
    UpdateResult onUpdate(float dt) override {
        if (delayElapsed(mDelay, dt)) return Bullet_LongTimeRound::onUpdate(dt);
        return finishIf(countDown(mTime, dt));
    }
    int hitArea() override { return hitRectangle(mCenter, 10); }
};
/// A trap. The first living unit in it triggers a hit on all units in it.
struct Bullet_TriggerBoom : Bullet_LongTimeRound {
    void pulse() override {
        forEachInCircle(pos, mRadius, targetMask(mCampType), 10, [&](LogicUnit& unit) {
            mApply |= !unit.Die();
            hit(unit);
        });
        if (mApply) spawnEffect(mCfg->hiteffect, pos);
    }
};

BattleClassBinding<AreaBullet, IBulletBase> area("AreaBullet", {
    FIELDS(AreaBullet, mRadius, mEffect),
    {"mEffectObj", property(+[](AreaBullet& self) { return self.mEffect ? &self.mEffect->object() : nullptr; })}});
BattleClassBinding<DelayedArea, AreaBullet> delayedArea("DelayedArea", {FIELDS(DelayedArea, mDelay)});

TypeBinding<BulletRound, AreaBullet> round(EBulletType::Round, "BulletRound");
TypeBinding<BulletBox> box(EBulletType::Rect, "BulletBox");
TypeBinding<Bullet_LineRay> lineRay(EBulletType::LineRay, "Bullet_LineRay");
TypeBinding<Bullet_BoxRay> boxRay(EBulletType::BoxRay, "Bullet_BoxRay", {FIELDS(Bullet_BoxRay, mLen, AddRayLen)});
TypeBinding<Bullet_MonsterRound, AreaBullet> monsterRound(EBulletType::MonsterBulletRound, "Bullet_MonsterRound");
TypeBinding<BulletSector, DelayedArea> sector(EBulletType::Sector, "BulletSector");
TypeBinding<BulletDelayRound, DelayedArea> delayRound(EBulletType::BulletDelayRound, "BulletDelayRound");
TypeBinding<BulletSceneRound, DelayedArea> sceneRound(EBulletType::BulletSceneRound, "BulletSceneRound");
TypeBinding<Bullet_Annular, AreaBullet> annular(EBulletType::Bullet_Annular, "Bullet_Annular", {
    FIELDS(Bullet_Annular, mMinRadius)});
TypeBinding<Bullet_BloodBomb, AreaBullet> bloodBomb(EBulletType::BulletBloodBomb, "Bullet_BloodBomb", {
    FIELDS(Bullet_BloodBomb, SetAttack)});
TypeBinding<BulletRoundQinPing, AreaBullet> qinPing(EBulletType::BulletRoundQinPing, "BulletRoundQinPing");
TypeBinding<Bullet_LockTargetArea, AreaBullet> lockTargetArea(EBulletType::LockTargetArea, "Bullet_LockTargetArea");
TypeBinding<Bullet_LongTimeRound, AreaBullet> longTimeRound(EBulletType::LongTimeRound, "Bullet_LongTimeRound", {
    FIELDS(Bullet_LongTimeRound, mInterval)});
TypeBinding<Bullet_LongTimeRect, Bullet_LongTimeRound> longTimeRect(EBulletType::Bullet_LongTimeRect, "Bullet_LongTimeRect");
TypeBinding<Bullet_DelayLongTimeRect, Bullet_LongTimeRound> delayLongTimeRect(
    EBulletType::Bullet_DelayLongTimeRect, "Bullet_DelayLongTimeRect", {
    FIELDS(Bullet_DelayLongTimeRect, mDelay, mCenter)});
TypeBinding<Bullet_TriggerBoom, Bullet_LongTimeRound> triggerBoom(EBulletType::Bullet_TriggerBoom, "Bullet_TriggerBoom");
}  // namespace
