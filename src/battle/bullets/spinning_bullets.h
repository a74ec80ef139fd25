#pragma once
#include "battle/bullets/bullet.h"

/// Turns about its middle, where its cast keeps it, until that lets it go.
class SpinningBullet : public IBulletBase {
   public:
    float mAngle = 0, mAngleSpeed = 1;  ///< degrees, and so many a second
    void UpdatePos(Vec3 at);            ///< moves its model
    void SetApply() { mApply = true; }
    void SetAnimSpeed(float speed) override;
    void ApplyBullet(LogicUnit& target) override;
    UpdateResult onUpdate(float dt) override;

   protected:
    void onBegin(const BulletArgs& args) override;
};

/// Several in a ring, which may open and close, with a pause at either end.
class RingBullet : public SpinningBullet {
   public:
    float mRadius = 0, mMinRadius = 0, mMaxRadius = 0;
    float mStayTime = 0;  ///< it rests so long
    void SetRadius(float radius);

   protected:
    void setRadiusRange(float radius, float maxRadius);  ///< from one radius on up to another
    void arrange(class BulletChildrenRender& ring, int32_t count, float gap) const;  ///< its parts, so many degrees apart
    void pulsateRadius(float dt, float speed, float pause);

   private:
    float mGrowthSign = 1;  // out or in
};
