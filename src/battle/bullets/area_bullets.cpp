// Bullets that strike an area of the ground, once or again and again.
#include "battle/bullets/bullet.h"
#include "battle/strike.h"

namespace {
constexpr auto Hits = 100;

/// A bullet with something to be seen where it strikes; a lasting one takes it away with itself.
class AreaBullet : public IBulletBase {
   public:
    void SetScale(float scale) override {
        mRadius *= scale;
        if (mEffect) mEffect->transform().setLocalScale({scale, scale, scale});
    }

   protected:
    void begin(const BulletArgs&) override { appear(Forward); }
    void appear(Vec3 facing) {
        mRadius = mCfg->radius;
        playAudio(0, pos);
        mEffect = showOnMap(mCfg->effectId, pos, facing);
    }
    float mRadius = 1;
    Lease<EffectItem> mEffect;
};

// ------------------------------------------------------------------ once

/// A circle.
struct BulletRound : AreaBullet {
    Run onUpdate(float) override {
        strikeRound(mRadius, Hits, {Damage, HitEffect});
        return Run::Over;
    }
};

/// A rectangle along its direction, with one effect for all it hits.
struct BulletBox : IBulletBase {
    Run onUpdate(float) override {
        playAudio(0, pos);
        if (strikeRect(pos, 50) > 0) showOnMap(mCfg->hiteffect, pos);
        return Run::Over;
    }
};

/// A strip from its point forward.
struct Bullet_BoxRay : AreaBullet {
    void begin(const BulletArgs&) override { appear(mDirect); }
    Run onUpdate(float) override {
        const Vec3 middle = pos + mDirect * (mCfg->h / 2);
        mCampType == EUnitType::Hero ? strikeRect(middle, 50, {Damage, HitEffect}) : strikeRect(middle, 50);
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

/// A part of a circle, after a delay.
struct BulletSector : AreaBullet {
    float mDelay = 0;
    void begin(const BulletArgs&) override {
        appear(mDirect);
        mDelay = mCfg->delay;
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt)) return Run::On;
        inSector(pos, mRadius, mDirect, static_cast<float>(mCfg->angle), maskOf(mCampType), Hits,
                 [&](LogicUnit& unit) { mCampType == EUnitType::Hero ? hit(unit, {Damage, HitEffect}) : hit(unit); });
        return Run::Over;
    }
};

/// A circle, after a delay.
struct BulletDelayRound : AreaBullet {
    float mDelay = 0;
    void begin(const BulletArgs& args) override {
        AreaBullet::begin(args);
        mDelay = mCfg->delay;
    }
    Run onUpdate(float dt) override {
        if (!waited(mDelay, dt)) return Run::On;
        if (strikeRound(mRadius, Hits) > 0) showOnMap(mCfg->hiteffect, pos);
        return Run::Over;
    }
};

/// A circle with a hole.
struct Bullet_Annular : AreaBullet {
    Run onUpdate(float) override {
        inRound(pos, mRadius, maskOf(mCampType), Hits, [&](LogicUnit& unit) {
            if (length(unit.transform().position() - pos) > mCfg->radius2) hit(unit, {Damage, HitEffect});
        });
        return Run::Over;
    }
};

// ------------------------------------------------------------------ as long as they last

/// Strikes with its first step, then every `interval`.
struct Bullet_LongTimeRound : AreaBullet {
    float mInterval = 0;
    void begin(const BulletArgs&) override {
        appear(Forward);
        mInterval = 0;
    }
    Run onUpdate(float dt) override {
        if (due(mInterval, dt, mCfg->interval) && strike() > 0) {
            playAudio(0, pos);
            showOnMap(mCfg->hiteffect, pos);
        }
        return runs((mTime -= dt) > 0);
    }
    void end() override {
        if (mEffect) mEffect->Release();
    }
    virtual int strike() { return strikeRound(mRadius, 10); }
};
struct Bullet_LongTimeRect : Bullet_LongTimeRound {
    void begin(const BulletArgs&) override {
        appear(mDirect);
        mInterval = 0;
    }
    int strike() override { return strikeRect(pos, 10); }
};
/// Reaches forward from its point, and begins after a delay.
struct Bullet_DelayLongTimeRect : Bullet_LongTimeRect {
    float mDelay = 0;
    Vec3 mCenter;
    void begin(const BulletArgs& args) override {
        pos.y = 0;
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

Known<IBulletBase, BulletRound> round(EBulletType::Round);
Known<IBulletBase, BulletBox> box(EBulletType::Rect);
Known<IBulletBase, Bullet_BoxRay> boxRay(EBulletType::BoxRay);
Known<IBulletBase, Bullet_MonsterRound> monsterRound(EBulletType::MonsterBulletRound);
Known<IBulletBase, BulletSector> sector(EBulletType::Sector);
Known<IBulletBase, BulletDelayRound> delayRound(EBulletType::BulletDelayRound);
Known<IBulletBase, Bullet_Annular> annular(EBulletType::Bullet_Annular);
Known<IBulletBase, Bullet_LongTimeRound> longTimeRound(EBulletType::LongTimeRound);
Known<IBulletBase, Bullet_LongTimeRect> longTimeRect(EBulletType::Bullet_LongTimeRect);
Known<IBulletBase, Bullet_DelayLongTimeRect> delayLongTimeRect(EBulletType::Bullet_DelayLongTimeRect);
}  // namespace
