#pragma once
#include "battle/bullets/bullet.h"
#include "config/tables/bullets.h"

/// Base of bullets that hit an area on the ground and show an effect there.
class AreaBullet : public IBulletBase {
   public:
    float mRadius = 1;
    PooledRef<EffectItem> mEffect;  ///< expires by itself; `LastingArea` releases it earlier

   protected:
    void onBegin(const BulletArgs&) override { placeArea({0, 0, 1}); }
    /// Sets `mRadius`, puts the area on the ground, shows its effect and plays its sound.
    void placeArea(Vec3 facing);
    void resize(float radius, float scale);
    /// Hits a unit and returns whether the damage was critical. Only the hero's bullets show their hit effect.
    bool hitTarget(LogicUnit& unit) { return mCampType == EUnitType::Hero ? hit(unit, {Damage, HitEffect}) : hit(unit); }

    static constexpr size_t MaxHits = 100;
};

/// Hits once, after the `delay` in its row.
class DelayedArea : public AreaBullet {
   public:
    float mDelay = 0;
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs&) final;
    virtual void showTelegraph() { placeArea({0, 0, 1}); }  ///< shows the effect and plays the sound that announce the hit
    virtual void hitArea() = 0;
};

/// An area that exists for a while. Its effect ends with it.
class LastingArea : public AreaBullet {
   protected:
    void onEnd() override;
};

/// Hits a circle once.
class BulletRound : public AreaBullet {
   public:
    void SetScale(float scale) override { resize(mCfg->radius * scale, scale); }
    UpdateResult onUpdate(float dt) override;
};

/// An explosion of blood. Its damage follows from the HP that the hero has stolen; it has no critical hits.
class Bullet_BloodBomb : public BulletRound {
   public:
    void SetAttack(int32_t attack);

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Hits a rectangle that begins at `pos` and lies along `mDirect`.
class Bullet_BoxRay : public AreaBullet {
   public:
    float mLen = 0;
    void AddRayLen(float length) { mLen += length; }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
