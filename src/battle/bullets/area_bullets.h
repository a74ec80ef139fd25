#pragma once
#include "battle/bullets/bullet.h"
#include "config/tables/bullets.h"

/// Strikes an area of the ground, with something to be seen there.
class AreaBullet : public IBulletBase {
   public:
    float mRadius = 1;
    PooledRef<EffectItem> mEffect;  ///< ends by itself, unless somebody ends it

   protected:
    void onBegin(const BulletArgs&) override { showAreaEffect({0, 0, 1}); }
    void showAreaEffect(Vec3 facing);
    void resize(float radius, float scale);
    /// Only the hero's hits show.
    bool hitTarget(LogicUnit& unit) { return mCampType == EUnitType::Hero ? hit(unit, {Damage, HitEffect}) : hit(unit); }

    static constexpr size_t Hits = 100;
};

/// One that strikes once, after its row's delay.
class DelayedArea : public AreaBullet {
   public:
    float mDelay = 0;
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs&) final;
    virtual void showTelegraph() { showAreaEffect({0, 0, 1}); }  ///< what is seen and heard before it strikes
    virtual void strike() = 0;
};

/// One that takes away what is seen of it when it is over.
class LastingArea : public AreaBullet {
   protected:
    void onEnd() override;
};

/// A circle that strikes once.
class BulletRound : public AreaBullet {
   public:
    void SetScale(float scale) override { resize(mCfg->radius * scale, scale); }
    UpdateResult onUpdate(float dt) override;
};

/// Blood that bursts out: it is worth what was stolen, neither more nor less.
class Bullet_BloodBomb : public BulletRound {
   public:
    void SetAttack(int32_t attack);

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A strip from its point forward.
class Bullet_BoxRay : public AreaBullet {
   public:
    float mLen = 0;
    void AddRayLen(float length) { mLen += length; }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};
