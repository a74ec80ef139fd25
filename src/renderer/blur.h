#pragma once
#include "platform/math.h"
#include "renderer/render_batch.h"
#include "renderer/render_target.h"

/// Smears a part of the interface, and nothing behind it: that part is drawn into a picture of its own, which gets an
/// eighth of its size, is smeared twice and stretched again.
class Blur {
   public:
    Blur();
    /// Everything from here to `end` goes into the picture. False when nothing of `area` can be seen: then nothing
    /// changes, and there is no end. In pixels from the top left.
    bool begin(const Rect& area);
    void end(float size);  ///< a larger `size` smears further

   private:
    struct Corner {
        float x, y;
    };
    void copy(const RenderTarget& from, std::initializer_list<float> taps) const;

    RenderBatch mCopy;
    const std::vector<Corner> mCorner{{0, 0}};
    RenderTarget mSource, mSmall, mBlurred;
    int mLeft = 0, mBottom = 0;  // of the picture on the screen, from the bottom left
};
