#pragma once
#include <functional>

#include "platform/interface/paint.h"
#include "view/atlas.h"
#include "view/blur.h"
#include "view/bytes.h"
#include "view/instances.h"
#include "view/moving_pictures.h"

/// Draws rectangles, letters, icons and pictures: a whole list in one call, but for scenes, films and what is blurred in between.
class FlatPass {
   public:
    using DrawScene = std::function<void(const Quad&)>;
    explicit FlatPass(DrawScene drawScene);
    void draw(const PaintList& list, bool upsideDown = false);

   private:
    /// A quad as the shader reads it.
    struct Instance {
        Rect rect, clip;  ///< in pixels
        Rect part;        ///< of the atlas
        float radius, border, soft, angle;
        float from, sweep;
        float grey, noise;
        ColorBytes top, bottom, edge;
    };
    /// Something else to be done when so many instances are drawn.
    struct Halt {
        size_t at;
        const Quad* quad;
    };
    bool collect(const PaintList& list);
    bool fill(Instance& instance, const Quad& quad);
    void fillShape(Instance& instance, const Quad& quad) const;
    bool fillLetter(Instance& instance, const Quad& quad);
    bool fillPicture(Instance& instance, const Quad& quad);
    void drawUpTo(size_t end);

    Instances mQuads;
    Atlas mAtlas;
    MovingPictures mFilms;
    std::vector<Instance> mInstances;  // kept, so that a frame takes no memory
    std::vector<Halt> mHalts;
    size_t mDrawn = 0;
    bool mUpsideDown = false;
    Blur mBlur;
    DrawScene mDrawScene;
};
