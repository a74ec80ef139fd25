#pragma once
#include "renderer/quad_pass.h"
#include "renderer/scene_pass.h"
#include "renderer/frame_cache.h"

class Backdrop;

/// Draws what the platform holds, and changes nothing in it: backdrops, the scene as its camera sees it, and the user
/// interface on top. Needs a current OpenGL 3.3 context.
class Renderer {
   public:
    void draw();

   private:
    void collectBackdrops(bool animated);
    void drawBackdrops(Color background);
    void drawScene(const Quad& within);
    ScenePass mScene;
    QuadPass mQuadPass{[this](const Quad& quad) { drawScene(quad); }};
    PaintList mList;  // kept, so that a frame takes no memory
    std::vector<const Backdrop*> mBackdrops;
    RenderTarget mBackdropCache;        // the backdrops that stand still: they fill the screen many times over
    PaintList mCachedBackdrops;  // what was drawn there
    FrameCache mFrameCache;
};
