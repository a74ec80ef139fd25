#pragma once
#include <vector>

#include "platform/scene/object.h"

class Effect;

/// Base component of pooled scene objects. Knows the object's model and returns the object to its pool.
class PrefabNode : public Component {
   public:
    int32_t mModelId = 0;
    std::vector<Ref<Effect>> mParticles;  ///< further effects that `Pause` stops, besides the object's own animator and effect

    virtual void Init(int32_t modelId) { mModelId = modelId; }
    /// Returns the object to its pool, or destroys it if it has no model.
    virtual void Release() { ReleaseByPreLoad(); }
    virtual void Dispose() { object().destroy(); }  ///< never returns it to the pool
    virtual void ReleaseByAnimator() {}             ///< called at the end of the object's last animation
    virtual void Pause() { setPaused(true); }
    virtual void RePlay() { setPaused(false); }  ///< continues after `Pause`
    /// Returns the object without the clean-up that subclasses add to `Release`.
    void ReleaseByPreLoad();

   private:
    void setPaused(bool paused) const;
};
