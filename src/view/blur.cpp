#include "view/blur.h"

#include <algorithm>

#include "platform/device.h"

// Fills the viewport with the mean of four points around each place.
static constexpr const char* VertexShader = R"(#version 330 core
layout(location=0) in vec2 unused;
out vec2 uv;
void main() {
    uv = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(uv * 2.0 - 1.0 + unused, 0.0, 1.0);
})";
static constexpr const char* FragmentShader = R"(#version 330 core
in vec2 uv;
uniform sampler2D source;
uniform vec4 first, second;   // two points each, in pixels of the source
out vec4 result;
void main() {
    vec2 pixel = 1.0 / vec2(textureSize(source, 0));
    result = (texture(source, uv + first.xy * pixel) + texture(source, uv + first.zw * pixel) +
              texture(source, uv + second.xy * pixel) + texture(source, uv + second.zw * pixel)) * 0.25;
})";

Blur::Blur() : mCopy(VertexShader, FragmentShader, sizeof(Corner), {{2, GL_FLOAT, 0}}) {}

void Blur::resize(Picture& picture, int width, int height) {
    if (!picture.texture) {
        glGenTextures(1, &picture.texture);
        glGenFramebuffers(1, &picture.frame);
    }
    glBindTexture(GL_TEXTURE_2D, picture.texture);
    if (picture.width == width && picture.height == height) return;
    picture.width = width;
    picture.height = height;
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
    glBindFramebuffer(GL_FRAMEBUFFER, picture.frame);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture.texture, 0);
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

void Blur::drawInto(const Picture& picture) {
    glBindFramebuffer(GL_FRAMEBUFFER, picture.frame);
    glViewport(0, 0, picture.width, picture.height);
}

void Blur::copy(const Picture& from, std::initializer_list<float> taps) const {
    glBindTexture(GL_TEXTURE_2D, from.texture);
    const float* at = taps.begin();
    mCopy.set("first", {at[0], at[1], at[2], at[3]});
    mCopy.set("second", {at[4], at[5], at[6], at[7]});
    mCopy.draw(GL_TRIANGLE_STRIP, 4, mCorner);
}

bool Blur::begin(const Rect& area) {
    const int screenWidth = device().screenWidth, screenHeight = device().screenHeight;
    const int right = std::clamp(toInt(area.x + area.width), 0, screenWidth);
    const int top = std::clamp(toInt(area.y), 0, screenHeight);
    mLeft = std::clamp(toInt(area.x), 0, screenWidth);
    mBottom = screenHeight - std::clamp(toInt(area.y + area.height), 0, screenHeight);
    const int width = right - mLeft, height = screenHeight - top - mBottom;
    if (width <= 0 || height <= 0) return false;
    constexpr int Smaller = 8;
    resize(mWhole, width, height);
    for (Picture* picture : {&mSmall, &mSmeared})
        resize(*picture, std::max(width / Smaller, 1), std::max(height / Smaller, 1));

    drawInto(mWhole);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
    glViewport(-mLeft, -mBottom, screenWidth, screenHeight);  // every place is where it is on the screen
    return true;
}

void Blur::end(float size) {
    const float near = 0.5f, far = 0.5f + size;
    glDisable(GL_BLEND);
    mCopy.use();
    drawInto(mSmall);
    copy(mWhole, {1, 1, -1, 1, 1, 1, 1, -1});
    drawInto(mSmeared);
    copy(mSmall, {-near, -near, -near, near, near, near, near, -near});
    drawInto(mSmall);
    copy(mSmeared, {-far, -far, -far, far, far, far, far, -far});
    glEnable(GL_BLEND);

    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glViewport(mLeft, mBottom, mWhole.width, mWhole.height);
    copy(mSmall, {0, 0, 0, 0, 0, 0, 0, 0});
    glViewport(0, 0, device().screenWidth, device().screenHeight);
}
