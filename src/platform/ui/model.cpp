#include "platform/ui/model.h"

#include "platform/ui/root.h"
#include "platform/ui/binding_helpers.h"
#include "platform/system/device.h"
#include "platform/scene/renderables.h"

namespace ui {
/// Returns a position for the next model where no other camera sees
/// it: high above the scene, 100 metres from other models.
static Vec3 nextStagePosition() {
    static int count = 0;
    return {1000 + 100 * static_cast<float>(++count % 100), 2000, 0};
}

void Model::setTarget(SceneObject* target) {
    if (!mCamera) {
        constexpr float Distance = 50;  // metres
        sceneObject().transform().setPosition(nextStagePosition());
        SceneObject& eye = SceneObject::create("eye", &sceneObject().transform());
        eye.transform().setLocalPosition({0, 0, -Distance});
        mCamera = &eye.add<Camera>();
        mCamera->setEnabled(false);  // only `Quad::Scene` uses it; an enabled camera could become the main one
        mCamera->farPlane = 2 * Distance;
    }
    mTarget = target;
    if (!target) return;
    target->transform().setParent(&sceneObject().transform(), false);
    target->transform().setLocalPosition({});
}

void Model::paint(PaintList& list, const PaintContext& context) const {
    if (!mTarget || !mCamera || context.alpha <= 0) return;
    Quad quad = context.quad(bounds());
    if (quad.clip.width <= 0 || quad.clip.height <= 0 || quad.rect.height <= 0) return;
    const Vec2 base{quad.rect.x + quad.rect.width / 2, quad.rect.y + quad.rect.height};
    mCamera->center = {base.x / static_cast<float>(device().screenWidth), base.y / static_cast<float>(device().screenHeight)};
    // With this size `Camera::pixelsPerMetre` returns the element's height divided by `metres`.
    mCamera->orthographicSize = 360 * Root::get().unit() * metres / quad.rect.height;
    quad.kind = Quad::Scene;
    quad.camera = mCamera.get();
    list.push_back(quad);
}
}  // namespace ui

static ClassBinding<ui::Model, ui::Element> model("UI.Model", {
    {"new", &ui::createElement<ui::Model>},
    {"metres", &ui::Model::metres},
    {"target", property(&ui::Model::target, &ui::Model::setTarget)},
});
