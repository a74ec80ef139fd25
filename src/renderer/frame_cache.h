#pragma once
#include <functional>

#include "platform/ui/paint_list.h"
#include "renderer/render_batch.h"
#include "renderer/render_target.h"

/// The interface while it stands still, as most screens do: to paint it anew costs more than the whole scene behind it. So it is painted
/// into a picture, of which the following frames take the parts where something is.
class FrameCache {
   public:
    FrameCache();
    /// False when the list is another one than in the last frame, or shows what may change by itself: then it has to be painted as usual.
    bool drawCached(const PaintList& list, const std::function<void()>& paint);

   private:
    void findUsedTiles();

    struct Tile {
        float x, y, width, height;  ///< in parts of the screen, from the bottom left
    };
    RenderBatch mCopy;
    RenderTarget mLayer;
    PaintList mList;
    std::vector<Tile> mTiles;
    bool mIsPainted = false;
};
