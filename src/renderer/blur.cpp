#include "renderer/blur.h"

#include <algorithm>

#include "platform/system/device.h"

// These shaders fill the viewport. Each pixel is the average of four samples of the source.
static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec2 zero;
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(uv * 2.0 - 1.0 + zero, 0.0, 1.0);
})";
static constexpr const char* FragmentShader = R"(#version 330 core
in vec2 uv;
uniform sampler2D source;
uniform vec4 first, second;   // two offsets each, in pixels of the source
out vec4 result;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(source, 0));
    result = (texture(source, uv + first.xy * pixel) + texture(source, uv + first.zw * pixel) +
              texture(source, uv + second.xy * pixel) + texture(source, uv + second.zw * pixel)) * 0.25;
})";

Blur::Blur() : mCopy(VertexShader, FragmentShader, sizeof(Instance), {{2, GL_FLOAT, 0}}) {}

void Blur::copy(const RenderTarget& from, std::initializer_list<float> offsets) const {
    glBindTexture(GL_TEXTURE_2D, from.texture);
    const float* at = offsets.begin();
    mCopy.set("first", {at[0], at[1], at[2], at[3]});
    mCopy.set("second", {at[4], at[5], at[6], at[7]});
    mCopy.draw(GL_TRIANGLE_STRIP, 4, mOneInstance);
}

bool Blur::begin(const Rect& area) {
    const int screenWidth = device().screenWidth, screenHeight = device().screenHeight;
    const int right = std::clamp(toInt(area.x + area.width), 0, screenWidth);
    const int top = std::clamp(toInt(area.y), 0, screenHeight);
    mLeft = std::clamp(toInt(area.x), 0, screenWidth);
    mBottom = screenHeight - std::clamp(toInt(area.y + area.height), 0, screenHeight);
    const int width = right - mLeft, height = screenHeight - top - mBottom;
    if (width <= 0 || height <= 0) return false;
    constexpr int Downscale = 8;
    mSource.resize(width, height);
    for (RenderTarget* target : {&mSmall, &mBlurred})
        target->resize(std::max(width / Downscale, 1), std::max(height / Downscale, 1));

    mSource.bind();
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glViewport(-mLeft, -mBottom, screenWidth, screenHeight);  // keeps screen coordinates valid
    return true;
}

void Blur::end(float size) {
    const float near = 0.5f, far = 0.5f + size;
    glDisable(GL_BLEND);
    mCopy.use();
    mSmall.bind();
    copy(mSource, {1, 1, -1, 1, 1, 1, 1, -1});
    mBlurred.bind();
    copy(mSmall, {-near, -near, -near, near, near, near, near, -near});
    mSmall.bind();
    copy(mBlurred, {-far, -far, -far, far, far, far, far, -far});
    glEnable(GL_BLEND);

    RenderTarget::bindScreen();
    glViewport(mLeft, mBottom, mSource.width, mSource.height);
    copy(mSmall, {0, 0, 0, 0, 0, 0, 0, 0});
    RenderTarget::bindScreen();
}
