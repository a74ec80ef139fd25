#pragma once
#include <cstdint>
#include <vector>

#include "platform/math.h"

class Camera;

/// One rectangle of the user interface as the renderer draws it. The UI tree makes the list, src/view puts it on the
/// screen in this order, and tests read it: nothing else about the interface is ever drawn.
struct Quad {
    enum Kind : uint8_t {
        Fill,     ///< rounded rectangle with a gradient from top to bottom, a border and a soft edge
        Ring,     ///< `border` wide
        Image,  ///< a texture, by its id in the table of pictures
        Glyph,    ///< a letter, whose pen starts at the left, or an icon in the middle; `radius` is their size. A
                  ///< `border` makes the letter so much thicker all around
        Blur,     ///< what follows gets blurred as one picture, by `soft`, up to
        BlurEnd,
        Scene,    ///< what a camera of the interface sees
    };
    Kind kind = Fill;
    bool bold = false, grey = false;
    Rect rect;  ///< in pixels
    Rect clip;  ///< nothing is drawn outside
    Color top, bottom, edge{0, 0, 0, 0};
    float radius = 0, border = 0;
    float edgeFade = 0;             ///< pixels that the edge fades over, for shadows and halos
    float from = 0, sweep = 1;  ///< the part of a fill or ring that is seen: in turns, clockwise from the top
    float angle = 0;            ///< radians, clockwise about the middle
    char32_t glyph = 0;
    uint32_t textureId = 0;
    const Camera* camera = nullptr;
    friend bool operator==(const Quad&, const Quad&) = default;
};

using PaintList = std::vector<Quad>;
