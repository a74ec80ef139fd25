#pragma once
#include <cstdint>
#include <vector>

#include "platform/math.h"

class Camera;

/// One rectangle of the user interface. The UI tree fills a `PaintList`, `src/renderer` draws it in this order, and
/// tests examine it. Everything visible of the UI is in that list.
struct Quad {
    enum Kind : uint8_t {
        Fill,     ///< a rounded rectangle with a gradient from `top` to `bottom`, a border and a soft edge
        Ring,     ///< a circle's outline, `border` pixels wide
        Image,    ///< a `Texture`, by its id
        Glyph,    ///< a character that starts at the left edge, or a centred icon; `radius` is the font size. `border`
                  ///< thickens the character on each side
        Blur,     ///< begins a group that is blurred as one image; `edgeFade` is the strength
        BlurEnd,  ///< ends that group
        Scene,    ///< the 3D scene as `camera` sees it
    };
    Kind kind = Fill;
    bool bold = false, grey = false;
    Rect rect;  ///< in pixels
    Rect clip;  ///< in pixels; nothing is drawn outside
    Color top, bottom, edge{0, 0, 0, 0};  ///< `edge` is the border's colour
    float radius = 0, border = 0;         ///< in pixels
    float edgeFade = 0;         ///< width of the soft edge in pixels, for shadows and halos
    float from = 0, sweep = 1;  ///< visible sector of a fill or ring: start and size in turns, clockwise from the top
    float angle = 0;            ///< radians, clockwise about the centre
    char32_t glyph = 0;
    uint32_t textureId = 0;
    const Camera* camera = nullptr;
    friend bool operator==(const Quad&, const Quad&) = default;
};

using PaintList = std::vector<Quad>;
