#pragma once
#include <memory>

#include "platform/ref.h"

struct MapPoisonousCfgItem;

/// The poison that closes in on a boss's place. Inside a square around its middle the hero is safe, and the square shrinks
/// from stage to stage.
class PoisonousHandle : public Object {
   public:
    RecordPtr<MapPoisonousCfgItem> mCfg;  ///< none: it is off
    int32_t mPoisonousIndex = 0;     ///< the stage
    float mTime = 0, mRadius = 0;    ///< how long it lasts; half a side of the square

    void InitPoisonous(int32_t id);  ///< without such a row there is no poison
    void UpdatePoisonous(float dt);
    void Clear() { mCfg.reset(); }

   private:
    void startStage(int32_t stage);
    void checkHurt() const;
    float mInterval = 0;
    bool mPlayEffect = false;  ///< the next stage is to be seen already
};
