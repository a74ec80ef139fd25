#pragma once
#include "view/flat_pass.h"
#include "view/scene_pass.h"
#include "view/still.h"

class Backdrop;

/// Draws what the platform holds, and changes nothing in it: backdrops, the scene as its camera sees it, and the user
/// interface on top. Needs a current OpenGL 3.3 context.
class View {
   public:
    void draw();

   private:
    void collectBackdrops(bool drifting);
    void drawBackdrops(Color background);
    void drawScene(const Quad& within);
    ScenePass mScene;
    FlatPass mFlat{[this](const Quad& quad) { drawScene(quad); }};
    PaintList mList;  // kept, so that a frame takes no memory
    std::vector<const Backdrop*> mBackdrops;
    Layer mSky;        // the backdrops that stand still: they fill the screen many times over
    PaintList mInSky;  // what was drawn there
    Still mStill;
};
