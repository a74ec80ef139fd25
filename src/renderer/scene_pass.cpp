#include "renderer/scene_pass.h"

#include <algorithm>
#include <cmath>

#include "platform/system/device.h"
#include "platform/scene/baked_light.h"

// A camera without matrices: turn the point into the camera's space, then scale it to the screen.
static constexpr const char* CameraShader = R"(#version 330 core
uniform vec3 eye;
uniform vec4 turnedBack;   // the inverse of the camera's rotation
uniform vec2 zoom, shift;  // to the screen's half size
uniform vec3 range;        // near, far, 1 for perspective
vec3 rotate(vec4 q, vec3 v) { return v + 2.0 * cross(q.xyz, cross(q.xyz, v) + q.w * v); }
vec4 look(vec3 world) {
    vec3 at = rotate(turnedBack, world - eye);
    float w = mix(1.0, at.z, range.z);
    float depth = range.z > 0.5 ? (at.z * (range.y + range.x) - 2.0 * range.y * range.x) / (range.y - range.x)
                                : (2.0 * at.z - range.y - range.x) / (range.y - range.x);
    return vec4(at.xy * zoom + shift * w, depth, w);
}
)";

static constexpr const char* BoxVertex = R"(
layout(location=0) in vec3 place;
layout(location=1) in vec4 tint;
out vec3 color;
void main() {
    color = tint.rgb;
    gl_Position = look(place);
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
layout(location=5) in vec4 look4;    // border, fill, lane, light
layout(location=6) in vec3 sector;
layout(location=7) in vec4 nearTint;
layout(location=8) in vec4 farTint;
layout(location=9) in vec4 edgeTint;
uniform float metre;                 // pixels, one metre before the camera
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
    kind = look4;
    gl_Position = look(world);
    side = vec4(sector, 1.2 * gl_Position.w / metre);
})";
// One way for all shapes: how far inside of its outline a point lies says everything.
static constexpr const char* ShapeFragment = R"(#version 330 core
in vec2 at;
in vec4 color;
flat in vec4 edge, form, kind, side;
out vec4 result;
void main() {
    vec2 place = at * form.xy, gap = form.xy - abs(place);
    float r = mix(length(at), max(abs(at.x), abs(at.y)), kind.z), pixel = side.w;
    float inside = mix((1.0 - r) * form.x, min(gap.x, gap.y), kind.z);
    float soft = clamp(inside / max(form.w * form.x, pixel), 0.0, 1.0);
    inside = min(inside, min((r - form.z) * form.x, side.x * place.y - side.y * abs(place.x) + side.z));
    float cover = soft * soft * (3.0 - 2.0 * soft) * clamp(inside / pixel, 0.0, 1.0);
    float reached = mix(r, at.y * 0.5 + 0.5, kind.z) < kind.y ? 1.0 : 0.4;
    vec4 c = mix(vec4(color.rgb, color.a * reached), edge, clamp((kind.x - inside) / pixel, 0.0, 1.0));
    float alpha = c.a * cover;
    result = vec4(c.rgb * alpha, alpha * (1.0 - kind.w));
})";

// A crowd has hundreds of them, so they do without all that other shapes can do.
static constexpr const char* ShadowVertex = R"(
layout(location=0) in vec4 disc;     // its middle and radius
out vec2 at;
void main() {
    at = (vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0) * 0.95;  // nothing is seen of what is further out
    gl_Position = look(disc.xyz + vec3(at.x, 0.0, at.y) * disc.w);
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
             {{3, GL_FLOAT, offsetof(Vertex, place)}, {4, GL_UNSIGNED_BYTE, offsetof(Vertex, color)}}, RenderBatch::PerVertex),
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

/// A surface in the light of the place and of the sun. What glows takes less notice of both. `baked` is how bright it is there:
/// what lies in the shade is also a little bluer, what is lit a little warmer.
static ColorBytes shade(Vec3 facing, float foot, float glow, Color color, float baked) {
    constexpr Vec3 Sun{0.275f, 0.778f, -0.568f};  // from the front, above and to the right
    constexpr Color Warm{0.32f, 0.30f, 0.25f};
    const AmbientLight& around = ambientLight();
    const Color& sky = facing.y > 0 ? around.sky : around.ground;
    const float sun = std::max(dot(facing, Sun), 0.0f);
    const auto part = [&](float own, float beside, float above, float warm) {
        const float there = 1 + (baked - 1) * (0.3f + 2.4f * warm);
        const float light = (beside + (above - beside) * std::abs(facing.y) + warm * sun) * foot * there;
        return own * (light + (1 - light) * glow);
    };
    return toBytes({part(color.r, around.equator.r, sky.r, Warm.r), part(color.g, around.equator.g, sky.g, Warm.g),
                    part(color.b, around.equator.b, sky.b, Warm.b), 1});
}

/// False for what lies beside the screen: most of a crowd does.
bool ScenePass::isInView(Vec3 place, float radius) const {
    const Vec3 way = place - mCamera->transform().position();
    const float ahead = std::max(dot(way, mForward), mCamera->nearPlane);
    const float metre = mCamera->pixelsPerMetre(ahead);
    const auto width = static_cast<float>(device().screenWidth), height = static_cast<float>(device().screenHeight);
    const float x = mCamera->center.x * width + dot(way, mRight) * metre,
                y = mCamera->center.y * height - dot(way, mUp) * metre;
    const float room = radius * metre;
    return x > -room && x < width + room && y > -room && y < height + room;
}

void ScenePass::collect(const BoxFigure& figure) {
    const Vec3 place = figure.transform().position(), scale = figure.transform().scale() * figure.size;
    if (scale.x <= 0) return;
    const float reach = std::max(figure.boundingRadius() + std::abs(figure.wave), figure.shadow);
    if (!isInView(place, reach * std::max({scale.x, scale.y, scale.z}))) return;
    const Quat rotation = figure.transform().rotation() * Quat::fromAxisAngle({1, 0, 0}, -figure.fall);
    constexpr float Beyond = 1000;  // without perspective all are seen from the same side
    const Vec3 toEye = mCamera->orthographicSize > 0 ? mForward * -Beyond : mCamera->transform().position() - place;
    const Vec3 eye = rotation.inverse() * toEye * (1 / scale.y);
    const std::vector<uint8_t>* const hidden = mHidden.of(figure, eye);
    const float swing = std::sin(figure.phase);
    for (size_t i = 0; i < figure.boxes.size(); ++i) {
        const Box* const box = figure.boxes[i].get();
        if (!box) continue;
        auto [center, limb] = box->poseAt(swing, figure.raise);
        Quat turned = rotation * limb;
        if (figure.wave != 0) {
            constexpr float Bend = 1.6f;  // radians a metre
            center.x += figure.wave * std::sin(figure.phase + Bend * center.z);
            turned = turned * Quat::fromAxisAngle({0, 1, 0}, figure.wave * Bend * std::cos(figure.phase + Bend * center.z));
        }
        const Vec3 at = place + rotation * (center * scale), half = box->size * scale * 0.5f;
        if (!isInView(at, std::abs(half.x) + std::abs(half.y) + std::abs(half.z))) continue;
        const bool tinted = box->tint >= 0 && static_cast<size_t>(box->tint) < figure.colors.size();
        const Color own = tinted ? figure.colors[static_cast<size_t>(box->tint)] : box->color;
        const auto toned = [&](float part, float tone) { return part + (tone - part) * figure.tone.a; };
        const Color color{toned(own.r, figure.tone.r), toned(own.g, figure.tone.g), toned(own.b, figure.tone.b), 1};
        addBox(at, turned, half, box->top, box->glows ? 1.0f : 0.0f, color, hidden ? (*hidden)[i] : 0);
    }
    if (figure.shadow > 0) mShadowList.push_back({place + Vec3{0, 0.04f * scale.y, 0}, figure.shadow * scale.x});
}

/// Only the sides that face the camera, and each is lit once: without a graphics card every corner counts.
void ScenePass::addBox(Vec3 center, Quat rotation, Vec3 half, float top, float glow, Color color, uint8_t hidden) {
    constexpr float Foot = 0.92f;  // each box is a little darker there
    const Vec3 right = rotation * Vec3{1, 0, 0}, up = rotation * Vec3{0, 1, 0}, front = rotation * Vec3{0, 0, 1};
    const Vec3 x = right * half.x, y = up * half.y, z = front * half.z;
    const Vec3 eye = mCamera->transform().position() - center;
    const auto isInView = [&](Vec3 facing, Vec3 point) {
        return dot(facing, mCamera->orthographicSize > 0 ? mForward * -1 : eye - point) > 0;
    };
    const float baked = bakedLight().brightnessAt(center);
    const auto lit = [&](Vec3 facing, float foot) { return shade(facing, foot, glow, color, baked); };
    // Two triangles, which meet in the shorter diagonal: what lies along their edges is painted for both.
    const auto add = [&](Vec3 a, Vec3 b, Vec3 c, Vec3 d, ColorBytes below, ColorBytes above) {
        const Vertex first{center + a, below}, second{center + b, below}, third{center + c, above}, fourth{center + d, above};
        const auto seen = [&](Vec3 way) { return dot(way, way) - dot(way, mForward) * dot(way, mForward); };
        if (seen(d - a) < seen(c - b))
            mVertices.insert(mVertices.end(), {second, first, fourth, third});
        else
            mVertices.insert(mVertices.end(), {first, second, third, fourth});
    };
    // A side stands so far out, is so wide, and leans inwards where the top is smaller.
    const auto addSide = [&](int side, Vec3 out, Vec3 across, Vec3 facing, float depth) {
        if (!(hidden & side) && isInView(facing * (2 * half.y) + up * (depth * (1 - top)), out - y))
            add(out - across - y, out + across - y, (out - across) * top + y, (out + across) * top + y, lit(facing, Foot), lit(facing, 1));
    };
    addSide(HiddenFaces::Right, x, z, right, half.x);
    addSide(HiddenFaces::Left, x * -1, z, right * -1, half.x);
    addSide(HiddenFaces::Front, z, x, front, half.z);
    addSide(HiddenFaces::Back, z * -1, x, front * -1, half.z);
    const auto addLid = [&](int side, Vec3 out, float size, Vec3 facing, float foot) {
        if ((hidden & side) || !isInView(facing, out)) return;
        constexpr float Wide = 0.5f;  // over such a side the light goes from corner to corner
        const ColorBytes all = lit(facing, foot);
        for (const Vec3 way : {(x + z) * -size, (x - z) * size, (z - x) * size, (x + z) * size}) {
            const Vec3 at = center + out + way;
            mVertices.push_back({at, half.x > Wide ? shade(facing, foot, glow, color, bakedLight().brightnessAt(at)) : all});
        }
    };
    addLid(HiddenFaces::Top, y, top, up, 1);
    addLid(HiddenFaces::Bottom, y * -1, 1, up * -1, Foot);
}

void ScenePass::setCamera(const RenderBatch& through) const {
    const Vec3 eye = mCamera->transform().position();
    const Quat back = mCamera->transform().rotation().inverse();
    const float metre = mCamera->pixelsPerMetre(1);
    through.use();
    through.set("eye", {eye.x, eye.y, eye.z});
    through.set("turnedBack", {back.x, back.y, back.z, back.w});
    through.set("zoom", {metre * 2 / static_cast<float>(device().screenWidth),
                         metre * 2 / static_cast<float>(device().screenHeight)});
    through.set("shift", {mCamera->center.x * 2 - 1, 1 - mCamera->center.y * 2});
    through.set("range", {mCamera->nearPlane, mCamera->farPlane, mCamera->orthographicSize > 0 ? 0.0f : 1.0f});
}

/// How much is seen of the player's own plates: the more of the screen they would cover, the less.
float ScenePass::playerEffectOpacity() const {
    constexpr float Enough = 0.2f, Palest = 0.45f;  // parts of the screen, of their colour
    float covered = 0;
    for (const Mark* mark : Mark::all()) {
        const Effect* const effect = mark->effect();
        const float way = mark->progress();
        if (!effect || effect->isHostile || way < 0 || way > 1) continue;
        const float size = sizeAt(mark->size, way) * mark->transform().scale().x;
        const float area = mark->radius.x * mark->radius.y * size * size * (1 - mark->hole * mark->hole);
        covered += area * colorAt(mark->colors, way).a;
    }
    const float metre = mCamera->pixelsPerMetre(length(mCamera->transform().position()));
    const auto pixels = static_cast<float>(device().screenWidth * device().screenHeight);
    return std::clamp(Enough / std::max(covered * 3 * metre * metre / pixels, 0.001f), Palest, 1.0f);
}

/// After everything else, from the corner on where the solid ones end. Their depth comes first: so one sees what is behind such a
/// figure, and nothing of its own far sides.
void ScenePass::drawTransparentModels(size_t face) {
    constexpr float Left = 0.25f;
    if (mTransparent.empty()) return;
    setCamera(mBoxes);
    glBlendFunc(GL_CONSTANT_ALPHA, GL_ONE_MINUS_CONSTANT_ALPHA);
    glDepthFunc(GL_LEQUAL);
    for (const auto& [fade, end] : mTransparent) {
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        mBoxes.drawFaces(face, end / 4);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glBlendColor(0, 0, 0, 1 - (1 - Left) * fade);
        mBoxes.drawFaces(face, end / 4);
        face = end / 4;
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
    // The ground first: marks, what warns of a hit above them, then the figures' shadows. Everything in the air
    // follows.
    for (const Disc* disc : Disc::all())
        if (!disc->facesCamera) collect(*disc);
    for (const bool warns : {false, true})
        for (const Mark* mark : Mark::all()) {
            const Effect* const effect = mark->effect();
            if (!mark->facesCamera && (effect && effect->isHostile) == warns) collect(*mark);
        }
    const size_t onGround = mShapeList.size();
    // The nearest first: what lies behind them is not painted at all. The ground reaches far and comes last.
    mFigures.clear();
    for (const BoxFigure* figure : BoxFigure::all())
        mFigures.emplace_back(dot(figure->transform().position() - camera.transform().position(), mForward) + figure->boundingRadius(), figure);
    std::ranges::sort(mFigures, {}, &std::pair<float, const BoxFigure*>::first);
    for (const auto& [distance, figure] : mFigures)
        if (figure->fade <= 0) collect(*figure);
    const size_t solid = mVertices.size();
    mTransparent.clear();
    for (const auto& [distance, figure] : mFigures)
        if (figure->fade > 0) {
            collect(*figure);
            mTransparent.emplace_back(figure->fade, mVertices.size());
        }
    const size_t flying = mVertices.size();  // cubes and shards of effects begin here, solid ones too
    for (const Disc* disc : Disc::all())
        if (disc->facesCamera) collect(*disc);
    for (const Mark* mark : Mark::all())
        if (mark->facesCamera)
            collect(*mark);
        else if (!mark->fill.keys.empty() || mark->through > 0)
            collect(*mark, true);  // a crowd must not hide what will strike, nor where the hero is
    for (const Ribbon* ribbon : Ribbon::all()) collect(*ribbon);
    for (const Sparks* sparks : Sparks::all()) collect(*sparks);

    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    setCamera(mBoxes);
    mBoxes.uploadFaces(mVertices);
    mBoxes.drawFaces(0, solid / 4);
    mBoxes.drawFaces(flying / 4, mVertices.size() / 4);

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
    drawTransparentModels(solid / 4);
    glDisable(GL_DEPTH_TEST);
}
