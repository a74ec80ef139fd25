#include "assets/prefab_node.h"
#include "foundation/log.h"
#include "platform/class_binding.h"
#include "platform/scene/baked_light.h"
#include "platform/scene/renderables.h"

// The light of 3D maps. Templates and scripts use these classes by their names.

namespace {
/// The colours of the ambient light.
struct Ambient : Object {
    Color groundColor{0, 0, 0, 0}, skyColor{0, 0, 0, 0}, equatorColor{0, 0, 0, 0};
    void Show() const { ambientLight() = {skyColor, equatorColor, groundColor}; }
};

/// The root of the lobby's map. Scripts switch its ambient light between day, night and rain.
class MapScene : public PrefabNode {
   public:
    Ref<Transform> mMainLight, mFillLight;
    std::shared_ptr<Ambient> mNight = makeRecord<Ambient>(), mRain = makeRecord<Ambient>();

    void InitData(Color groundColor, Color skyColor, Color equatorColor) {
        mDefaultAmbient.groundColor = groundColor;
        mDefaultAmbient.skyColor = skyColor;
        mDefaultAmbient.equatorColor = equatorColor;
    }
    void ShowNightAmbient(bool show) { (show && mNight ? *mNight : mDefaultAmbient).Show(); }
    void ShowRainAmbient(bool show) { (show && mRain ? *mRain : mDefaultAmbient).Show(); }
    void resetAmbient() { mDefaultAmbient.Show(); }
    void ShowTime(int32_t) {}  // no effect, kept for scripts

   private:
    Ambient mDefaultAmbient;
};

/// A light map: the baked brightness of the ground on a grid, in rows from south to north with one hexadecimal digit for each
/// grid point. 0 halves the brightness, 8 keeps it, f is the brightest. Only `lightmapColor` is drawn.
struct CusLightMapData : Object {
    std::vector<std::string> lightmapColor, lightmapDir, shadowMask;
    bool Equal(const CusLightMapData& other) const {
        return lightmapColor == other.lightmapColor && lightmapDir == other.lightmapDir;
    }
};
/// Assigns a light map to an object. `lightmapScaleOffset` is the distance of the grid points along x and z, then x and z of the
/// first one, in metres. Only the light map of the ground, `LightMap::terrainData`, is drawn.
struct MeshLightMapData : Object {
    int32_t lightmapIndex = 0;
    std::vector<float> lightmapScaleOffset;
    Ref<BoxFigure> render;
};
struct TerrainLightMapData : MeshLightMapData {};

/// Converts a light map. `place` is the `lightmapScaleOffset` of the ground.
BakedLight parseLightMap(const std::vector<std::string>& rows, const std::vector<float>& place) {
    if (rows.size() < 2 || rows[0].size() < 2 || place.size() != 4 || place[0] <= 0 || place[1] <= 0)
        throw FormatError("a light map needs at least two rows of two digits, and four numbers for cell size and origin");
    BakedLight light{
        .origin = {place[2], place[3]}, .cellSize = {place[0], place[1]}, .columns = rows[0].size(), .brightness = {}};
    for (const std::string& row : rows) {
        if (row.size() != light.columns) throw FormatError("the rows of a light map must have the same length");
        for (const char letter : row) {
            const size_t digit = std::string_view("0123456789abcdef").find(letter);
            if (digit == std::string_view::npos) throw FormatError("a light map may only contain digits from 0 to f");
            light.brightness.push_back(0.5f + static_cast<float>(digit) / 16);
        }
    }
    return light;
}

/// Sets a scene's ambient light and light map while it is enabled. To change the light map, scripts set
/// `terrainData.lightmapIndex` and call `ApplyLightMap`.
struct LightMap : Component {
    std::shared_ptr<Ambient> lightProbs;
    std::vector<std::shared_ptr<CusLightMapData>> lightMapDatas;
    std::vector<std::shared_ptr<MeshLightMapData>> meshLights;
    Color _lightMapHDR;  // not used, kept for templates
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
        bakedLight() = isLit ? parseLightMap(lightMapDatas[index]->lightmapColor, terrainData->lightmapScaleOffset)
                             : BakedLight();
    }
    void AddLightMap(std::shared_ptr<CusLightMapData> data) {
        lightMapDatas.push_back(std::move(data));
        Log::d("light Count=", lightMapDatas.size());
    }
    /// Lists all models below `parent` in `meshLights`. Models that were listed before keep their data.
    void SaveAllLightMap(Transform& parent) {
        const auto before = std::exchange(meshLights, {});
        SaveAllMeshLightMap(parent, before);
    }
    void SaveAllMeshLightMap(Transform& parent, const std::vector<std::shared_ptr<MeshLightMapData>>& before) {
        if (BoxFigure* figure = parent.object().get<BoxFigure>()) {
            const auto isOfFigure = [figure](const auto& data) { return data && data->render.get() == figure; };
            const auto known = std::ranges::find_if(before, isOfFigure);
            meshLights.push_back(known == before.end() ? makeRecord<MeshLightMapData>() : *known);
            meshLights.back()->render = figure;
        }
        for (Transform* child : parent.children()) SaveAllMeshLightMap(*child, before);
    }
};

ClassBinding<Ambient> ambient("Ambient", {
    {"groundColor", &Ambient::groundColor},
    {"skyColor", &Ambient::skyColor},
    {"equatorColor", &Ambient::equatorColor},
    {"Show", &Ambient::Show},
});
ClassBinding<MapScene, PrefabNode> mapScene("MapScene", {
    {"mMainLight", &MapScene::mMainLight},
    {"mFillLight", &MapScene::mFillLight},
    {"mNight", &MapScene::mNight},
    {"mRain", &MapScene::mRain},
    {"InitData", &MapScene::InitData},
    {"ShowNightAmbient", &MapScene::ShowNightAmbient},
    {"ShowRainAmbient", &MapScene::ShowRainAmbient},
    {"resetAmbient", &MapScene::resetAmbient},
    {"ShowTime", &MapScene::ShowTime},
});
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
