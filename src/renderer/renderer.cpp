#include "renderer/renderer.h"

#include <algorithm>

#include "platform/ui/ui.h"
#include "platform/system/device.h"
#include "platform/scene/effect.h"

static Rect screenRect() {
    const ui::Root& root = ui::Root::get();
    return {0, 0, root.width() * root.unit(), root.height() * root.unit()};
}

/// The panels of those backdrops that have a clock and may drift, or of those that have none, the furthest first.
void Renderer::collectBackdrops(bool animated) {
    mBackdrops.clear();
    for (const Backdrop* one : Backdrop::all())
        if ((one->object().getInParents<Effect>() != nullptr) == animated)
            mBackdrops.insert(std::ranges::upper_bound(mBackdrops, one->depth, {}, &Backdrop::depth), one);
    const ui::Root& root = ui::Root::get();
    const float unit = root.unit(), stretch = root.width() / 1280;
    for (const Backdrop* backdrop : mBackdrops) {
        const Vec3 place = backdrop->transform().position();
        for (const auto& panel : backdrop->panels) {
            if (!panel) continue;
            const float x = panel->rect.x * stretch + place.x, y = panel->rect.y + place.y;
            const float width = panel->rect.width > 0 ? panel->rect.width : root.width() - x;
            const float height = panel->rect.height > 0 ? panel->rect.height : root.height() - y;
            Quad& quad = mList.emplace_back();
            quad.rect = {x * unit, y * unit, width * unit, height * unit};
            quad.clip = screenRect();
            quad.radius = panel->radius * unit;
            quad.top = panel->top;
            quad.bottom = panel->bottom;
        }
    }
}

void Renderer::drawBackdrops(Color background) {
    mList.clear();
    Quad& behind = mList.emplace_back();
    behind.rect = behind.clip = screenRect();
    behind.top = behind.bottom = {background.r, background.g, background.b, 1};
    collectBackdrops(false);
    if (mBackdrops.empty()) {  // as in a battle, where the ground fills the screen anyway
        glClearColor(background.r, background.g, background.b, 1);
        glClear(GL_COLOR_BUFFER_BIT);
    } else {
        if (mList != mCachedBackdrops) {
            mBackdropCache.resize(device().screenWidth, device().screenHeight);
            mBackdropCache.bind();
            mQuadPass.draw(mList, true);
            mCachedBackdrops = mList;
        }
        mBackdropCache.copyToScreen();
    }
    mList.clear();
    collectBackdrops(true);
    if (!mList.empty()) mQuadPass.draw(mList);
}

/// A scene within the interface. It has its own depth: what was drawn there before lies behind.
void Renderer::drawScene(const Quad& within) {
    const auto bottom = static_cast<float>(device().screenHeight) - within.clip.y - within.clip.height;
    glEnable(GL_SCISSOR_TEST);
    glScissor(toInt(within.clip.x), toInt(bottom), toInt(within.clip.width), toInt(within.clip.height));
    glClear(GL_DEPTH_BUFFER_BIT);
    mScene.draw(*within.camera);
    glDisable(GL_SCISSOR_TEST);
}

void Renderer::draw() {
    const Camera* camera = Camera::main();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // colours come multiplied by their alpha
    drawBackdrops(camera ? camera->background : Color{0, 0, 0, 1});
    glClear(GL_DEPTH_BUFFER_BIT);
    if (camera) mScene.draw(*camera);
    mList.clear();
    ui::Root::get().paintAll(mList);
    const auto paint = [this] { mQuadPass.draw(mList); };
    if (!mFrameCache.drawCached(mList, paint)) paint();
}
