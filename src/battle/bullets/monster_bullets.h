#pragma once
#include "battle/bullets/bullet.h"

/// Goes about on the ground and turns back before walls.
struct Roaming {
    Vec3 direct;
    float turnsAfter = 0;  ///< once, into any direction; 0 is never
    float checkTime = 0;   ///< until it looks ahead the next time
    /// Gives the next place. It looks as far ahead as `room` and a second's way.
    Vec3 step(Vec3 pos, float speed, float room, float dt);
};

/// A weapon gone wild, which throws others all around.
class Bullet_WuQiLuanWu : public IBulletBase {
   public:
    void SetTriggerBullet(float triggerInterval, int32_t count) { mMaxTriggerInterval = triggerInterval, mCount = count; }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    void throwRing();
    Roaming mWay;
    float mMaxTriggerInterval = 0, mTriggerInterval = 0, mStartAngle = 0;
    int32_t mCount = 0;
};

/// A beam that turns about its middle. Its cast carries it and then lets it roam; it ends with its monster.
class Bullet_CrossLight : public IBulletBase {
   public:
    void SetUnit(LogicUnit& monster) { mMonster = &monster; }
    void SetPos(Vec3 at);
    void SetAutoMove();
    Run onUpdate(float dt) override;

   protected:
    void begin(const BulletArgs& args) override;

   private:
    Lease<LogicUnit> mMonster;
    Held<EffectItem> mEffect{*this};
    Roaming mWay;
    float mInterval = 0, mAngle = 0;
    bool mAuto = false;
};
