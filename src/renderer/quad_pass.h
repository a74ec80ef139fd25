#pragma once
#include <functional>

#include "platform/ui/paint_list.h"
#include "renderer/atlas.h"
#include "renderer/blur.h"
#include "renderer/color_bytes.h"
#include "renderer/render_batch.h"
#include "renderer/video_texture_cache.h"

/// Draws rectangles, letters, icons and pictures in their order, those of one sort in a row in one call.
class QuadPass {
   public:
    using DrawScene = std::function<void(const Quad&)>;
    explicit QuadPass(DrawScene drawScene);
    void draw(const PaintList& list, bool upsideDown = false);

   private:
    /// What has to be found out for each pixel: without a graphics card that is what costs.
    enum BatchKind { Shape, Letter, General };
    /// A quad as the shader reads it.
    struct Instance {
        Rect rect, clip;  ///< in pixels
        Rect uv;        ///< of the atlas
        float radius, border, soft, angle;
        float from, sweep;
        float grey, noise;
        ColorBytes top, bottom, edge;
        BatchKind sort;
    };
    /// Something else to be done when so many instances are drawn.
    struct BatchBreak {
        size_t at;
        const Quad* quad;
    };
    static RenderBatch quads(const std::string& picture);
    static RenderBatch letters();
    bool collect(const PaintList& list);
    bool fill(Instance& instance, const Quad& quad);
    void fillShape(Instance& instance, const Quad& quad) const;
    bool fillLetter(Instance& instance, const Quad& quad);
    bool fillPicture(Instance& instance, const Quad& quad);
    void drawUpTo(size_t end);
    void drawBatch(BatchKind sort, size_t end);

    RenderBatch mQuads[3];  // by their sort
    Atlas mAtlas;
    VideoTextureCache mVideos;
    std::vector<Instance> mInstances;  // kept, so that a frame takes no memory
    std::vector<BatchBreak> mBatchBreaks;
    size_t mDrawn = 0;
    bool mUpsideDown = false;
    Blur mBlur;
    DrawScene mDrawScene;
};
