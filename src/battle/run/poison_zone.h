#pragma once
#include "platform/ref.h"

struct MapPoisonousCfgItem;

/// The poison in a boss area. The hero is safe in a square around the centre, which shrinks from stage to stage.
class PoisonousHandle : public Object {
   public:
    RecordPtr<MapPoisonousCfgItem> mCfg;  ///< null: there is no poison
    int32_t mPoisonousIndex = 0;          ///< the current stage
    float mTime = 0, mRadius = 0;         ///< seconds until the next stage; half the side of the safe square

    void InitPoisonous(int32_t id);  ///< disables the poison if there is no such row
    void UpdatePoisonous(float dt);
    void Clear() { mCfg.reset(); }

   private:
    void startStage(int32_t stage);
    void checkHurt() const;
    float mInterval = 0;
    bool mPlayEffect = false;  ///< the effect of the next stage is already shown
};
