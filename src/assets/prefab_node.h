#pragma once
#include <vector>

#include "platform/scene/object.h"

class Effect;

/// Base of everything in the scene that comes from a pool: it remembers of which model it is and gives itself back.
class PrefabNode : public Component {
   public:
    int32_t mModelId = 0;
    std::vector<Ref<Effect>> mParticles;  ///< what else stands still with it, beside its own motions and the clock of its look

    virtual void Init(int32_t modelId) { mModelId = modelId; }
    /// Gives the object back to its pool; one without a model ends.
    virtual void Release() { ReleaseByPreLoad(); }
    virtual void Dispose() { object().destroy(); }
    virtual void ReleaseByAnimator() {}
    virtual void Pause() { setPaused(true); }
    virtual void RePlay() { setPaused(false); }
    /// The plain way back, for one that nobody has used yet.
    void ReleaseByPreLoad();

   private:
    void setPaused(bool still) const;
};
