#pragma once
#include "platform/math.h"
#include "view/instances.h"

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
    struct Picture {
        GLuint texture = 0, frame = 0;
        int width = 0, height = 0;
    };
    static void resize(Picture& picture, int width, int height);
    static void drawInto(const Picture& picture);
    void copy(const Picture& from, std::initializer_list<float> taps) const;

    Instances mCopy;
    const std::vector<Corner> mCorner{{0, 0}};
    Picture mWhole, mSmall, mSmeared;
    int mLeft = 0, mBottom = 0;  // of the picture on the screen, from the bottom left
};
