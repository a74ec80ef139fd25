#pragma once
#include <functional>

#include "platform/interface/paint.h"
#include "view/atlas.h"
#include "view/blur.h"
#include "view/bytes.h"
#include "view/instances.h"
#include "view/moving_pictures.h"

/// Draws rectangles, letters, icons and pictures in their order, those of one sort in a row in one call.
class FlatPass {
   public:
    using DrawScene = std::function<void(const Quad&)>;
    explicit FlatPass(DrawScene drawScene);
    void draw(const PaintList& list, bool upsideDown = false);

   private:
    /// What has to be found out for each pixel: without a graphics card that is what costs.
    enum Sort { Shape, Letter, Anything };
    /// A quad as the shader reads it.
    struct Instance {
        Rect rect, clip;  ///< in pixels
        Rect part;        ///< of the atlas
        float radius, border, soft, angle;
        float from, sweep;
        float grey, noise;
        ColorBytes top, bottom, edge;
        Sort sort;
    };
    /// Something else to be done when so many instances are drawn.
    struct Halt {
        size_t at;
        const Quad* quad;
    };
    static Instances quads(const std::string& picture);
    static Instances letters();
    bool collect(const PaintList& list);
    bool fill(Instance& instance, const Quad& quad);
    void fillShape(Instance& instance, const Quad& quad) const;
    bool fillLetter(Instance& instance, const Quad& quad);
    bool fillPicture(Instance& instance, const Quad& quad);
    void drawUpTo(size_t end);
    void drawAlike(Sort sort, size_t end);

    Instances mQuads[3];  // by their sort
    Atlas mAtlas;
    MovingPictures mFilms;
    std::vector<Instance> mInstances;  // kept, so that a frame takes no memory
    std::vector<Halt> mHalts;
    size_t mDrawn = 0;
    bool mUpsideDown = false;
    Blur mBlur;
    DrawScene mDrawScene;
};
