#include "view/view.h"

#include <algorithm>

#include "platform/device.h"
#include "platform/ui.h"

/// The panels of all backdrops on the screen, the furthest first.
static PaintList backdrops() {
    std::vector<Backdrop*> all = Backdrop::shown();
    std::ranges::stable_sort(all, {}, &Backdrop::depth);
    const ui::Root& root = ui::Root::get();
    const float unit = root.unit(), stretch = root.width() / 1280;
    PaintList list;
    for (const Backdrop* backdrop : all)
        for (const auto& panel : backdrop->panels) {
            const float x = panel->rect.x * stretch, y = panel->rect.y;
            const float width = panel->rect.width > 0 ? panel->rect.width : root.width() - x;
            const float height = panel->rect.height > 0 ? panel->rect.height : root.height() - y;
            Quad quad;
            quad.rect = {x * unit, y * unit, width * unit, height * unit};
            quad.clip = {0, 0, root.width() * unit, root.height() * unit};
            quad.radius = panel->radius * unit;
            quad.top = panel->top;
            quad.bottom = panel->bottom;
            list.push_back(quad);
        }
    return list;
}

void View::draw() {
    const Camera* camera = Camera::main();
    const Color background = camera ? camera->background : Color{0, 0, 0, 1};
    glViewport(0, 0, device().screenWidth, device().screenHeight);
    glClearColor(background.r, background.g, background.b, 1);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);  // colours come multiplied by their alpha

    mFlat.draw(backdrops());
    if (camera) mScene.draw(*camera);
    mFlat.draw(ui::Root::get().paintList());
}
