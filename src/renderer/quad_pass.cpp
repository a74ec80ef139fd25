#include "renderer/quad_pass.h"

#include <cmath>

#include "platform/system/device.h"

// One way for everything, without branches: without a graphics card each pixel pays for all of them anyway. A letter is
// a rectangle with its picture, a panel is one with a white pixel, a ring is a panel of nothing but border.
static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec4 rect;     // in pixels
layout(location=1) in vec4 clip;
layout(location=2) in vec4 part;     // of the atlas
layout(location=3) in vec4 shape;    // radius, border, soft edge, angle
layout(location=4) in vec2 arc;      // from, sweep
layout(location=5) in vec2 look;     // grey, noise
layout(location=6) in vec4 top;
layout(location=7) in vec4 bottom;
layout(location=8) in vec4 edge;
uniform vec3 screen;                 // its size, and -1 for upside down
out vec2 local, uv;
out vec4 color;
flat out vec4 edgeColor, arcSides;
flat out vec3 form;                  // radius, border, steepness of the edge
flat out vec2 halfSize, effect;
flat out float softness, wide;

vec2 sideOf(float turns) { return vec2(cos(turns * 6.2831853), sin(turns * 6.2831853)); }

void main() {
    halfSize = rect.zw * 0.5;
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0;
    float c = cos(shape.w), s = sin(shape.w);
    mat2 turn = mat2(c, s, -s, c);
    // Grown by what the edge needs, then cut: the rest follows from where the corner ends up.
    vec2 place = rect.xy + halfSize + turn * (corner * (halfSize + shape.z + 1.0));
    place = clamp(place, clip.xy, clip.xy + clip.zw);
    local = (place - rect.xy - halfSize) * turn;
    vec2 along = local / max(rect.zw, 0.001) + 0.5;
    uv = part.xy + part.zw * along;
    color = mix(top, bottom, clamp(along.y, 0.0, 1.0));
    edgeColor = vec4(edge.rgb * edge.a, edge.a);
    form = vec3(shape.xy, shape.z > 0.0 ? 0.5 / shape.z : 1.0);
    softness = shape.z > 0.0 ? 1.0 : 0.0;
    effect = look;
    wide = arc.y > 0.5 ? 1.0 : 0.0;
    arcSides = arc.y < 1.0 ? vec4(sideOf(arc.x), -sideOf(arc.x + arc.y)) : vec4(0.0);
    vec2 at = place / screen.xy * 2.0 - 1.0;
    gl_Position = vec4(at.x, -at.y * screen.z, 0.0, 1.0);
})";

static constexpr const char* FromAtlas = R"(#version 330 core
uniform sampler2D atlas;
vec4 picture(vec2 at) { return texture(atlas, at); }
)";
static constexpr const char* NoPicture = R"(#version 330 core
vec4 picture(vec2 at) { return vec4(1.0); }
)";
static constexpr const char* FragmentShader = R"(
in vec2 local, uv;
in vec4 color;
flat in vec4 edgeColor, arcSides;
flat in vec3 form;
flat in vec2 halfSize, effect;
flat in float softness, wide;
out vec4 result;                     // multiplied by its alpha

void main() {
    vec2 beyond = abs(local) - halfSize + form.x;
    float distance = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - form.x;
    float cover = clamp(0.5 - distance * form.z, 0.0, 1.0);
    cover = mix(cover, cover * cover * (3.0 - 2.0 * cover), softness);

    // Inside of an arc are the points on the right side of both its ends, or of one if it is wider than half a turn.
    vec2 sides = step(0.0, vec2(dot(local, arcSides.xy), dot(local, arcSides.zw)));
    cover *= mix(min(sides.x, sides.y), max(sides.x, sides.y), wide);

    vec4 c = vec4(color.rgb * color.a, color.a);
    float inBorder = form.y > 0.0 ? clamp(0.5 + distance + form.y, 0.0, 1.0) : 0.0;
    c = c * (1.0 - inBorder * edgeColor.a) + edgeColor * inBorder;

    // A little noise below one step of colour: long gradients show no stripes.
    c.rgb += (fract(dot(gl_FragCoord.xy, vec2(0.754878, 0.569840))) - 0.5) * effect.y * c.a;

    c *= picture(uv) * cover;
    result = vec4(mix(c.rgb, vec3(dot(c.rgb, vec3(0.3, 0.59, 0.11))), effect.x), c.a);
})";

// Numbers over a crowd are hundreds of letters, so those do without all that other rectangles can do.
static constexpr const char* LetterVertex = R"(#version 330 core
layout(location=0) in vec4 rect;     // in pixels
layout(location=1) in vec4 clip;
layout(location=2) in vec4 part;     // of the atlas
layout(location=3) in vec4 tint;
uniform vec3 screen;                 // its size, and -1 for upside down
out vec2 uv;
out vec4 color;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 place = clamp(rect.xy + rect.zw * corner, clip.xy, clip.xy + clip.zw);
    uv = part.xy + part.zw * (place - rect.xy) / max(rect.zw, 0.001);
    color = vec4(tint.rgb * tint.a, tint.a);
    vec2 at = place / screen.xy * 2.0 - 1.0;
    gl_Position = vec4(at.x, -at.y * screen.z, 0.0, 1.0);
})";
static constexpr const char* LetterFragment = R"(#version 330 core
in vec2 uv;
in vec4 color;
uniform sampler2D atlas;
out vec4 result;
void main() { result = texture(atlas, uv) * color; })";

QuadPass::QuadPass(DrawScene drawScene) : mQuads{quads(NoPicture), letters(), quads(FromAtlas)}, mDrawScene(std::move(drawScene)) {}

RenderBatch QuadPass::quads(const std::string& picture) {
    return {VertexShader, picture + FragmentShader, sizeof(Instance),
            {{4, GL_FLOAT, offsetof(Instance, rect)},
             {4, GL_FLOAT, offsetof(Instance, clip)},
             {4, GL_FLOAT, offsetof(Instance, uv)},
             {4, GL_FLOAT, offsetof(Instance, radius)},
             {2, GL_FLOAT, offsetof(Instance, from)},
             {2, GL_FLOAT, offsetof(Instance, grey)},
             {4, GL_UNSIGNED_BYTE, offsetof(Instance, top)},
             {4, GL_UNSIGNED_BYTE, offsetof(Instance, bottom)},
             {4, GL_UNSIGNED_BYTE, offsetof(Instance, edge)}}};
}
RenderBatch QuadPass::letters() {
    return {LetterVertex, LetterFragment, sizeof(Instance),
            {{4, GL_FLOAT, offsetof(Instance, rect)},
             {4, GL_FLOAT, offsetof(Instance, clip)},
             {4, GL_FLOAT, offsetof(Instance, uv)},
             {4, GL_UNSIGNED_BYTE, offsetof(Instance, top)}}};
}

static const VideoTexture* videoOf(const Quad& quad) {
    return quad.kind == Quad::Image ? dynamic_cast<const VideoTexture*>(Texture::find(quad.textureId)) : nullptr;
}

/// False when the atlas had no room for something, which is left out.
bool QuadPass::collect(const PaintList& list) {
    mInstances.clear();
    mBatchBreaks.clear();
    bool complete = true;
    int blurs = 0;  // within each other: the outermost does for all
    for (const Quad& quad : list) {
        if (quad.kind == Quad::Blur) {
            if (blurs++ == 0) mBatchBreaks.push_back({mInstances.size(), &quad});
        } else if (quad.kind == Quad::BlurEnd) {
            if (--blurs == 0) mBatchBreaks.push_back({mInstances.size(), &quad});
        } else if (quad.kind == Quad::Scene) {
            mBatchBreaks.push_back({mInstances.size(), &quad});
        } else {
            const bool isSeen = quad.clip.width > 0 && quad.clip.height > 0;
            if (!isSeen || (quad.top.a <= 0 && quad.bottom.a <= 0 && quad.edge.a <= 0)) continue;
            if (videoOf(quad)) mBatchBreaks.push_back({mInstances.size(), &quad});
            complete = fill(mInstances.emplace_back(), quad) && complete;
        }
    }
    return complete;
}

bool QuadPass::fill(Instance& instance, const Quad& quad) {
    instance.rect = quad.rect;
    instance.clip = quad.clip;
    instance.sweep = 1;
    instance.angle = quad.angle;
    instance.grey = quad.grey ? 1.0f : 0.0f;
    const bool isShape = quad.kind == Quad::Fill || quad.kind == Quad::Ring;
    const bool isUpright = quad.kind == Quad::Glyph && quad.angle == 0 && !quad.grey;  // its picture is all there is to it
    instance.sort = isShape ? Shape : isUpright ? Letter : General;
    instance.top = toBytes(quad.top);
    instance.bottom = toBytes(quad.bottom);
    if (quad.kind == Quad::Glyph) return fillLetter(instance, quad);
    if (quad.kind == Quad::Image) return fillPicture(instance, quad);
    fillShape(instance, quad);
    return true;
}

void QuadPass::fillShape(Instance& instance, const Quad& quad) const {
    instance.uv = mAtlas.white();
    instance.radius = std::min({quad.radius, quad.rect.width / 2, quad.rect.height / 2});
    instance.border = quad.border;
    instance.soft = quad.edgeFade;
    instance.noise = quad.top == quad.bottom ? 0 : 1.0f / 255;
    instance.edge = toBytes(quad.edge);
    instance.from = quad.from;
    instance.sweep = quad.sweep;
    if (quad.kind == Quad::Fill) return;
    instance.radius = quad.rect.width / 2;
    instance.edge = instance.top;
    instance.top = instance.bottom = {};
}

/// Where a picture stands that belongs at `place` while its quad is not turned: it turns with the quad, about the
/// quad's middle. One that is not turned stands on whole pixels, where it is sharp.
static Rect alignedRect(const Quad& quad, Rect place) {
    if (quad.angle == 0) return {std::round(place.x), std::round(place.y), place.width, place.height};
    const Vec2 middle{quad.rect.x + quad.rect.width / 2, quad.rect.y + quad.rect.height / 2};
    const Vec2 way{place.x + place.width / 2 - middle.x, place.y + place.height / 2 - middle.y};
    const float c = std::cos(quad.angle), s = std::sin(quad.angle);
    return {middle.x + way.x * c - way.y * s - place.width / 2, middle.y + way.x * s + way.y * c - place.height / 2,
            place.width, place.height};
}

/// The quad holds the line in which the letter stands; it becomes the letter's picture.
bool QuadPass::fillLetter(Instance& instance, const Quad& quad) {
    const float size = quad.radius;
    const Atlas::Region* picture = mAtlas.find(quad.glyph, size, quad.bold, quad.border);
    if (!picture) return false;
    const float middle = quad.rect.y + quad.rect.height / 2;
    instance.uv = picture->uv;
    Rect place{0, 0, picture->width, picture->height};
    if (picture->colored) {
        place.x = quad.rect.x + (quad.rect.width - picture->width) / 2;
        place.y = middle - picture->height / 2;
        instance.top = instance.bottom = toBytes({1, 1, 1, quad.top.a});
    } else {
        constexpr float Baseline = 0.355f;  // below the line's middle, in letter sizes
        place.x = quad.rect.x + picture->left;
        place.y = std::round(middle + size * Baseline) - picture->top;
    }
    instance.rect = alignedRect(quad, place);
    return true;
}

bool QuadPass::fillPicture(Instance& instance, const Quad& quad) {
    const Texture* texture = Texture::find(quad.textureId);
    if (!texture || texture->width <= 0 || texture->height <= 0) return instance.top = instance.bottom = {}, true;
    if (videoOf(quad)) return instance.uv = {0, 0, 1, 1}, true;
    const Atlas::Region* picture =
        mAtlas.find(*texture, toInt(std::round(quad.rect.width)), toInt(std::round(quad.rect.height)));
    if (!picture) return false;
    instance.uv = picture->uv;
    return true;
}

void QuadPass::drawBatch(BatchKind sort, size_t end) {
    const RenderBatch& quads = mQuads[sort];
    quads.use();
    quads.set("screen", {static_cast<float>(device().screenWidth), static_cast<float>(device().screenHeight),
                         mUpsideDown ? -1.0f : 1.0f});
    quads.draw(GL_TRIANGLE_STRIP, 4, mInstances, mDrawn, end);
    mDrawn = end;
}

/// Draws the instances from where the last call ended, with the texture that is current.
void QuadPass::drawUpTo(size_t end) {
    while (mDrawn < end) {
        const BatchKind sort = mInstances[mDrawn].sort;
        size_t next = mDrawn + 1;
        while (next < end && mInstances[next].sort == sort) ++next;
        drawBatch(sort, next);
    }
}

void QuadPass::draw(const PaintList& list, bool upsideDown) {
    mUpsideDown = upsideDown;
    while (!collect(list) && mAtlas.clearOrGrow()) {}
    mAtlas.frameDrawn();
    mVideos.releaseUnused();
    mDrawn = 0;
    const Quad* blurred = nullptr;
    for (const auto& [at, quad] : mBatchBreaks) {
        mAtlas.bind();
        drawUpTo(at);
        if (quad->kind == Quad::Scene)
            mDrawScene(*quad);
        else if (const VideoTexture* film = videoOf(*quad))
            mVideos.bind(*film), drawUpTo(at + 1);
        else if (quad->kind == Quad::Blur)
            blurred = mBlur.begin(quad->rect) ? quad : nullptr;
        else if (blurred)
            mBlur.end(blurred->edgeFade);
    }
    mAtlas.bind();
    drawUpTo(mInstances.size());
}
