#include <algorithm>

#include "battle/units/unit_mgr.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/renderables.h"

namespace {
/// Fades out trees and roofs on its object and below it while the hero is behind them. The camera never turns and these objects
/// never move, so the screen area that each one covers is calculated only once.
class ClearView : public Component {
   public:
    void update() override {
        constexpr float Seconds = 0.2f;  // of a full fade
        constexpr Vec3 HeroCenter{0, 1, 0};
        // Half the size of the hero on the screen, without the edges: an object that covers only these does not fade.
        constexpr float HalfWidth = 0.3f, HalfHeight = 0.5f;
        const UnitMgr* const units = UnitMgr::TryGetInstance();
        const Camera* const camera = Camera::main();
        if (!units || !units->mMajor || !camera) return;
        if (length(mForward) == 0) initView(camera->transform());
        const Vec3 hero = toView(units->mMajor->Pos() + HeroCenter);
        const float fadeStep = loop().time().dt / Seconds;
        for (const Occluder& occluder : mOccluders) {
            BoxFigure* const figure = occluder.figure.get();
            if (!figure) continue;
            const auto hides = [hero](const Area& area) {
                return area.center.z < hero.z && std::abs(area.center.x - hero.x) < area.halfSize.x + HalfWidth &&
                       std::abs(area.center.y - hero.y) < area.halfSize.y + HalfHeight;
            };
            const bool isHidden = std::ranges::any_of(occluder.areas, hides);
            if (isHidden || figure->fade > 0)
                figure->fade = std::clamp(figure->fade + (isHidden ? fadeStep : -fadeStep), 0.0f, 1.0f);
        }
    }

   private:
    struct Area {
        Vec3 center, halfSize;  ///< in view space: right, up, and forward as the depth
    };
    struct Occluder {
        Ref<BoxFigure> figure;
        std::vector<Area> areas;
    };
    void initView(const Transform& camera) {
        mRight = camera.rotation() * Vec3{1, 0, 0};
        mUp = camera.rotation() * Vec3{0, 1, 0};
        mForward = camera.forward();
        collectOccluders(transform());
    }
    Vec3 toView(Vec3 pos) const { return {dot(pos, mRight), dot(pos, mUp), dot(pos, mForward)}; }

    void collectOccluders(const Transform& root) {
        if (auto* const figure = root.object().get<BoxFigure>()) {
            Occluder occluder{figure, {}};
            for (const auto& box : figure->boxes)
                if (box) add(occluder.areas, root, *box);
            if (!occluder.areas.empty()) mOccluders.push_back(std::move(occluder));
        }
        for (const Transform* child : root.children()) collectOccluders(*child);
    }
    /// Adds the screen area that a box covers. Boxes up to 1.3 m high are left out, because they do not hide the hero.
    void add(std::vector<Area>& areas, const Transform& owner, const Box& box) const {
        constexpr float MinOccluderHeight = 1.3f;
        const auto [center, rotation] = box.poseAt(0, 0);
        const Vec3 boxCenter = owner.toWorld(center);
        Vec3 halfSize;
        float top = boxCenter.y;
        for (const Vec3 edge : {Vec3{box.size.x, 0, 0}, Vec3{0, box.size.y, 0}, Vec3{0, 0, box.size.z}}) {
            const Vec3 offset = owner.toWorld(center + rotation * edge * 0.5f) - boxCenter, viewOffset = toView(offset);
            halfSize = halfSize + Vec3{std::abs(viewOffset.x), std::abs(viewOffset.y), 0};
            top += std::abs(offset.y);
        }
        if (top > MinOccluderHeight) areas.push_back({toView(boxCenter), halfSize});
    }

    std::vector<Occluder> mOccluders;
    Vec3 mRight, mUp, mForward;
};
ClassBinding<ClearView, Component> clearView("ClearView", {});
}  // namespace
