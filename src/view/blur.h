#pragma once
#include "view/instances.h"

#include "platform/math.h"

/// Blurs a part of what was drawn so far: it is copied to an eighth of its size, smeared twice, and stretched again.
class Blur {
   public:
    Blur();
    /// `area` in pixels from the top left; a larger `size` smears further.
    void apply(const Rect& area, float size);

   private:
    struct Corner {
        float x, y;
    };
    struct Picture {
        GLuint texture = 0, frame = 0;
        int width = 0, height = 0;
    };
    static void resize(Picture& picture, int width, int height);
    void copy(const Picture& from, std::initializer_list<float> taps);

    Instances mCopy;
    Picture mSource, mSmall, mSmeared;
};
