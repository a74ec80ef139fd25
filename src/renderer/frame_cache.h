#pragma once
#include <functional>

#include "platform/ui/paint_list.h"
#include "renderer/render_batch.h"
#include "renderer/render_target.h"

/// Caches the UI as a texture while it does not change, because drawing it costs more than the scene behind it. Later frames
/// copy only the tiles that contain something.
class FrameCache {
   public:
    FrameCache();
    /// Draws the cached UI. Returns false if the list differs from the last frame's, or contains images, blurs or scenes, which
    /// can change although the list does not; the caller then draws as usual. Calls `draw` to fill the cache.
    bool drawCached(const PaintList& list, const std::function<void()>& draw);

   private:
    void findUsedTiles();

    struct Tile {
        float x, y, width, height;  ///< 0 to 1, from the screen's bottom left
    };
    RenderBatch mCopy;
    RenderTarget mTarget;
    PaintList mList;
    int mFontVersion = 0;  // a new font changes the glyphs, but not always the list
    std::vector<Tile> mTiles;
    bool mIsCached = false;
};
