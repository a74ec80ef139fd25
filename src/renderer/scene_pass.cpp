#include "renderer/scene_pass.h"

#include <algorithm>
#include <cmath>

#include "platform/system/device.h"
#include "platform/scene/baked_light.h"

// All vertex shaders of the scene begin with this text. `project` converts world space to clip space without matrices:
// it rotates a point into the camera's space, then scales it to the screen.
static constexpr const char* CameraShader = R"(#version 330 core
uniform vec3 cameraPosition;
uniform vec4 inverseRotation;  // of the camera, as a quaternion
uniform vec2 zoom, shift;      // scale and offset from the camera's space to clip space
uniform vec3 range;            // near plane, far plane, 1 for perspective
vec3 rotate(vec4 q, vec3 v) { return v + 2.0 * cross(q.xyz, cross(q.xyz, v) + q.w * v); }
vec4 project(vec3 world) {
    vec3 at = rotate(inverseRotation, world - cameraPosition);
    float w = mix(1.0, at.z, range.z);
    float depth = range.z > 0.5 ? (at.z * (range.y + range.x) - 2.0 * range.y * range.x) / (range.y - range.x)
                                : (2.0 * at.z - range.y - range.x) / (range.y - range.x);
    return vec4(at.xy * zoom + shift * w, depth, w);
}
)";

static constexpr const char* BoxVertex = R"(
layout(location=0) in vec3 position;
layout(location=1) in vec4 tint;
out vec3 color;
void main() {
    color = tint.rgb;
    gl_Position = project(position);
})";
static constexpr const char* BoxFragment = R"(#version 330 core
in vec3 color;
out vec4 result;
void main() { result = vec4(color, 1.0); })";

static constexpr const char* ShapeVertex = R"(
layout(location=0) in vec3 corner0;
layout(location=1) in vec3 corner1;
layout(location=2) in vec3 corner2;
layout(location=3) in vec3 corner3;
layout(location=4) in vec4 round;    // half width and length, hole, soft edge
layout(location=5) in vec4 style;    // border, fill, isRectangular, light
layout(location=6) in vec3 sector;
layout(location=7) in vec4 nearTint;
layout(location=8) in vec4 farTint;
layout(location=9) in vec4 edgeTint;
uniform float metre;                 // pixels per metre at a distance of one metre from the camera
out vec2 at;
out vec4 color;
flat out vec4 edge, form, kind, side;
void main() {
    bool isFar = gl_VertexID > 1;
    vec3 world = isFar ? (gl_VertexID == 3 ? corner3 : corner2) : (gl_VertexID == 1 ? corner1 : corner0);
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0;
    color = isFar ? farTint : nearTint;
    edge = edgeTint;
    form = round;
    kind = style;
    gl_Position = project(world);
    side = vec4(sector, 1.2 * gl_Position.w / metre);
})";
// Draws all shapes by the distance of a point from the outline.
static constexpr const char* ShapeFragment = R"(#version 330 core
in vec2 at;
in vec4 color;
flat in vec4 edge, side;
flat in vec4 form, kind;             // `round` and `style` of the vertex shader
out vec4 result;
void main() {
    vec2 point = at * form.xy, gap = form.xy - abs(point);
    float r = mix(length(at), max(abs(at.x), abs(at.y)), kind.z), pixel = side.w;
    float inside = mix((1.0 - r) * form.x, min(gap.x, gap.y), kind.z);
    float soft = clamp(inside / max(form.w * form.x, pixel), 0.0, 1.0);
    inside = min(inside, min((r - form.z) * form.x, side.x * point.y - side.y * abs(point.x) + side.z));
    float cover = soft * soft * (3.0 - 2.0 * soft) * clamp(inside / pixel, 0.0, 1.0);
    float reached = mix(r, at.y * 0.5 + 0.5, kind.z) < kind.y ? 1.0 : 0.4;
    vec4 c = mix(vec4(color.rgb, color.a * reached), edge, clamp((kind.x - inside) / pixel, 0.0, 1.0));
    float alpha = c.a * cover;
    result = vec4(c.rgb * alpha, alpha * (1.0 - kind.w));
})";

// A simple shader for shadows, because a crowd has hundreds.
static constexpr const char* ShadowVertex = R"(
layout(location=0) in vec4 disc;     // centre and radius
out vec2 at;
void main() {
    at = (vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0) * 0.95;  // the outermost part is invisible
    gl_Position = project(disc.xyz + vec3(at.x, 0.0, at.y) * disc.w);
})";
static constexpr const char* ShadowFragment = R"(#version 330 core
in vec2 at;
out vec4 result;
void main() {
    float inside = max(1.0 - dot(at, at), 0.0);
    result = vec4(0.026, 0.066, 0.069, 0.42) * (inside * inside);
})";

ScenePass::ScenePass()
    : mBoxes(std::string(CameraShader) + BoxVertex, BoxFragment, sizeof(Vertex),
             {{3, GL_FLOAT, offsetof(Vertex, position)}, {4, GL_UNSIGNED_BYTE, offsetof(Vertex, color)}}, RenderBatch::PerVertex),
      mShapes(std::string(CameraShader) + ShapeVertex, ShapeFragment, sizeof(Shape),
              {{3, GL_FLOAT, offsetof(Shape, corners[0])},
               {3, GL_FLOAT, offsetof(Shape, corners[1])},
               {3, GL_FLOAT, offsetof(Shape, corners[2])},
               {3, GL_FLOAT, offsetof(Shape, corners[3])},
               {4, GL_FLOAT, offsetof(Shape, half)},
               {4, GL_FLOAT, offsetof(Shape, border)},
               {3, GL_FLOAT, offsetof(Shape, side)},
               {4, GL_UNSIGNED_BYTE, offsetof(Shape, near)},
               {4, GL_UNSIGNED_BYTE, offsetof(Shape, far)},
               {4, GL_UNSIGNED_BYTE, offsetof(Shape, edge)}}),
      mShadows(std::string(CameraShader) + ShadowVertex, ShadowFragment, sizeof(Shadow), {{4, GL_FLOAT, 0}}) {}

/// Returns the lit colour of a surface with the normal `facing`. `occlusion` scales the light, `glow` from 0 to 1 reduces its
/// influence, and `baked` is the light map's brightness at that point: shade is also a little bluer, light a little warmer.
static ColorBytes shade(Vec3 facing, float occlusion, float glow, Color color, float baked) {
    constexpr Vec3 Sun{0.275f, 0.778f, -0.568f};  // direction to the sun: towards the camera, up and to the right
    constexpr Color Warm{0.32f, 0.30f, 0.25f};
    const AmbientLight& ambient = ambientLight();
    const Color& vertical = facing.y > 0 ? ambient.sky : ambient.ground;
    const float sun = std::max(dot(facing, Sun), 0.0f);
    const auto channel = [&](float surface, float fromSides, float fromAbove, float sunColor) {
        const float lightMap = 1 + (baked - 1) * (0.3f + 2.4f * sunColor);
        const float light = (fromSides + (fromAbove - fromSides) * std::abs(facing.y) + sunColor * sun) * occlusion * lightMap;
        return surface * (light + (1 - light) * glow);
    };
    return toBytes({channel(color.r, ambient.equator.r, vertical.r, Warm.r),
                    channel(color.g, ambient.equator.g, vertical.g, Warm.g),
                    channel(color.b, ambient.equator.b, vertical.b, Warm.b), 1});
}

/// True if a sphere may be visible. Most of a crowd is outside of the screen.
bool ScenePass::isInView(Vec3 position, float radius) const {
    const Vec3 offset = position - mCamera->transform().position();
    const float ahead = std::max(dot(offset, mForward), mCamera->nearPlane);
    const float metre = mCamera->pixelsPerMetre(ahead);
    const auto width = static_cast<float>(device().screenWidth), height = static_cast<float>(device().screenHeight);
    const float x = mCamera->center.x * width + dot(offset, mRight) * metre,
                y = mCamera->center.y * height - dot(offset, mUp) * metre;
    const float margin = radius * metre;
    return x > -margin && x < width + margin && y > -margin && y < height + margin;
}

void ScenePass::collect(const BoxFigure& figure) {
    const Vec3 position = figure.transform().position(), scale = figure.transform().scale() * figure.size;
    if (scale.x <= 0) return;
    const float radius = std::max(figure.boundingRadius() + std::abs(figure.wave), figure.shadow);
    if (!isInView(position, radius * std::max({scale.x, scale.y, scale.z}))) return;
    const Quat rotation = figure.transform().rotation() * Quat::fromAxisAngle({1, 0, 0}, -figure.fall);
    constexpr float FarAway = 1000;  // an orthographic camera sees all models from the same direction
    const Vec3 toEye = mCamera->orthographicSize > 0 ? mForward * -FarAway : mCamera->transform().position() - position;
    const Vec3 eye = rotation.inverse() * toEye * (1 / scale.y);
    const std::vector<uint8_t>* const hidden = mHidden.of(figure, eye);
    const float swing = std::sin(figure.phase);
    for (size_t i = 0; i < figure.boxes.size(); ++i) {
        const Box* const box = figure.boxes[i].get();
        if (!box) continue;
        auto [center, limb] = box->poseAt(swing, figure.raise);
        Quat boxRotation = rotation * limb;
        if (figure.wave != 0) {
            constexpr float Bend = 1.6f;  // radians per metre
            const float phase = figure.phase + Bend * center.z;
            center.x += figure.wave * std::sin(phase);
            boxRotation = boxRotation * Quat::fromAxisAngle({0, 1, 0}, figure.wave * Bend * std::cos(phase));
        }
        // Each box lies a little nearer to the camera than the one before: surfaces in one plane would show stripes.
        constexpr float DepthStep = 0.0005f;
        const Vec3 at = position + rotation * (center * scale) - mForward * (DepthStep * static_cast<float>(i));
        const Vec3 half = box->size * scale * 0.5f;
        if (!isInView(at, std::abs(half.x) + std::abs(half.y) + std::abs(half.z))) continue;
        const bool hasTint = box->tint >= 0 && static_cast<size_t>(box->tint) < figure.colors.size();
        const Color base = hasTint ? figure.colors[static_cast<size_t>(box->tint)] : box->color;
        const auto mixTone = [&](float channel, float tone) { return channel + (tone - channel) * figure.tone.a; };
        const Color color{mixTone(base.r, figure.tone.r), mixTone(base.g, figure.tone.g), mixTone(base.b, figure.tone.b), 1};
        addBox(at, boxRotation, half, box->top, box->glows ? 1.0f : 0.0f, color, hidden ? (*hidden)[i] : 0);
    }
    if (figure.shadow > 0) mShadowList.push_back({position + Vec3{0, 0.04f * scale.y, 0}, figure.shadow * scale.x});
}

/// Adds the faces of a box that are turned to the camera and not in `hidden`. `half` is half of its size, and `top` the
/// width of its top relative to the base. Computes the light once per face, because a software renderer needs the time.
void ScenePass::addBox(Vec3 center, Quat rotation, Vec3 half, float top, float glow, Color color, uint8_t hidden) {
    constexpr float BaseOcclusion = 0.92f;  // each box is a little darker at its base
    const Vec3 right = rotation * Vec3{1, 0, 0}, up = rotation * Vec3{0, 1, 0}, front = rotation * Vec3{0, 0, 1};
    const Vec3 x = right * half.x, y = up * half.y, z = front * half.z;
    const Vec3 eye = mCamera->transform().position() - center;
    const auto facesCamera = [&](Vec3 facing, Vec3 point) {
        return dot(facing, mCamera->orthographicSize > 0 ? mForward * -1 : eye - point) > 0;
    };
    const float baked = bakedLight().brightnessAt(center);
    const auto lit = [&](Vec3 facing, float occlusion) { return shade(facing, occlusion, glow, color, baked); };
    // Adds two triangles that share the diagonal that is shorter on the screen: software renderers draw blocks of
    // pixels along an edge for both triangles.
    const auto add = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d, ColorBytes below, ColorBytes above) {
        const Vertex first{center + a, below}, second{center + b, below}, third{center + c, above}, fourth{center + d, above};
        const auto lengthOnScreen = [&](Vec3 edge) { return dot(edge, edge) - dot(edge, mForward) * dot(edge, mForward); };
        if (lengthOnScreen(d - a) < lengthOnScreen(c - b))
            mVertices.insert(mVertices.end(), {second, first, fourth, third});
        else
            mVertices.insert(mVertices.end(), {first, second, third, fourth});
    };
    // `out` leads from the centre to the face, `across` from there to its right edge. The face leans inwards if the top is
    // smaller.
    const auto addSide = [&](int face, Vec3 out, Vec3 across, Vec3 facing, float depth) {
        if ((hidden & face) || !facesCamera(facing * (2 * half.y) + up * (depth * (1 - top)), out - y)) return;
        const Vec3 leftEdge = out - across, rightEdge = out + across;
        add(leftEdge - y, rightEdge - y, leftEdge * top + y, rightEdge * top + y, lit(facing, BaseOcclusion), lit(facing, 1));
    };
    addSide(HiddenFaces::Right, x, z, right, half.x);
    addSide(HiddenFaces::Left, x * -1, z, right * -1, half.x);
    addSide(HiddenFaces::Front, z, x, front, half.z);
    addSide(HiddenFaces::Back, z * -1, x, front * -1, half.z);
    const auto addTopOrBottom = [&](int face, Vec3 out, float size, Vec3 facing, float occlusion) {
        if ((hidden & face) || !facesCamera(facing, out)) return;
        constexpr float Wide = 0.5f;  // metres; the light map is read for each vertex of a wider box, such as the ground
        const ColorBytes uniformColor = lit(facing, occlusion);
        for (const Vec3 corner : {(x + z) * -size, (x - z) * size, (z - x) * size, (x + z) * size}) {
            const Vec3 at = center + out + corner;
            const bool isWide = half.x > Wide;
            mVertices.push_back(
                {at, isWide ? shade(facing, occlusion, glow, color, bakedLight().brightnessAt(at)) : uniformColor});
        }
    };
    addTopOrBottom(HiddenFaces::Top, y, top, up, 1);
    addTopOrBottom(HiddenFaces::Bottom, y * -1, 1, up * -1, BaseOcclusion);
}

/// Selects a shader of the scene and sets the uniforms of `CameraShader`.
void ScenePass::setCamera(const RenderBatch& batch) const {
    const Vec3 position = mCamera->transform().position();
    const Quat inverse = mCamera->transform().rotation().inverse();
    const float metre = mCamera->pixelsPerMetre(1);
    batch.use();
    batch.set("cameraPosition", {position.x, position.y, position.z});
    batch.set("inverseRotation", {inverse.x, inverse.y, inverse.z, inverse.w});
    batch.set("zoom", {metre * 2 / static_cast<float>(device().screenWidth),
                       metre * 2 / static_cast<float>(device().screenHeight)});
    batch.set("shift", {mCamera->center.x * 2 - 1, 1 - mCamera->center.y * 2});
    batch.set("range", {mCamera->nearPlane, mCamera->farPlane, mCamera->orthographicSize > 0 ? 0.0f : 1.0f});
}

/// Returns the opacity of the player's own effects. It decreases when their marks would cover much of the screen.
float ScenePass::playerEffectOpacity() const {
    constexpr float MaxCoverage = 0.2f;  // part of the screen up to which the effects keep their full opacity
    constexpr float MinOpacity = 0.45f;
    constexpr float RoundPart = 0.75f;  // part of a square that a round mark covers
    const auto width = static_cast<float>(device().screenWidth), height = static_cast<float>(device().screenHeight);
    float covered = 0;
    for (const Mark* mark : Mark::all()) {
        const Effect* const effect = mark->effect();
        const float progress = mark->progress();
        if (!effect || effect->isHostile || progress < 0 || progress > 1) continue;
        const Vec3 at = mCamera->worldToScreen(mark->transform().toWorld(mark->center));
        if (at.z < mCamera->nearPlane) continue;
        // Treats the mark as a square that faces the camera; `half` is half of its side in pixels.
        const float size = std::abs(sizeAt(mark->size, progress) * mark->transform().scale().x);
        const float half = std::sqrt(std::abs(mark->radius.x * mark->radius.y)) * size * mCamera->pixelsPerMetre(at.z);
        const auto visible = [half](float middle, float screen) {
            return std::max(std::min(middle + half, screen) - std::max(middle - half, 0.0f), 0.0f) / screen;
        };
        const float opacity = (1 - mark->hole * mark->hole) * colorAt(mark->colors, progress).a;
        covered += visible(at.x, width) * visible(at.y, height) * opacity;
    }
    return std::clamp(MaxCoverage / std::max(covered * RoundPart, 0.001f), MinOpacity, 1.0f);
}

/// Draws the transparent models over the opaque scene; `firstFace` is the first face of the first one. Writes a model's
/// depth before its colour, so that its own far sides do not show through it.
void ScenePass::drawTransparentModels(size_t firstFace) {
    constexpr float MinOpacity = 0.25f;  // at fade 1
    if (mTransparent.empty()) return;
    setCamera(mBoxes);
    glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
    glDepthFunc(GL_LEQUAL);
    for (const auto& [fade, end] : mTransparent) {
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        mBoxes.drawFaces(firstFace, end / 4);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glBlendColor(0, 0, 0, 1 - (1 - MinOpacity) * fade);
        mBoxes.drawFaces(firstFace, end / 4);
        firstFace = end / 4;
    }
    glDepthFunc(GL_LESS);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
}

void ScenePass::draw(const Camera& camera) {
    mCamera = &camera;
    mForward = camera.transform().forward();
    mRight = camera.transform().rotation() * Vec3{1, 0, 0};
    mUp = camera.transform().rotation() * Vec3{0, 1, 0};
    mPlayerEffectOpacity = playerEffectOpacity();

    mHidden.beginFrame();
    mVertices.clear();
    mShapeList.clear();
    mShadowList.clear();
    // On the ground: discs and marks, telegraphs of enemies above
    // them, then the models' shadows. The shapes in the air follow.
    for (const Disc* disc : Disc::all())
        if (!disc->facesCamera) collect(*disc);
    for (const bool isHostile : {false, true})
        for (const Mark* mark : Mark::all()) {
            const Effect* const effect = mark->effect();
            if (!mark->facesCamera && (effect && effect->isHostile) == isHostile) collect(*mark);
        }
    const size_t onGround = mShapeList.size();
    // Models from front to back, so that the depth test skips hidden
    // pixels. Sorted by their far end: the ground comes last.
    mFigures.clear();
    for (const BoxFigure* figure : BoxFigure::all()) {
        const Vec3 offset = figure->transform().position() - camera.transform().position();
        mFigures.emplace_back(dot(offset, mForward) + figure->boundingRadius(), figure);
    }
    std::ranges::sort(mFigures, {}, &std::pair<float, const BoxFigure*>::first);
    for (const auto& [distance, figure] : mFigures)
        if (figure->fade <= 0) collect(*figure);
    const size_t opaqueEnd = mVertices.size();
    mTransparent.clear();
    for (const auto& [distance, figure] : mFigures)
        if (figure->fade > 0) {
            collect(*figure);
            mTransparent.emplace_back(figure->fade, mVertices.size());
        }
    const size_t effectsBegin = mVertices.size();  // cubes and shards, which are opaque
    for (const Disc* disc : Disc::all())
        if (disc->facesCamera) collect(*disc);
    for (const Mark* mark : Mark::all())
        if (mark->facesCamera)
            collect(*mark);
        else if (!mark->fill.keys.empty() && mark->through <= 0)
            collect(*mark, true);  // telegraphs are also drawn over the crowd
    for (const Ribbon* ribbon : Ribbon::all()) collect(*ribbon);
    for (const Sparks* sparks : Sparks::all()) collect(*sparks);
    for (const Mark* mark : Mark::all())
        if (mark->through > 0 && !mark->facesCamera) collect(*mark, true);  // last: no explosion hides the ring below the hero

    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    setCamera(mBoxes);
    mBoxes.uploadFaces(mVertices);
    mBoxes.drawFaces(0, opaqueEnd / 4);
    mBoxes.drawFaces(effectsBegin / 4, mVertices.size() / 4);

    glEnable(GL_BLEND);
    glDepthMask(GL_FALSE);
    setCamera(mShapes);
    mShapes.set("metre", {camera.pixelsPerMetre(1)});
    mShapes.draw(GL_TRIANGLE_STRIP, 4, mShapeList, 0, onGround);
    setCamera(mShadows);
    mShadows.draw(GL_TRIANGLE_STRIP, 4, mShadowList);
    mShapes.use();
    mShapes.draw(GL_TRIANGLE_STRIP, 4, mShapeList, onGround, mShapeList.size());
    glDepthMask(GL_TRUE);
    drawTransparentModels(opaqueEnd / 4);
    glDisable(GL_DEPTH_TEST);
}
