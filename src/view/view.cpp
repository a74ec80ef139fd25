#include "view/view.h"

#include <algorithm>

#include "platform/interface/ui.h"
#include "platform/machine/device.h"

/// The panels of all backdrops on the screen, the furthest first.
void View::collectBackdrops(Color background) {
    const ui::Root& root = ui::Root::get();
    const float unit = root.unit(), stretch = root.width() / 1280;
    const Rect screen{0, 0, root.width() * unit, root.height() * unit};
    mList.clear();
    Quad& behind = mList.emplace_back();
    behind.rect = behind.clip = screen;
    behind.top = behind.bottom = {background.r, background.g, background.b, 1};

    mBackdrops.clear();
    for (const Backdrop* one : Backdrop::shown())
        mBackdrops.insert(std::ranges::upper_bound(mBackdrops, one->depth, {}, &Backdrop::depth), one);
    for (const Backdrop* backdrop : mBackdrops)
        for (const auto& panel : backdrop->panels) {
            if (!panel) continue;
            const float x = panel->rect.x * stretch, y = panel->rect.y;
            const float width = panel->rect.width > 0 ? panel->rect.width : root.width() - x;
            const float height = panel->rect.height > 0 ? panel->rect.height : root.height() - y;
            Quad& quad = mList.emplace_back();
            quad.rect = {x * unit, y * unit, width * unit, height * unit};
            quad.clip = screen;
            quad.radius = panel->radius * unit;
            quad.top = panel->top;
            quad.bottom = panel->bottom;
        }
}

void View::drawBackdrops(Color background) {
    collectBackdrops(background);
    if (mList != mInSky) {
        mSky.resize(device().screenWidth, device().screenHeight);
        mSky.use();
        mFlat.draw(mList, true);
        mInSky = mList;
    }
    mSky.show();
}

void View::draw() {
    const Camera* camera = Camera::main();
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // colours come multiplied by their alpha
    drawBackdrops(camera ? camera->background : Color{0, 0, 0, 1});
    glClear(GL_DEPTH_BUFFER_BIT);
    if (camera) mScene.draw(*camera);
    mList.clear();
    ui::Root::get().paintAll(mList);
    mFlat.draw(mList);
}
