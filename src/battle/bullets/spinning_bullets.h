#pragma once
#include "battle/bullets/bullet.h"

/// Turns about its centre, which its cast moves, until the cast ends it. Has no hit buff unless the cast sets one.
class SpinningBullet : public IBulletBase {
   public:
    float mAngle = 0, mAngleSpeed = 1;  ///< degrees; degrees per second
    void UpdatePos(Vec3 at);            ///< moves the model
    void SetApply() { mApply = true; }
    void SetAnimSpeed(float speed) override;
    void ApplyBullet(LogicUnit& target) override;
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Several parts in a ring. Its radius may grow and shrink, with a pause at both ends.
class RingBullet : public SpinningBullet {
   public:
    float mRadius = 0, mMinRadius = 0, mMaxRadius = 0;
    float mStayTime = 0;  ///< seconds until the pause ends
    void SetRadius(float radius);

   protected:
    void setRadiusRange(float radius, float maxRadius);  ///< sets the radius and the range in which it may change
    /// Places the parts, `angleStep` degrees apart.
    void arrange(class BulletChildrenRender& ring, int32_t count, float angleStep) const;
    void pulsateRadius(float dt, float speed, float pause);

   private:
    float mGrowthSign = 1;  // 1: grows, -1: shrinks
};
