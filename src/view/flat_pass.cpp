#include "view/flat_pass.h"

#include <cmath>

#include "platform/device.h"

// The corners of a rectangle grow by what its soft edge needs; everything is in pixels.
static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec4 rect;
layout(location=1) in vec4 clip;
layout(location=2) in vec4 part;
layout(location=3) in vec3 shape;    // radius, border, soft edge
layout(location=4) in vec3 turn;     // from, sweep, angle
layout(location=5) in vec2 kindGrey;
layout(location=6) in vec4 top;
layout(location=7) in vec4 bottom;
layout(location=8) in vec4 edge;
uniform vec2 screen;
out vec2 place, local, uv;
out vec4 color;
flat out vec4 clipped, edgeColor;
flat out vec3 form, arc;
flat out vec2 halfSize, kind;
void main() {
    vec2 corner = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    halfSize = rect.zw * 0.5;
    float grown = kindGrey.x < 2.5 ? shape.z + 1.0 : 0.0;
    local = (corner * 2.0 - 1.0) * (halfSize + grown);
    float c = cos(turn.z), s = sin(turn.z);
    place = rect.xy + halfSize + mat2(c, s, -s, c) * local;
    uv = part.xy + part.zw * corner;
    color = mix(top, bottom, clamp((local.y + halfSize.y) / max(rect.w, 0.001), 0.0, 1.0));
    clipped = clip; edgeColor = edge; form = shape; arc = turn; kind = kindGrey;
    vec2 at = place / screen * 2.0 - 1.0;
    gl_Position = vec4(at.x, -at.y, 0.0, 1.0);
})";

static constexpr const char* FragmentShader = R"(#version 330 core
in vec2 place, local, uv;
in vec4 color;
flat in vec4 clipped, edgeColor;
flat in vec3 form, arc;
flat in vec2 halfSize, kind;
uniform sampler2D atlas;
out vec4 result;                     // multiplied by its alpha

const float Fill = 0.0, Ring = 1.0, Sector = 2.0, Letter = 3.0, Icon = 4.0;

float toEdge() {                     // distance to the rounded rectangle, negative inside
    vec2 beyond = abs(local) - halfSize + form.x;
    return length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - form.x;
}
float turnsFromStart() {             // clockwise from the top
    return fract(atan(local.x, -local.y) / 6.2831853 - arc.x);
}
void main() {
    if (place.x < clipped.x || place.y < clipped.y || place.x > clipped.x + clipped.z || place.y > clipped.y + clipped.w)
        discard;
    vec4 c = vec4(color.rgb * color.a, color.a);
    if (kind.x == Letter) {
        result = c * texture(atlas, uv).a;
    } else if (kind.x == Icon) {
        result = texture(atlas, uv) * color.a;
    } else if (kind.x == Ring) {
        float middle = halfSize.x - form.y * 0.5;
        result = c * clamp(0.5 + form.y * 0.5 - abs(length(local) - middle), 0.0, 1.0);
        if (arc.y < 1.0) result *= turnsFromStart() < arc.y ? 1.0 : 0.0;
    } else if (form.z > 0.0) {
        result = c * (1.0 - smoothstep(-form.z, form.z, toEdge()));
    } else {
        float distance = toEdge();
        if (form.y > 0.0) {
            float inBorder = clamp(0.5 + distance + form.y, 0.0, 1.0) * edgeColor.a;
            c = c * (1.0 - inBorder) + vec4(edgeColor.rgb, 1.0) * inBorder;
        }
        // A little noise below one step of colour: long gradients show no stripes.
        float noise = fract(52.9829 * fract(dot(floor(gl_FragCoord.xy), vec2(0.06711, 0.005837)))) - 0.5;
        c.rgb = clamp(c.rgb + noise / 255.0 * c.a, 0.0, c.a);
        result = c * clamp(0.5 - distance, 0.0, 1.0);
        if (kind.x == Sector) result *= turnsFromStart() < arc.y ? 1.0 : 0.0;
    }
    result.rgb = mix(result.rgb, vec3(dot(result.rgb, vec3(0.3, 0.59, 0.11))), kind.y);
})";

FlatPass::FlatPass()
    : mQuads(VertexShader, FragmentShader, sizeof(Instance),
             {{4, GL_FLOAT, offsetof(Instance, rect)},
              {4, GL_FLOAT, offsetof(Instance, clip)},
              {4, GL_FLOAT, offsetof(Instance, part)},
              {3, GL_FLOAT, offsetof(Instance, radius)},
              {3, GL_FLOAT, offsetof(Instance, from)},
              {2, GL_FLOAT, offsetof(Instance, kind)},
              {4, GL_UNSIGNED_BYTE, offsetof(Instance, top)},
              {4, GL_UNSIGNED_BYTE, offsetof(Instance, bottom)},
              {4, GL_UNSIGNED_BYTE, offsetof(Instance, edge)}}) {}

/// False when the atlas has no room for a letter.
bool FlatPass::collect(const PaintList& list) {
    mInstances.clear();
    mBlurs.clear();
    for (const Quad& quad : list) {
        if (quad.kind == Quad::Blur) {
            mBlurs.emplace_back(mInstances.size(), &quad);
            continue;
        }
        const bool seen = quad.clip.width > 0 && quad.clip.height > 0;
        if (!seen || (quad.top.a <= 0 && quad.bottom.a <= 0 && quad.edge.a <= 0)) continue;
        const float radius = std::min({quad.radius, quad.rect.width / 2, quad.rect.height / 2});
        mInstances.push_back({quad.rect, quad.clip, {}, radius, quad.border, quad.soft, quad.from, quad.sweep, quad.angle,
                              static_cast<float>(quad.kind), quad.grey ? 1.0f : 0.0f, toBytes(quad.top),
                              toBytes(quad.bottom), toBytes(quad.edge)});
        if (quad.kind == Quad::Glyph && !addLetter(quad)) return false;
        if (quad.kind == Quad::Picture && !addPicture(quad)) return false;
    }
    return true;
}

/// Turns the last instance, which holds a letter's line, into the letter itself.
bool FlatPass::addLetter(const Quad& quad) {
    const float size = quad.radius;
    const Atlas::Picture* picture = mAtlas.find(quad.glyph, size, quad.bold);
    if (!picture) return false;
    Instance& instance = mInstances.back();
    const Rect& part = picture->part;
    const float middle = quad.rect.y + quad.rect.height / 2;
    if (picture->colored) {
        const float height = size * part.height / part.width;
        const Vec2 at{quad.rect.x + (quad.rect.width - size) / 2, middle - height / 2};
        instance.rect = {std::round(at.x), std::round(at.y), std::round(size), std::round(height)};
    } else {
        const float baseline = std::round(middle + size * 0.355f);
        instance.rect = {std::round(quad.rect.x + picture->left), baseline - picture->top, part.width, part.height};
    }
    const float scale = 1 / mAtlas.size();
    instance.part = {part.x * scale, part.y * scale, part.width * scale, part.height * scale};
    instance.kind = picture->colored ? 4 : 3;
    return true;
}

/// One that is gone is not drawn.
bool FlatPass::addPicture(const Quad& quad) {
    const Texture* texture = Texture::find(quad.picture);
    if (!texture) return mInstances.pop_back(), true;
    const Atlas::Picture* picture = mAtlas.find(*texture);
    if (!picture) return false;
    const float scale = 1 / mAtlas.size();
    const Rect& part = picture->part;
    mInstances.back().part = {(part.x + quad.part.x * part.width) * scale, (part.y + quad.part.y * part.height) * scale,
                              quad.part.width * part.width * scale, quad.part.height * part.height * scale};
    mInstances.back().kind = 4;
    return true;
}

void FlatPass::drawUpTo(size_t end) {
    mQuads.use();
    mQuads.set("screen", {static_cast<float>(device().screenWidth), static_cast<float>(device().screenHeight)});
    mAtlas.bind();
    mQuads.draw(GL_TRIANGLE_STRIP, 4, mInstances, mDrawn, end);
    mDrawn = end;
}

void FlatPass::draw(const PaintList& list) {
    while (!collect(list)) mAtlas.restart();
    mAtlas.frameDrawn();
    mDrawn = 0;
    for (const auto& [place, quad] : mBlurs) {
        drawUpTo(place);
        mBlur.apply(quad->rect, quad->soft);
    }
    drawUpTo(mInstances.size());
}
