#pragma once
#include "battle/bullets/bullet.h"

/// Flies straight on and hits what its model touches, until it has hit enough.
class BulletMoveLine : public IBulletBase {
   public:
    int32_t mPierceCount = 1;  ///< so many more hits
    UpdateResult onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    virtual void strike(LogicUnit& target) { hit(target, {Damage, FollowUpHere, HitEffect, HitBuff}); }
};

/// Grows with each unit that it pierces, and may set something off there.
class Bullet_MoveLineBoom : public BulletMoveLine {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    float mPierceAddAttack = 0;
    void AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack);

   protected:
    void onBegin(const BulletArgs& args) override;
    void strike(LogicUnit& target) override;
};

/// Hits all that its model touches, perhaps with a buff, and sets something off where it ends.
class Bullet_Anim_Collider : public IBulletBase {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Swings off in a loop that ends straight above its beginning, and goes for somebody from there.
class RisingBullet : public IBulletBase {
   public:
    Vec3 mTargetPos;
    float mBesierTime = 0;  ///< on the loop
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs& args) override;
    void rise();
    virtual void dive(float dt) = 0;  ///< one step after the loop

   private:
    void climb(float dt);
    Besier3C mBesier;
    bool mRises = true;
};

/// The bow of something thrown at a place, which it reaches after the time for the straight way. Without speed it is there at once.
class ProjectileArc {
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
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    Vec3 mTargetPos;
    OwningPooledRef<EffectItem> mEffect{*this};

   protected:
    void onBegin(const BulletArgs& args) override;
    ProjectileArc mArc;
};

/// Lives until whoever fired it says that it is over.
class CastBoundBullet : public IBulletBase {
   public:
    void SetBulletApplyed() override { mApply = true; }
    UpdateResult onUpdate(float) override { return finishIf(mApply); }
};

/// Fixed to a unit.
class Bullet_BindUnit : public CastBoundBullet {
   public:
    void ShowRender(LogicUnit& unit) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void onBegin(const BulletArgs& args) override { playAudio(0, args.pos); }
};
