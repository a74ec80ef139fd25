#pragma once
#include "platform/paint.h"
#include "view/atlas.h"
#include "view/blur.h"
#include "view/bytes.h"
#include "view/instances.h"

/// Draws rectangles, letters, icons and pictures: a whole list in one call, but for what is to be blurred in between.
class FlatPass {
   public:
    FlatPass();
    void draw(const PaintList& list);

   private:
    /// A quad as the shader reads it.
    struct Instance {
        Rect rect, clip;  ///< in pixels
        Rect part;        ///< of the atlas, in parts of its size
        float radius, border, soft;
        float from, sweep, angle;
        float kind, grey;
        ColorBytes top, bottom, edge;
    };
    bool collect(const PaintList& list);
    bool addLetter(const Quad& quad);
    bool addPicture(const Quad& quad);
    void drawUpTo(size_t end);

    Instances mQuads;
    Atlas mAtlas;
    std::vector<Instance> mInstances;  // kept, so that a frame takes no memory
    std::vector<std::pair<size_t, const Quad*>> mBlurs;  // after how many instances
    size_t mDrawn = 0;
    Blur mBlur;
};
