// Bullets that strike an area of the ground, once or again and again.
#include "battle/bullets/area_bullets.h"

#include "battle/bullets/kinds.h"
#include "battle/define.h"
#include "battle/strike.h"
#include "config/tables/bullets.h"

/// It lies on the ground, from whatever height it was fired.
void AreaBullet::appear(Vec3 facing) {
    pos.y = 0;
    mRadius = mCfg->radius;
    playAudio(0, pos);
    mEffect = showOnMap(mCfg->effectId, pos, facing);
}
void AreaBullet::resize(float radius, float scale) {
    mRadius = radius;
    if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
}

void DelayedArea::begin(const BulletArgs&) {
    mDelay = mCfg->delay;
    announce();
}
Run DelayedArea::onUpdate(float dt) {
    if (!waited(mDelay, dt)) return Run::On;
    strike();
    return Run::Over;
}

void LastingArea::end() {
    if (mEffect) mEffect->Release();
}

// ------------------------------------------------------------------ once

Run BulletRound::onUpdate(float) {
    strikeRound(mRadius, Hits, {Damage, HitEffect});
    return Run::Over;
}

void Bullet_BloodBomb::begin(const BulletArgs& args) {
    BulletRound::begin(args);
    mCrit = 0;
}
void Bullet_BloodBomb::SetAttack(int32_t attack) { mAttack = part(mCfg->damagemult, attack); }

void Bullet_BoxRay::begin(const BulletArgs&) {
    mLen = mCfg->h;
    showOnMap(mCfg->effectId, pos, mDirect);
}
Run Bullet_BoxRay::onUpdate(float) {
    const Vec3 middle = pos + mDirect * (mLen / 2);
    playAudio(0, middle);
    inRect(middle, mDirect, mCfg->w, mLen, maskOf(mCampType), 50, [&](LogicUnit& unit) { hitOpponent(unit); });
    return Run::Over;
}

namespace {
/// A rectangle along its direction, with one effect for all it hits.
struct BulletBox : IBulletBase {
    Run onUpdate(float) override {
        playAudio(0, pos);
        if (strikeRect(pos, 50) > 0) showOnMap(mCfg->hiteffect, pos);
        return Run::Over;
    }
};

/// All on a line from its point, over whose heads it may go. On the ground it is looked for half a metre above it, where everybody
/// has some width.
struct Bullet_LineRay : AreaBullet {
    void begin(const BulletArgs&) override { playAudio(0, pos); }
    Run onUpdate(float) override {
        std::array<Hit, 50> hits;
        const int count = rayCast({pos.x, std::max(pos.y, 0.5f), pos.z}, mDirect, mCfg->h, maskOf(mCampType), hits);
        area::each(std::span(hits).first(size_t(count)), [&](LogicUnit& unit) { hitOpponent(unit); });
        return Run::Over;
    }
};

/// A monster's blow on the ground.
struct Bullet_MonsterRound : AreaBullet {
    Run onUpdate(float) override {
        strikeRound(mRadius, Hits, {Damage, HitEffect, HitBuff});
        return Run::Over;
    }
};

/// A part of a circle.
struct BulletSector : DelayedArea {
    void announce() override { appear(mDirect); }
    void strike() override {
        inSector(pos, mRadius, mDirect, static_cast<float>(mCfg->angle), maskOf(mCampType), Hits,
                 [&](LogicUnit& unit) { hitOpponent(unit); });
    }
};

struct BulletDelayRound : DelayedArea {
    void strike() override {
        if (strikeRound(mRadius, Hits) > 0) showOnMap(mCfg->hiteffect, pos);
    }
};
/// What the realm itself throws: it hurts everybody, and is nobody's skill.
struct BulletSceneRound : DelayedArea {
    void strike() override {
        mSkillId = -1;
        inRound(pos, mRadius, GameConsts::sceneUnitMask, Hits, [&](LogicUnit& unit) { hit(unit, {Damage, HitEffect}); });
    }
};

/// A circle with a hole.
struct Bullet_Annular : BulletRound {
    Run onUpdate(float) override {
        inRound(pos, mRadius, maskOf(mCampType), Hits, [&](LogicUnit& unit) {
            if (length(unit.transform().position() - pos) > mCfg->radius2) hit(unit, {Damage, HitEffect});
        });
        return Run::Over;
    }
};

/// Fells ordinary monsters, whatever they have left, and takes from elites a share of all that they can have.
struct BulletRoundQinPing : BulletRound {
    Run onUpdate(float) override {
        inRound(pos, mRadius, GameConsts::monsterMask, Hits, [&](LogicUnit& unit) {
            if (!unit.Die()) unit.HandleHitDie(mCfg->damagemult);
        });
        return Run::Over;
    }
};

/// A circle that strikes at once and hurts only monsters, whoever fires it. Around a place, not around a unit, it leaves out
/// those who merely reach in.
struct Bullet_LockTargetArea : AreaBullet {
    void begin(const BulletArgs& args) override {
        AreaBullet::begin(args);
        inRound(pos, mRadius, GameConsts::monsterMask, Hits, [&](LogicUnit& unit) {
            const Vec3 way = unit.transform().position() - pos;
            if (args.target || way.x * way.x + way.z * way.z <= mRadius * mRadius) hit(unit, {Damage, HitEffect});
        });
    }
    Run onUpdate(float) override { return Run::Over; }
};

// ------------------------------------------------------------------ as long as they last

/// Strikes with its first step, then every `interval`.
struct Bullet_LongTimeRound : LastingArea {
    float mInterval = 0;
    void SetScale(float scale) override { resize(mRadius * scale, scale); }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval)) pulse();
        return runs((mTime -= dt) > 0 && !mApply);
    }
    virtual void pulse() {
        if (strike() == 0) return;
        playAudio(0, pos);
        showOnMap(mCfg->hiteffect, pos);
    }
    virtual int strike() { return strikeRound(mRadius, 10); }
};
struct Bullet_LongTimeRect : Bullet_LongTimeRound {
    void begin(const BulletArgs&) override { appear(mDirect); }
    int strike() override { return strikeRect(pos, 10); }
};
/// Reaches forward from its point, and begins after a delay.
struct Bullet_DelayLongTimeRect : Bullet_LongTimeRect {
    float mDelay = 0;
    Vec3 mCenter;
    void begin(const BulletArgs& args) override {
        Bullet_LongTimeRect::begin(args);
        mCenter = args.pos + mDirect * (mCfg->h / 2);
        mDelay = mCfg->delay;
    }
    Run onUpdate(float dt) override {
        if (waited(mDelay, dt)) return Bullet_LongTimeRound::onUpdate(dt);
        return runs((mTime -= dt) > 0);
    }
    int strike() override { return strikeRect(mCenter, 10); }
};
/// A trap: the first who comes sets it off, for all who are there.
struct Bullet_TriggerBoom : Bullet_LongTimeRound {
    void pulse() override {
        inRound(pos, mRadius, maskOf(mCampType), 10, [&](LogicUnit& unit) {
            mApply |= !unit.Die();
            hit(unit);
        });
        if (mApply) showOnMap(mCfg->hiteffect, pos);
    }
};

DefineOfBattle<AreaBullet, IBulletBase> area("AreaBullet", {
    FIELDS(AreaBullet, mRadius, mEffect),
    {"mEffectObj", getter(+[](AreaBullet& self) { return self.mEffect ? &self.mEffect->object() : nullptr; })}});
DefineOfBattle<DelayedArea, AreaBullet> delayedArea("DelayedArea", {FIELDS(DelayedArea, mDelay)});

Kind<BulletRound, AreaBullet> round(EBulletType::Round, "BulletRound");
Kind<BulletBox> box(EBulletType::Rect, "BulletBox");
Kind<Bullet_LineRay> lineRay(EBulletType::LineRay, "Bullet_LineRay");
Kind<Bullet_BoxRay> boxRay(EBulletType::BoxRay, "Bullet_BoxRay", {FIELDS(Bullet_BoxRay, mLen, AddRayLen)});
Kind<Bullet_MonsterRound, AreaBullet> monsterRound(EBulletType::MonsterBulletRound, "Bullet_MonsterRound");
Kind<BulletSector, DelayedArea> sector(EBulletType::Sector, "BulletSector");
Kind<BulletDelayRound, DelayedArea> delayRound(EBulletType::BulletDelayRound, "BulletDelayRound");
Kind<BulletSceneRound, DelayedArea> sceneRound(EBulletType::BulletSceneRound, "BulletSceneRound");
Kind<Bullet_Annular, AreaBullet> annular(EBulletType::Bullet_Annular, "Bullet_Annular");
Kind<Bullet_BloodBomb, AreaBullet> bloodBomb(EBulletType::BulletBloodBomb, "Bullet_BloodBomb", {FIELDS(Bullet_BloodBomb, SetAttack)});
Kind<BulletRoundQinPing, AreaBullet> qinPing(EBulletType::BulletRoundQinPing, "BulletRoundQinPing");
Kind<Bullet_LockTargetArea, AreaBullet> lockTargetArea(EBulletType::LockTargetArea, "Bullet_LockTargetArea");
Kind<Bullet_LongTimeRound, AreaBullet> longTimeRound(EBulletType::LongTimeRound, "Bullet_LongTimeRound", {
    FIELDS(Bullet_LongTimeRound, mInterval)});
Kind<Bullet_LongTimeRect, Bullet_LongTimeRound> longTimeRect(EBulletType::Bullet_LongTimeRect, "Bullet_LongTimeRect");
Kind<Bullet_DelayLongTimeRect, Bullet_LongTimeRound> delayLongTimeRect(EBulletType::Bullet_DelayLongTimeRect, "Bullet_DelayLongTimeRect", {
    FIELDS(Bullet_DelayLongTimeRect, mDelay, mCenter)});
Kind<Bullet_TriggerBoom, Bullet_LongTimeRound> triggerBoom(EBulletType::Bullet_TriggerBoom, "Bullet_TriggerBoom");
}  // namespace
