#pragma once
#include "battle/map/map_item.h"
#include "platform/coroutine.h"

/// The model of an item that lies on the ground.
class PropItem : public MapItem {
   public:
    virtual void PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim);
    virtual void StopAnim() {}
};

/// The model of an item that can fly to its position in an arc.
class PropAnimItem : public PropItem {
   public:
    float mMaxTime = 1;  ///< seconds
    void PlayInitAnim(Vec3 sPos, Vec3 tPos, bool anim) override;
    void StopAnim() override { stopCoroutines(*this); }

   private:
    Coroutine fly(Vec3 from, Vec3 to);
};
