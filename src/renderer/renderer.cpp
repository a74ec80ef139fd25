#include "renderer/renderer.h"

#include <algorithm>

#include "platform/ui/ui.h"
#include "platform/system/device.h"
#include "platform/scene/effect.h"

static Rect screenRect() {
    const ui::Root& root = ui::Root::get();
    return {0, 0, root.width() * root.unit(), root.height() * root.unit()};
}

/// Adds the panels of all animated or all static backdrops to mList, from back to front. Animated are those within an `Effect`.
void Renderer::collectBackdrops(bool animated) {
    mBackdrops.clear();
    for (const Backdrop* backdrop : Backdrop::all())
        if ((backdrop->object().getInParents<Effect>() != nullptr) == animated)
            mBackdrops.insert(std::ranges::upper_bound(mBackdrops, backdrop->depth, {}, &Backdrop::depth), backdrop);
    const ui::Root& root = ui::Root::get();
    const float unit = root.unit();
    const float stretch = root.width() / 1280;  // backdrops are designed for the least width of a screen, in UI units
    for (const Backdrop* backdrop : mBackdrops) {
        const Vec3 offset = backdrop->transform().position();
        for (const auto& panel : backdrop->panels) {
            if (!panel) continue;
            const float x = panel->rect.x * stretch + offset.x, y = panel->rect.y + offset.y;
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
    Quad& fill = mList.emplace_back();
    fill.rect = fill.clip = screenRect();
    fill.top = fill.bottom = {background.r, background.g, background.b, 1};
    collectBackdrops(false);
    if (mBackdrops.empty()) {  // a battle has none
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

/// Draws a `Quad::Scene`: the scene as its camera sees it, within the quad's clip rectangle and above everything drawn before.
void Renderer::drawScene(const Quad& quad) {
    const auto bottom = static_cast<float>(device().screenHeight) - quad.clip.y - quad.clip.height;
    glEnable(GL_SCISSOR_TEST);
    glScissor(toInt(quad.clip.x), toInt(bottom), toInt(quad.clip.width), toInt(quad.clip.height));
    glClear(GL_DEPTH_BUFFER_BIT);
    mScene.draw(*quad.camera);
    glDisable(GL_SCISSOR_TEST);
}

void Renderer::draw() {
    const Camera* camera = Camera::main();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // for premultiplied alpha
    drawBackdrops(camera ? camera->background : Color{0, 0, 0, 1});
    glClear(GL_DEPTH_BUFFER_BIT);
    if (camera) mScene.draw(*camera);
    mList.clear();
    ui::Root::get().paintAll(mList);
    const auto drawUi = [this] { mQuadPass.draw(mList); };
    if (!mFrameCache.drawCached(mList, drawUi)) drawUi();
}
