#pragma once
#include "battle/bullets/bullet.h"

/// Flies straight on and hits the units that its model touches, until it has pierced enough of them.
class BulletMoveLine : public IBulletBase {
   public:
    int32_t mPierceCount = 1;  ///< number of remaining hits
    UpdateResult onUpdate(float dt) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void onBegin(const BulletArgs& args) override;
    virtual void applyHit(LogicUnit& target) { hit(target, {Damage, FollowUpHere, HitEffect, HitBuff}); }
};

/// Gets stronger with each unit that it pierces, and triggers a bullet there.
class Bullet_MoveLineBoom : public BulletMoveLine {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mPierceAddAttack = 0;
    void AddPierceAttackMult(int32_t pierceCount, float pierceAddAttack);

   protected:
    void onBegin(const BulletArgs& args) override;
    void applyHit(LogicUnit& target) override;
};

/// Hits all units that its model touches, and triggers a bullet where it ends. Has no hit buff unless the cast sets one.
class Bullet_Anim_Collider : public IBulletBase {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    void SetLeiLanAddedTime(float time) override { mTime += time; }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Flies a loop that ends above its start, and from there at its target.
class RisingBullet : public IBulletBase {
   public:
    Vec3 mTargetPos;
    float mBesierTime = 0;  ///< seconds since the loop began
    UpdateResult onUpdate(float dt) final;

   protected:
    void onBegin(const BulletArgs& args) override;
    void rise();
    virtual void dive(float dt) = 0;  ///< called in each update after the loop

   private:
    void climb(float dt);
    Besier3C mBesier;
    bool mRises = true;
};

/// The arc of an object thrown at a position. The flight takes as long as a straight one. Without speed there is no flight:
/// `mTime` is 0, and `fly` does nothing.
class ProjectileArc {
   public:
    float mTime = 0;  ///< seconds until it lands
    void aim(Vec3 from, Vec3 to, float speed);
    /// Moves the object and its effect. Returns true in the update in which it lands.
    bool fly(Vec3& pos, EffectItem* effect, float dt);

   private:
    Vec3 mVelocity;
};

/// Base of bullets thrown at a position.
class ThrownBullet : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    Vec3 mTargetPos;
    OwningPooledRef<EffectItem> mEffect{*this};

   protected:
    void onBegin(const BulletArgs& args) override;
    void launch(const BulletArgs& args);  ///< starts the flight without the sound
    ProjectileArc mArc;
};

/// Lives until its cast calls `SetBulletApplyed`.
class CastBoundBullet : public IBulletBase {
   public:
    void SetBulletApplyed() override { mApply = true; }
    UpdateResult onUpdate(float) override { return finishIf(mApply); }
};

/// Attached to a unit.
class Bullet_BindUnit : public CastBoundBullet {
   public:
    void ShowRender(LogicUnit& unit) override;
    void ApplyBullet(LogicUnit& target) override;

   protected:
    void onBegin(const BulletArgs& args) override { playAudio(0, args.pos); }
};
