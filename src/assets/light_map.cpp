#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scene/baked_light.h"
#include "assets/map_scene.h"

namespace {
/// One light for the ground, in rows from south to north: a digit for each place, from 0, half as bright, over 8, as it is, to f.
struct CusLightMapData : Object {
    std::vector<std::string> lightmapColor, lightmapDir, shadowMask;
    bool Equal(const CusLightMapData& other) const { return lightmapColor == other.lightmapColor && lightmapDir == other.lightmapDir; }
};
/// Which of them lies on a thing, and where: metres between two digits along x and z, then x and z of the first. It is the ground's
/// that is seen.
struct MeshLightMapData : Object {
    int32_t lightmapIndex = 0;
    std::vector<float> lightmapScaleOffset;
    Ref<BoxFigure> render;
};
struct TerrainLightMapData : MeshLightMapData {};

BakedLight parseLightMap(const std::vector<std::string>& rows, const std::vector<float>& place) {
    if (rows.size() < 2 || rows[0].size() < 2 || place.size() != 4 || place[0] <= 0 || place[1] <= 0)
        throw FormatError("a light map has at least two rows of two digits, and four numbers that say where it lies");
    BakedLight light{.origin = {place[2], place[3]}, .cellSize = {place[0], place[1]}, .columns = rows[0].size(), .brightness = {}};
    for (const std::string& row : rows) {
        if (row.size() != light.columns) throw FormatError("all rows of a light map are equally long");
        for (const char letter : row) {
            const size_t digit = std::string_view("0123456789abcdef").find(letter);
            if (digit == std::string_view::npos) throw FormatError("a light map is made of digits from 0 to f");
            light.brightness.push_back(0.5f + static_cast<float>(digit) / 16);
        }
    }
    return light;
}

/// The light of a scene comes with the scene and goes with it. Scripts may choose another of its maps and apply that.
struct LightMap : Component {
    std::shared_ptr<Ambient> lightProbs;
    std::vector<std::shared_ptr<CusLightMapData>> lightMapDatas;
    std::vector<std::shared_ptr<MeshLightMapData>> meshLights;
    Color _lightMapHDR;
    std::shared_ptr<TerrainLightMapData> terrainData;
    AmbientLight mPreviousAmbient;

    void onEnable() override {
        mPreviousAmbient = ambientLight();
        ApplyLightMap();
    }
    void onDisable() override {
        ambientLight() = mPreviousAmbient;
        bakedLight() = {};
    }
    void ApplyLightMap() const {
        Log::d("ApplyLightMap-------------------");
        if (lightProbs) lightProbs->Show();
        const size_t index = terrainData ? static_cast<size_t>(terrainData->lightmapIndex) : lightMapDatas.size();
        const bool isLit = index < lightMapDatas.size() && lightMapDatas[index];
        bakedLight() = isLit ? parseLightMap(lightMapDatas[index]->lightmapColor, terrainData->lightmapScaleOffset) : BakedLight();
    }
    void AddLightMap(std::shared_ptr<CusLightMapData> data) {
        lightMapDatas.push_back(std::move(data));
        Log::d("light Count=", lightMapDatas.size());
    }
    /// Notes all figures below a place anew. What was known of one stays.
    void SaveAllLightMap(Transform& parent) {
        const auto before = std::exchange(meshLights, {});
        SaveAllMeshLightMap(parent, before);
    }
    void SaveAllMeshLightMap(Transform& parent, const std::vector<std::shared_ptr<MeshLightMapData>>& before) {
        if (BoxFigure* figure = parent.object().get<BoxFigure>()) {
            const auto known = std::ranges::find_if(before, [figure](const auto& one) { return one && one->render.get() == figure; });
            meshLights.push_back(known == before.end() ? std::make_shared<MeshLightMapData>() : *known);
            meshLights.back()->render = figure;
        }
        for (Transform* child : parent.children()) SaveAllMeshLightMap(*child, before);
    }
};
ClassBinding<CusLightMapData> lightData("LightMap.CusLightMapData", {
    {"lightmapColor", &CusLightMapData::lightmapColor},
    {"lightmapDir", &CusLightMapData::lightmapDir},
    {"shadowMask", &CusLightMapData::shadowMask},
    {"Equal", &CusLightMapData::Equal},
});
ClassBinding<MeshLightMapData> meshData("LightMap.MeshLightMapData", {
    {"lightmapIndex", &MeshLightMapData::lightmapIndex},
    {"lightmapScaleOffset", &MeshLightMapData::lightmapScaleOffset},
    {"render", &MeshLightMapData::render},
});
ClassBinding<TerrainLightMapData, MeshLightMapData> terrainData("LightMap.TerrainLightMapData", {});
ClassBinding<LightMap, Component> lightMap("LightMap", {
    {"lightProbs", &LightMap::lightProbs},
    {"lightMapDatas", &LightMap::lightMapDatas},
    {"terrainData", &LightMap::terrainData},
    {"meshLights", &LightMap::meshLights},
    {"_lightMapHDR", &LightMap::_lightMapHDR},
    {"ApplyLightMap", &LightMap::ApplyLightMap},
    {"AddLightMap", &LightMap::AddLightMap},
    {"SetLightProb", method([](LightMap& self, const std::shared_ptr<Ambient>& light) { self.lightProbs = light; })},
    {"SaveAllLightMap", &LightMap::SaveAllLightMap},
});
}  // namespace
