#include <algorithm>

#include "battle/units/unit_mgr.h"
#include "platform/class_binding.h"
#include "platform/loop.h"
#include "platform/scene/renderables.h"

namespace {
/// Trees and roofs on its object or below it fade while the hero is behind them. The camera never turns and they never move, so what
/// each of them covers on the picture is found once.
class ClearView : public Component {
   public:
    void update() override {
        constexpr float Seconds = 0.2f;
        constexpr Vec3 Middle{0, 1, 0};  // of the hero, who is 2 m high and half as wide
        const UnitMgr* const units = UnitMgr::TryGetInstance();
        const Camera* const camera = Camera::main();
        if (!units || !units->mMajor || !camera) return;
        if (length(mForward) == 0) initView(camera->transform());
        const Vec3 hero = toView(units->mMajor->Pos() + Middle);
        const float step = loop().time().dt / Seconds;
        for (Occluder& cover : mOccluders) {
            const auto hides = [hero](const Area& area) {
                return area.middle.z < hero.z && std::abs(area.middle.x - hero.x) < area.half.x + 0.3f &&
                       std::abs(area.middle.y - hero.y) < area.half.y + 0.5f;
            };
            const bool isBefore = std::ranges::any_of(cover.areas, hides);
            if (isBefore || cover.figure->fade > 0)
                cover.figure->fade = std::clamp(cover.figure->fade + (isBefore ? step : -step), 0.0f, 1.0f);
        }
    }

   private:
    struct Area {
        Vec3 middle, half;  ///< to the right and up on the picture; z is how far behind it
    };
    struct Occluder {
        BoxFigure* figure;
        std::vector<Area> areas;
    };
    void initView(const Transform& camera) {
        mRight = camera.rotation() * Vec3{1, 0, 0};
        mUp = camera.rotation() * Vec3{0, 1, 0};
        mForward = camera.forward();
        collectOccluders(transform());
    }
    Vec3 toView(Vec3 place) const { return {dot(place, mRight), dot(place, mUp), dot(place, mForward)}; }

    void collectOccluders(const Transform& at) {
        if (auto* const figure = at.object().get<BoxFigure>()) {
            Occluder cover{figure, {}};
            for (const auto& box : figure->boxes)
                if (box) add(cover.areas, at, *box);
            if (!cover.areas.empty()) mOccluders.push_back(std::move(cover));
        }
        for (const Transform* child : at.children()) collectOccluders(*child);
    }
    /// Whoever stands behind something lower is seen all the same.
    void add(std::vector<Area>& areas, const Transform& at, const Box& box) const {
        constexpr float MinOccluderHeight = 1.3f;
        const auto [center, turned] = box.poseAt(0, 0);
        const Vec3 middle = at.toWorld(center);
        Vec3 half;
        float top = middle.y;
        for (const Vec3 edge : {Vec3{box.size.x, 0, 0}, Vec3{0, box.size.y, 0}, Vec3{0, 0, box.size.z}}) {
            const Vec3 way = at.toWorld(center + turned * edge * 0.5f) - middle, part = toView(way);
            half = half + Vec3{std::abs(part.x), std::abs(part.y), 0};
            top += std::abs(way.y);
        }
        if (top > MinOccluderHeight) areas.push_back({toView(middle), half});
    }

    std::vector<Occluder> mOccluders;
    Vec3 mRight, mUp, mForward;
};
ClassBinding<ClearView, Component> clearView("ClearView", {});
}  // namespace
