#pragma once
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/spinning_bullets.h"

/// Random movement on the ground, which turns back at walls.
struct RoamingPath {
    Vec3 direction;
    float turnDelay = 0;  ///< seconds until it turns once, in any direction; 0: never
    float checkTime = 0;  ///< seconds until the next check for walls
    /// Returns the next position. Checks for walls as far ahead as `radius` plus the distance covered in a second.
    Vec3 advance(Vec3 pos, float speed, float radius, float dt);
};

// ------------------------------------------------------------------ hits by touch

/// Moves around randomly and hits units that it touches.
class RoamingBullet : public IBulletBase {
   public:
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    RoamingPath mPath;
};

/// A weapon out of control, which fires bullets all around.
class Bullet_WuQiLuanWu : public RoamingBullet {
   public:
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    float mMaxTriggerInterval = 0, mTriggerInterval = 0, mStartAngle = 0;
    int32_t mCount = 0;
    void SetTriggerBullet(float triggerInterval, int32_t count);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A loose bandage. Ends when its monster dies.
class Bullet_BengDaiLingYu : public RoamingBullet {
   public:
    PooledRef<LogicUnit> mMonster;
    void SetUnit(LogicUnit& monster) { mMonster = &monster; }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// The body of a monster, which hits by touch while its cast lasts.
class Bullet_BodyAttack : public CastBoundBullet {
   public:
    static constexpr Aim requiredAim = Aim::AtUnit;
    PooledRef<LogicUnit> mUnit;
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A weapon that its cast whirls around the monster.
class Bullet_WuQiHuiXuan : public SpinningBullet {};

/// Flames that circle a unit at a changing distance, until the unit dies or their time is over.
class Bullet_JingLingGuiHuo : public RingBullet {
   public:
    PooledRef<LogicUnit> mUnit;
    void SetExtraData(LogicUnit& unit, int32_t count);
    void BindTarget(LogicUnit* unit) override { mUnit = unit; }
    UpdateResult onUpdate(float dt) override;
};

/// Flies straight to a position and explodes there. Hits units that it touches on the way.
class Bullet_BaoZhaDan : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule bulletRules[]{Aim::Ahead};
    Vec3 mTargetPos;
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

// ------------------------------------------------------------------ beams

/// A beam on the ground, which turns and hits the units in it at intervals.
class Beam : public IBulletBase {
   public:
    OwningPooledRef<EffectItem> mEffect{*this};
    float mAngle = 0, mInterval = 0;  ///< degrees; seconds until the next hit
    void SetTrigger(const std::string& name);

   protected:
    void onBegin(const BulletArgs& args) override;
    void turn(float degrees);
    void moveTo(Vec3 at);
};

/// A beam that its cast moves and ends.
class Bullet_LightDanMu : public Beam {
   public:
    void SetApply() { mApply = true; }
    /// Turns the beam by this many degrees around a centre, from which it points outward.
    void CalacePos(Vec3 center, float radius, float angleChange);
    UpdateResult onUpdate(float dt) override;
};

/// A beam that turns about its centre. Its cast moves it, and later lets it move randomly. Ends when its monster dies.
class Bullet_CrossLight : public Beam {
   public:
    PooledRef<LogicUnit> mMonster;
    bool mAuto = false;
    void SetUnit(LogicUnit& monster) { mMonster = &monster; }
    void SetPos(Vec3 at) { moveTo(at); }
    void SetAutoMove();
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    RoamingPath mPath;
};

// ------------------------------------------------------------------ stalagmites

/// Ends all stalagmites that wait for this: they burst or just disappear. Defined in `monster_area_bullets.cpp`.
void endShiSuns(bool burst);
