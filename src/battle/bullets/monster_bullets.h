#pragma once
#include "battle/bullets/moving_bullets.h"
#include "battle/bullets/spinning_bullets.h"

/// Goes about on the ground and turns back before walls.
struct RoamingPath {
    Vec3 direct;
    float turnDelay = 0;  ///< once, into any direction; 0 is never
    float checkTime = 0;   ///< until it looks ahead the next time
    /// Gives the next place. It looks as far ahead as `room` and a second's way.
    Vec3 advance(Vec3 pos, float speed, float room, float dt);
};

// ------------------------------------------------------------------ that their model touches

/// Goes about until its time is over, and hurts whom it touches.
class RoamingBullet : public IBulletBase {
   public:
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;

   private:
    RoamingPath mPath;
};

/// A weapon gone wild, which throws others all around.
class Bullet_WuQiLuanWu : public RoamingBullet {
   public:
    static constexpr BulletRule fires[]{Aim::Ahead};
    float mMaxTriggerInterval = 0, mTriggerInterval = 0, mStartAngle = 0;
    int32_t mCount = 0;
    void SetTriggerBullet(float triggerInterval, int32_t count);
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A loose band, as long as its monster lives.
class Bullet_BengDaiLingYu : public RoamingBullet {
   public:
    PooledRef<LogicUnit> mMonster;
    void SetUnit(LogicUnit& monster) { mMonster = &monster; }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A monster's body, as long as its cast lasts.
class Bullet_BodyAttack : public CastBoundBullet {
   public:
    static constexpr Aim requiredAim = Aim::AtUnit;
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect, HitBuff}); }

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// A weapon that its cast whirls around the monster.
class Bullet_WuQiHuiXuan : public SpinningBullet {};

/// Flames that circle a unit, further out and nearer again, until it dies or their time is over.
class Bullet_JingLingGuiHuo : public RingBullet {
   public:
    PooledRef<LogicUnit> mUnit;
    void SetExtraData(LogicUnit& unit, int32_t count);
    void BindTarget(LogicUnit* unit) override { mUnit = unit; }
    UpdateResult onUpdate(float dt) override;
};

/// Flies straight to a place and explodes there. On its way it hurts whom it touches.
class Bullet_BaoZhaDan : public IBulletBase {
   public:
    static constexpr Aim requiredAim = Aim::AtPosition;
    static constexpr BulletRule fires[]{Aim::Ahead};
    Vec3 mTargetPos;
    float landingDelay() const { return mTime; }
    void ApplyBullet(LogicUnit& target) override { hit(target, {Damage, HitEffect}); }
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

// ------------------------------------------------------------------ beams

/// A beam on the ground. It turns, and hurts again and again whoever is in it.
class Beam : public IBulletBase {
   public:
    OwningPooledRef<EffectItem> mEffect{*this};
    float mAngle = 0, mInterval = 0;  ///< degrees; until it hurts the next time
    void SetTrigger(const std::string& name);

   protected:
    void onBegin(const BulletArgs& args) override;
    void turn(float degrees);
    void moveTo(Vec3 at);
};

/// Its cast moves it, until that is over.
class Bullet_LightDanMu : public Beam {
   public:
    void SetApply() { mApply = true; }
    /// Turns it around a place, outward from there.
    void CalacePos(Vec3 center, float radius, float angleChange);
    UpdateResult onUpdate(float dt) override;
};

/// Turns about its middle. Its cast carries it and then lets it roam; it ends with its monster.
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

/// Ends all stones that wait for this: they burst, or just go.
void endShiSuns(bool burst);
