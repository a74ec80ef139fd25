#pragma once
#include <functional>

#include "platform/ui/paint_list.h"
#include "renderer/atlas.h"
#include "renderer/blur.h"
#include "renderer/color_bytes.h"
#include "renderer/render_batch.h"
#include "renderer/video_texture_cache.h"

/// Draws a `PaintList` in its order. Neighbouring quads of one `BatchKind` are drawn in one call.
class QuadPass {
   public:
    using DrawScene = std::function<void(const Quad&)>;
    explicit QuadPass(DrawScene drawScene);
    void draw(const PaintList& list, bool upsideDown = false);  ///< `upsideDown`: see `RenderTarget::copyToScreen`

   private:
    /// Each kind has its own shader, which computes only what the kind needs: with software rendering the work per
    /// pixel determines the frame rate. `Shape` has no texture, `Glyph` only a texture and a colour.
    enum BatchKind { Shape, Glyph, General };
    /// A quad in the vertex buffer.
    struct Instance {
        Rect rect, clip;  ///< in pixels
        Rect uv;          ///< in the atlas
        float radius, border, edgeFade, angle;
        float from, sweep;  ///< of an arc: start and size in turns
        float grey, noise;
        ColorBytes top, bottom, edge;
        BatchKind kind;
    };
    /// A quad that interrupts the batches: a blur, a scene or a video.
    struct BatchBreak {
        size_t at;  ///< number of instances to draw before
        const Quad* quad;
    };
    static RenderBatch makeGeneralBatch(const std::string& sampler);
    static RenderBatch makeGlyphBatch();
    bool collect(const PaintList& list);
    bool fill(Instance& instance, const Quad& quad);
    void fillShape(Instance& instance, const Quad& quad) const;
    bool fillGlyph(Instance& instance, const Quad& quad);
    bool fillImage(Instance& instance, const Quad& quad);
    void drawUpTo(size_t end);
    void drawBatch(BatchKind kind, size_t end);

    RenderBatch mBatches[3];  // by BatchKind
    Atlas mAtlas;
    VideoTextureCache mVideos;
    std::vector<Instance> mInstances;  // a member, so that its memory is reused in every frame
    std::vector<BatchBreak> mBatchBreaks;
    size_t mDrawn = 0;  // number of instances drawn in this call of `draw`
    bool mUpsideDown = false;
    Blur mBlur;
    DrawScene mDrawScene;
};
