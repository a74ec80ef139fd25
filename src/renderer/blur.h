#pragma once
#include "platform/math.h"
#include "renderer/render_batch.h"
#include "renderer/render_target.h"

/// Blurs a part of the user interface, but not the scene behind it. That part is drawn into a texture, scaled down to
/// an eighth, blurred twice and stretched over its place on the screen.
class Blur {
   public:
    Blur();
    /// Redirects all drawing into the texture until `end`. `area` is in pixels from the screen's top left corner. If it
    /// is outside of the screen, returns false and changes nothing; do not call `end` then.
    bool begin(const Rect& area);
    void end(float size);  ///< draws the blurred texture; `size` is the blur radius in pixels of the reduced texture

   private:
    struct Instance {
        float x, y;  // always 0: a RenderBatch needs an attribute
    };
    /// Draws a texture over the viewport. Each pixel is the average of four samples, whose x and y `offsets` lists in pixels.
    void copy(const RenderTarget& from, std::initializer_list<float> offsets) const;

    RenderBatch mCopy;
    const std::vector<Instance> mOneInstance{{0, 0}};
    RenderTarget mSource, mSmall, mBlurred;
    int mLeft = 0, mBottom = 0;  // corner of the area, in pixels from the screen's bottom left
};
