#include "platform/class_table.h"
#include "ui/map_scene.h"

namespace {
/// The light of a scene comes with the scene and goes with it.
struct LightMap : Component {
    std::shared_ptr<Ambient> lightProbs;
    AmbientLight mBefore;
    void onEnable() override {
        mBefore = ambientLight();
        ApplyLightMap();
    }
    void onDisable() override { ambientLight() = mBefore; }
    void ApplyLightMap() const {
        if (lightProbs) lightProbs->Show();
    }
};
Define<LightMap, Component> lightMap("LightMap", {{"lightProbs", &LightMap::lightProbs}, {"ApplyLightMap", &LightMap::ApplyLightMap}});
}  // namespace
