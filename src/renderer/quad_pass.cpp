#include "renderer/quad_pass.h"

#include <cmath>

#include "platform/system/device.h"

// The general shader handles all quads without branches, because a software renderer
// evaluates both sides of a branch anyway. A glyph is a rectangle with a texture, a
// panel one with a white pixel, and a ring a panel that consists of its border.
static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec4 rect;     // in pixels
layout(location=1) in vec4 clip;
layout(location=2) in vec4 region;   // in the atlas
layout(location=3) in vec4 shape;    // radius, border, width of the soft edge, angle
layout(location=4) in vec2 arc;      // start and size in turns
layout(location=5) in vec2 look;     // grey, noise
layout(location=6) in vec4 top;
layout(location=7) in vec4 bottom;
layout(location=8) in vec4 edge;
uniform vec3 screen;                 // width, height, and -1 to draw upside down
out vec2 local, uv;
out vec4 color;
flat out vec4 edgeColor, arcSides;
flat out vec3 form;                  // radius, border, opacity change per pixel at the edge
flat out vec2 halfSize, effect;
flat out float softness, wide;

// The normal of the line from the centre at this angle, clockwise from the top.
vec2 normalAt(float turns) { return vec2(cos(turns * 6.2831853), sin(turns * 6.2831853)); }

void main() {
    halfSize = rect.zw * 0.5;
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0;
    float c = cos(shape.w), s = sin(shape.w);
    mat2 turn = mat2(c, s, -s, c);
    // Moves each corner outwards to make space for the soft edge,
    // then clips it. All other values follow from its position.
    vec2 position = rect.xy + halfSize + turn * (corner * (halfSize + shape.z + 1.0));
    position = clamp(position, clip.xy, clip.xy + clip.zw);
    local = (position - rect.xy - halfSize) * turn;
    vec2 along = local / max(rect.zw, 0.001) + 0.5;
    uv = region.xy + region.zw * along;
    color = mix(top, bottom, clamp(along.y, 0.0, 1.0));
    edgeColor = vec4(edge.rgb * edge.a, edge.a);
    form = vec3(shape.xy, shape.z > 0.0 ? 0.5 / shape.z : 1.0);
    softness = shape.z > 0.0 ? 1.0 : 0.0;
    effect = look;
    wide = arc.y > 0.5 ? 1.0 : 0.0;
    arcSides = arc.y < 1.0 ? vec4(normalAt(arc.x), -normalAt(arc.x + arc.y)) : vec4(0.0);
    vec2 at = position / screen.xy * 2.0 - 1.0;
    gl_Position = vec4(at.x, -at.y * screen.z, 0.0, 1.0);
})";

// The fragment shader begins with one of these.
static constexpr const char* AtlasSampler = R"(#version 330 core
uniform sampler2D atlas;
vec4 sampleTexture(vec2 at) { return texture(atlas, at); }
)";
static constexpr const char* WhiteSampler = R"(#version 330 core
vec4 sampleTexture(vec2 at) { return vec4(1.0); }
)";
static constexpr const char* FragmentShader = R"(
in vec2 local, uv;
in vec4 color;
flat in vec4 edgeColor, arcSides;
flat in vec3 form;
flat in vec2 halfSize, effect;
flat in float softness, wide;
out vec4 result;                     // with premultiplied alpha

void main() {
    vec2 beyond = abs(local) - halfSize + form.x;
    float distance = length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - form.x;
    float cover = clamp(0.5 - distance * form.z, 0.0, 1.0);
    cover = mix(cover, cover * cover * (3.0 - 2.0 * cover), softness);

    // A point is within an arc if it is on the inner side of both ends, or of one for arcs wider than half a turn.
    vec2 sides = step(0.0, vec2(dot(local, arcSides.xy), dot(local, arcSides.zw)));
    cover *= mix(min(sides.x, sides.y), max(sides.x, sides.y), wide);

    vec4 c = vec4(color.rgb * color.a, color.a);
    float inBorder = form.y > 0.0 ? clamp(0.5 + distance + form.y, 0.0, 1.0) : 0.0;
    c = c * (1.0 - inBorder * edgeColor.a) + edgeColor * inBorder;

    // Dithering: noise below one colour step prevents stripes in long gradients.
    c.rgb += (fract(dot(gl_FragCoord.xy, vec2(0.754878, 0.569840))) - 0.5) * effect.y * c.a;

    c *= sampleTexture(uv) * cover;
    result = vec4(mix(c.rgb, vec3(dot(c.rgb, vec3(0.3, 0.59, 0.11))), effect.x), c.a);
})";

// A simple shader for characters: the damage numbers over a crowd consist of hundreds.
static constexpr const char* GlyphVertexShader = R"(#version 330 core
layout(location=0) in vec4 rect;     // in pixels
layout(location=1) in vec4 clip;
layout(location=2) in vec4 region;   // in the atlas
layout(location=3) in vec4 tint;
uniform vec3 screen;                 // width, height, and -1 to draw upside down
out vec2 uv;
out vec4 color;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    vec2 position = clamp(rect.xy + rect.zw * corner, clip.xy, clip.xy + clip.zw);
    uv = region.xy + region.zw * (position - rect.xy) / max(rect.zw, 0.001);
    color = vec4(tint.rgb * tint.a, tint.a);
    vec2 at = position / screen.xy * 2.0 - 1.0;
    gl_Position = vec4(at.x, -at.y * screen.z, 0.0, 1.0);
})";
static constexpr const char* GlyphFragmentShader = R"(#version 330 core
in vec2 uv;
in vec4 color;
uniform sampler2D atlas;
out vec4 result;
void main() { result = texture(atlas, uv) * color; })";

QuadPass::QuadPass(DrawScene drawScene)
    : mBatches{makeGeneralBatch(WhiteSampler), makeGlyphBatch(), makeGeneralBatch(AtlasSampler)},
      mDrawScene(std::move(drawScene)) {}

RenderBatch QuadPass::makeGeneralBatch(const std::string& sampler) {
    return {VertexShader, sampler + FragmentShader, sizeof(Instance),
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
RenderBatch QuadPass::makeGlyphBatch() {
    return {GlyphVertexShader, GlyphFragmentShader, sizeof(Instance),
            {{4, GL_FLOAT, offsetof(Instance, rect)},
             {4, GL_FLOAT, offsetof(Instance, clip)},
             {4, GL_FLOAT, offsetof(Instance, uv)},
             {4, GL_UNSIGNED_BYTE, offsetof(Instance, top)}}};
}

/// Returns the video that a quad displays, or null.
static const VideoTexture* videoOf(const Quad& quad) {
    return quad.kind == Quad::Image ? dynamic_cast<const VideoTexture*>(Texture::find(quad.textureId)) : nullptr;
}

/// Converts the list to instances and batch breaks. Returns false if the atlas is full; quads that lack their picture are
/// invisible.
bool QuadPass::collect(const PaintList& list) {
    mInstances.clear();
    mBatchBreaks.clear();
    bool complete = true;
    int blurs = 0;  // nesting depth; only the outermost blur is applied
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
            Instance& instance = mInstances.emplace_back();
            if (fill(instance, quad)) continue;
            instance.top = instance.bottom = {};
            complete = false;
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
    const bool isPlainGlyph = quad.kind == Quad::Glyph && quad.angle == 0 && !quad.grey;  // texture and colour suffice
    instance.kind = isShape ? Shape : isPlainGlyph ? Glyph : General;
    instance.top = toBytes(quad.top);
    instance.bottom = toBytes(quad.bottom);
    if (quad.kind == Quad::Glyph) return fillGlyph(instance, quad);
    if (quad.kind == Quad::Image) return fillImage(instance, quad);
    fillShape(instance, quad);
    return true;
}

void QuadPass::fillShape(Instance& instance, const Quad& quad) const {
    instance.uv = mAtlas.white();
    instance.radius = std::min({quad.radius, quad.rect.width / 2, quad.rect.height / 2});
    instance.border = quad.border;
    instance.edgeFade = quad.edgeFade;
    instance.noise = quad.top == quad.bottom ? 0 : 1.0f / 255;
    instance.edge = toBytes(quad.edge);
    instance.from = quad.from;
    instance.sweep = quad.sweep;
    if (quad.kind == Quad::Fill) return;
    instance.radius = quad.rect.width / 2;
    instance.edge = instance.top;
    instance.top = instance.bottom = {};
}

/// Returns where a glyph is drawn. `glyph` is its place if the quad is not rotated: then it is aligned to whole pixels, so that
/// it is sharp. Otherwise its centre is rotated about the quad's centre.
static Rect placeGlyph(const Quad& quad, Rect glyph) {
    if (quad.angle == 0) return {std::round(glyph.x), std::round(glyph.y), glyph.width, glyph.height};
    const Vec2 middle{quad.rect.x + quad.rect.width / 2, quad.rect.y + quad.rect.height / 2};
    const Vec2 offset{glyph.x + glyph.width / 2 - middle.x, glyph.y + glyph.height / 2 - middle.y};
    const float c = std::cos(quad.angle), s = std::sin(quad.angle);
    return {middle.x + offset.x * c - offset.y * s - glyph.width / 2,
            middle.y + offset.x * s + offset.y * c - glyph.height / 2, glyph.width, glyph.height};
}

/// Replaces the quad's rectangle, which is the character's part of a
/// text line, by that of the glyph. Returns false if the atlas is full.
bool QuadPass::fillGlyph(Instance& instance, const Quad& quad) {
    const float size = quad.radius;
    const Atlas::Region* region = mAtlas.find(quad.glyph, size, quad.bold, quad.border);
    if (!region) return false;
    const float middle = quad.rect.y + quad.rect.height / 2;
    instance.uv = region->uv;
    Rect glyph{0, 0, region->width, region->height};
    if (region->colored) {
        glyph.x = quad.rect.x + (quad.rect.width - region->width) / 2;
        glyph.y = middle - region->height / 2;
        instance.top = instance.bottom = toBytes({1, 1, 1, quad.top.a});
    } else {
        constexpr float Baseline = 0.355f;  // distance below the line's middle, in font sizes
        glyph.x = quad.rect.x + region->left;
        glyph.y = std::round(middle + size * Baseline) - region->top;
    }
    instance.rect = placeGlyph(quad, glyph);
    return true;
}

bool QuadPass::fillImage(Instance& instance, const Quad& quad) {
    const Texture* texture = Texture::find(quad.textureId);
    if (!texture || texture->width <= 0 || texture->height <= 0) {
        instance.top = instance.bottom = {};  // invisible
        return true;
    }
    if (videoOf(quad)) {
        instance.uv = {0, 0, 1, 1};
        return true;
    }
    const Atlas::Region* region =
        mAtlas.find(*texture, toInt(std::round(quad.rect.width)), toInt(std::round(quad.rect.height)));
    if (!region) return false;
    instance.uv = region->uv;
    return true;
}

void QuadPass::drawBatch(BatchKind kind, size_t end) {
    const RenderBatch& batch = mBatches[kind];
    batch.use();
    batch.set("screen", {static_cast<float>(device().screenWidth), static_cast<float>(device().screenHeight),
                         mUpsideDown ? -1.0f : 1.0f});
    batch.draw(GL_TRIANGLE_STRIP, 4, mInstances, mDrawn, end);
    mDrawn = end;
}

/// Draws the instances from `mDrawn` up to `end` with the bound texture, one batch for each run of equal kinds.
void QuadPass::drawUpTo(size_t end) {
    while (mDrawn < end) {
        const BatchKind kind = mInstances[mDrawn].kind;
        size_t next = mDrawn + 1;
        while (next < end && mInstances[next].kind == kind) ++next;
        drawBatch(kind, next);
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
        if (quad->kind == Quad::Scene) {
            mDrawScene(*quad);
        } else if (const VideoTexture* video = videoOf(*quad)) {
            mVideos.bind(*video);
            drawUpTo(at + 1);
        } else if (quad->kind == Quad::Blur) {
            blurred = mBlur.begin(quad->rect) ? quad : nullptr;
        } else if (blurred) {
            mBlur.end(blurred->edgeFade);
        }
    }
    mAtlas.bind();
    drawUpTo(mInstances.size());
}
