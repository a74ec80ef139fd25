#pragma once
#include "renderer/quad_pass.h"
#include "renderer/scene_pass.h"
#include "renderer/frame_cache.h"

class Backdrop;

/// Draws a frame: backdrops, the scene as the main camera sees it, and the UI on top. Reads the state of `platform` and never
/// changes it. Needs a current OpenGL 3.3 context.
class Renderer {
   public:
    void draw();

   private:
    void collectBackdrops(bool animated);
    void drawBackdrops(Color background);
    void drawScene(const Quad& quad);
    ScenePass mScene;
    QuadPass mQuadPass{[this](const Quad& quad) { drawScene(quad); }};
    PaintList mList;  // a member, so that its memory is reused in every frame
    std::vector<const Backdrop*> mBackdrops;
    RenderTarget mBackdropCache;  // the static backdrops, which cover the screen in many layers
    PaintList mCachedBackdrops;   // the content of mBackdropCache
    FrameCache mFrameCache;
};
