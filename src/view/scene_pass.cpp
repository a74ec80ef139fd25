#include "view/scene_pass.h"

#include <cmath>

#include "platform/device.h"

// A camera without matrices: turn the point into the camera's space, then scale it to the screen.
static constexpr const char* Look = R"(#version 330 core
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
layout(location=0) in vec3 center;
layout(location=1) in vec4 rotation;
layout(location=2) in vec3 halfSize;
layout(location=3) in vec2 topGlow;
layout(location=4) in vec4 tint;
out vec3 color;
const vec3 Sun = vec3(0.275, 0.778, -0.568);   // from the front, above and to the right
uniform vec3 skyLight, equatorLight, groundLight;
const int Corners[6] = int[](0, 1, 2, 2, 1, 3);
void main() {
    int face = gl_VertexID / 6, corner = Corners[gl_VertexID % 6], axis = face / 2;
    float side = face % 2 == 0 ? 1.0 : -1.0;
    vec3 normal = vec3(0), across = vec3(0), up = vec3(0);
    normal[axis] = side;
    across[(axis + 1) % 3] = 1.0;
    up[(axis + 2) % 3] = side;
    vec3 at = normal + across * (float(corner & 1) * 2.0 - 1.0) + up * (float(corner >> 1) * 2.0 - 1.0);
    float foot = at.y > 0.0 ? 1.0 : 0.92;      // each box is a little darker at its foot
    if (at.y > 0.0) at.xz *= topGlow.x;
    vec3 facing = rotate(rotation, normal);
    vec3 sky = mix(equatorLight, facing.y > 0.0 ? skyLight : groundLight, abs(facing.y));
    vec3 light = (sky + vec3(0.32, 0.30, 0.25) * max(dot(facing, Sun), 0.0)) * foot;
    color = min(tint.rgb * mix(light, vec3(1.0), topGlow.y), 1.0);
    gl_Position = look(center + rotate(rotation, at * halfSize));
})";
static constexpr const char* BoxFragment = R"(#version 330 core
in vec3 color;
out vec4 result;
void main() { result = vec4(color, 1.0); })";

static constexpr const char* DiscVertex = R"(
layout(location=0) in vec3 center;
layout(location=1) in vec3 across;
layout(location=2) in vec3 up;
layout(location=3) in float form;
layout(location=4) in vec4 tint;
out vec2 at;
flat out vec4 color;
flat out float kind;
void main() {
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0 - 1.0;
    color = tint;
    kind = form;
    gl_Position = look(center + across * at.x + up * at.y);
})";
static constexpr const char* DiscFragment = R"(#version 330 core
in vec2 at;
flat in vec4 color;
flat in float kind;
out vec4 result;
const float Soft = 0.0, Plate = 1.0, Ring = 2.0, Light = 3.0;
void main() {
    float r = length(at), inside = max(1.0 - r * r, 0.0);
    float alpha = inside * inside;
    if (kind == Plate) alpha = smoothstep(1.0, 0.96, r);
    if (kind == Ring) alpha = smoothstep(1.0, 0.97, r) * (smoothstep(0.88, 0.91, r) + 0.18);
    alpha *= color.a;
    result = vec4(color.rgb * alpha, kind == Light ? 0.0 : alpha);
})";

ScenePass::ScenePass()
    : mBoxes(std::string(Look) + BoxVertex, BoxFragment, sizeof(BoxInstance),
             {{3, GL_FLOAT, offsetof(BoxInstance, center)},
              {4, GL_FLOAT, offsetof(BoxInstance, rotation)},
              {3, GL_FLOAT, offsetof(BoxInstance, half)},
              {2, GL_FLOAT, offsetof(BoxInstance, top)},
              {4, GL_UNSIGNED_BYTE, offsetof(BoxInstance, color)}}),
      mDiscs(std::string(Look) + DiscVertex, DiscFragment, sizeof(DiscInstance),
             {{3, GL_FLOAT, offsetof(DiscInstance, center)},
              {3, GL_FLOAT, offsetof(DiscInstance, across)},
              {3, GL_FLOAT, offsetof(DiscInstance, up)},
              {1, GL_FLOAT, offsetof(DiscInstance, form)},
              {4, GL_UNSIGNED_BYTE, offsetof(DiscInstance, color)}}) {}

void ScenePass::collect(const BoxFigure& figure) {
    const Vec3 place = figure.transform().position(), scale = figure.transform().scale();
    const Quat rotation = figure.transform().rotation();
    for (const auto& box : figure.boxes) {
        if (!box) continue;
        Vec3 center = box->center;
        Quat turned = rotation;
        if (box->lean != 0 || box->bend != 0 || box->swing != 0) {
            const float bend = box->bend + box->swing * std::sin(figure.phase) - (box->isRaised ? figure.raise : 0);
            const Quat limb = Quat::about({0, 0, 1}, box->lean) * Quat::about({1, 0, 0}, bend);
            center = box->joint + limb * (center - box->joint);
            turned = rotation * limb;
        }
        const bool tinted = box->tint >= 0 && static_cast<size_t>(box->tint) < figure.colors.size();
        Color color = tinted ? figure.colors[static_cast<size_t>(box->tint)] : box->color;
        const auto flashed = [&](float part) { return part + (1 - part) * figure.flash; };
        color = {flashed(color.r), flashed(color.g), flashed(color.b), 1};
        mBoxList.push_back({place + rotation * (center * scale), turned, box->size * scale * 0.5f, box->top,
                            box->glows ? 1.0f : 0.0f, toBytes(color)});
    }
    if (figure.shadow > 0) {
        constexpr Color Shade{0.063f, 0.157f, 0.165f, 0.42f};
        const float radius = figure.shadow * scale.x;
        mDiscList.push_back(
            {place + Vec3{0, 0.03f * scale.y, 0}, {radius, 0, 0}, {0, 0, radius}, Disc::Soft, toBytes(Shade)});
    }
}

void ScenePass::collect(const Disc& disc, const Camera& camera) {
    const Vec3 scale = disc.transform().scale();
    const Quat rotation = disc.facesCamera ? camera.transform().rotation() : disc.transform().rotation();
    const Vec3 up = disc.facesCamera ? Vec3{0, 1, 0} : Vec3{0, 0, 1};
    mDiscList.push_back({disc.transform().toWorld(disc.center), rotation * Vec3{disc.radius.x * scale.x, 0, 0},
                         rotation * (up * (disc.radius.y * scale.y)), static_cast<float>(disc.form),
                         toBytes(disc.color)});
}

void ScenePass::look(const Instances& through, const Camera& camera) {
    const Vec3 eye = camera.transform().position();
    const Quat back = camera.transform().rotation().inverse();
    const float metre = camera.pixelsPerMetre(1);
    through.use();
    through.set("eye", {eye.x, eye.y, eye.z});
    through.set("turnedBack", {back.x, back.y, back.z, back.w});
    through.set("zoom", {metre * 2 / static_cast<float>(device().screenWidth),
                         metre * 2 / static_cast<float>(device().screenHeight)});
    through.set("shift", {camera.center.x * 2 - 1, 1 - camera.center.y * 2});
    through.set("range", {camera.nearPlane, camera.farPlane, camera.orthographicSize > 0 ? 0.0f : 1.0f});
}

void ScenePass::draw(const Camera& camera) {
    mBoxList.clear();
    mDiscList.clear();
    // Marks on the ground lie below the figures' shadows, everything in the air above.
    for (const Disc* disc : Disc::shown())
        if (!disc->facesCamera) collect(*disc, camera);
    for (const BoxFigure* figure : BoxFigure::shown()) collect(*figure);
    for (const Disc* disc : Disc::shown())
        if (disc->facesCamera) collect(*disc, camera);

    glEnable(GL_DEPTH_TEST);
    glDisable(GL_BLEND);
    look(mBoxes, camera);
    const AmbientLight& light = ambientLight();
    for (const auto& [name, color] :
         {std::pair{"skyLight", light.sky}, {"equatorLight", light.equator}, {"groundLight", light.ground}})
        mBoxes.set(name, {color.r, color.g, color.b});
    glEnable(GL_CULL_FACE);  // half of all faces look away
    glFrontFace(GL_CW);
    mBoxes.draw(GL_TRIANGLES, 36, mBoxList);
    glDisable(GL_CULL_FACE);

    glEnable(GL_BLEND);
    glDepthMask(GL_FALSE);
    look(mDiscs, camera);
    mDiscs.draw(GL_TRIANGLE_STRIP, 4, mDiscList);
    glDepthMask(GL_TRUE);
    glDisable(GL_DEPTH_TEST);
}
