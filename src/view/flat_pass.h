#pragma once
#include "platform/paint.h"
#include "view/atlas.h"
#include "view/bytes.h"
#include "view/instances.h"

/// Draws rectangles, letters and icons: a whole list in one call.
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

    Instances mQuads;
    Atlas mAtlas;
    std::vector<Instance> mInstances;  // kept, so that a frame takes no memory
};
