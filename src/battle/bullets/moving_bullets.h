#pragma once
#include "battle/bullets/bullet.h"

/// Flies straight on and hits what its model touches, until it has hit enough.
class BulletMoveLine : public IBulletBase {
   public:
    int32_t mPierceCount = 1;
    Run onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;
};

/// Grows with each unit that it pierces, and may set something off there.
class Bullet_MoveLineBoom : public BulletMoveLine {
   public:
    void AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack);
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    float mPierceAddAttack = 0;
};

/// Hits all that its model touches, perhaps with a buff, and sets something off where it ends.
class Bullet_Anim_Collider : public IBulletBase {
   public:
    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;
};

/// The bow of something thrown at a place, which it reaches after the time for the straight way. Without speed it is there at once.
class Lob {
   public:
    float mTime = 0;  ///< until it lands
    void aim(Vec3 from, Vec3 to, float speed);
    /// One step, and what is seen with it; true for the one that lands.
    bool fly(Vec3& pos, EffectItem* effect, float dt);

   private:
    Vec3 mVelocity;
};

/// Thrown at a place.
class ThrownBullet : public IBulletBase {
   protected:
    void begin(const BulletArgs& args) override;
    Lob mLob;
    Vec3 mTargetPos;
    Held<EffectItem> mEffect{*this};
};

/// Fixed to a unit, until its caster says that it is over.
class Bullet_BindUnit : public IBulletBase {
   public:
    void ShowRender(LogicUnit& unit) override;
    void ApplyBullet(LogicUnit& target) override;
    Run onUpdate(float) override { return over(mApply); }

   protected:
    void begin(const BulletArgs& args) override { playAudio(0, args.pos); }
};
