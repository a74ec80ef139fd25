#pragma once
#include "battle/bullets/bullet.h"
#include "config/tables/bullets.h"

/// Strikes an area of the ground, with something to be seen there.
class AreaBullet : public IBulletBase {
   public:
    float mRadius = 1;
    Lease<EffectItem> mEffect;  ///< ends by itself, unless somebody ends it

   protected:
    void begin(const BulletArgs&) override { appear({0, 0, 1}); }
    void appear(Vec3 facing);
    void resize(float radius, float scale);
    /// Only the hero's hits show.
    bool hitOpponent(LogicUnit& unit) { return mCampType == EUnitType::Hero ? hit(unit, {Damage, HitEffect}) : hit(unit); }

    static constexpr size_t Hits = 100;
};

/// One that strikes once, after its row's delay.
class DelayedArea : public AreaBullet {
   public:
    float mDelay = 0;
    Run onUpdate(float dt) final;

   protected:
    void begin(const BulletArgs&) final;
    virtual void announce() { appear({0, 0, 1}); }  ///< what is seen and heard before it strikes
    virtual void strike() = 0;
};

/// One that takes away what is seen of it when it is over.
class LastingArea : public AreaBullet {
   protected:
    void end() override;
};

/// A circle that strikes once.
class BulletRound : public AreaBullet {
   public:
    void SetScale(float scale) override { resize(mCfg->radius * scale, scale); }
    Run onUpdate(float dt) override;
};

/// Blood that bursts out: it is worth what was stolen, neither more nor less.
class Bullet_BloodBomb : public BulletRound {
   public:
    void SetAttack(int32_t attack);

   protected:
    void begin(const BulletArgs& args) override;
};

/// A strip from its point forward.
class Bullet_BoxRay : public AreaBullet {
   public:
    float mLen = 0;
    void AddRayLen(float length) { mLen += length; }
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;
};
