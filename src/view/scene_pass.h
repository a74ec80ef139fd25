#pragma once
#include "platform/visual.h"
#include "view/bytes.h"
#include "view/instances.h"

/// Draws the figures and the round marks of the scene: two calls, however many there are.
class ScenePass {
   public:
    ScenePass();
    void draw(const Camera& camera);

   private:
    /// A box in the world, as the shader reads it.
    struct BoxInstance {
        Vec3 center;
        Quat rotation;
        Vec3 half;  ///< half its size
        float top;
        float glow;
        ColorBytes color;
    };
    struct DiscInstance {
        Vec3 center, across, up;  ///< the middle and the two half axes
        float form;
        ColorBytes color;
    };
    void collect(const BoxFigure& figure);
    void collect(const Disc& disc, const Camera& camera);
    static void look(const Instances& through, const Camera& camera);

    Instances mBoxes, mDiscs;
    std::vector<BoxInstance> mBoxList;  // kept, so that a frame takes no memory
    std::vector<DiscInstance> mDiscList;
};
