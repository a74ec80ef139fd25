#pragma once
#include "battle/map/map_item.h"
#include "platform/coroutine.h"

/// The look of something that lies on the ground.
class PropItem : public MapItem {
   public:
    virtual void PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim);
    virtual void StopAnim() {}
};

/// One that can fly there in a bow.
class PropAnimItem : public PropItem {
   public:
    float mMaxTime = 1;  ///< of the flight
    void PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim) override;
    void StopAnim() override { stopCoroutines(*this); }

   private:
    Coroutine fly(Vec3 from, Vec3 to);
};
