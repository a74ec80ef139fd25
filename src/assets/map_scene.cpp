#include "assets/map_scene.h"

#include "platform/class_binding.h"

void Ambient::Show() const { ambientLight() = {skyColor, equatorColor, groundColor}; }

void MapScene::InitData(Color groundColor, Color skyColor, Color equatorColor) {
    mDefaultAmbient.groundColor = groundColor;
    mDefaultAmbient.skyColor = skyColor;
    mDefaultAmbient.equatorColor = equatorColor;
}

static ClassBinding<Ambient> ambient("Ambient", {
    {"groundColor", &Ambient::groundColor},
    {"skyColor", &Ambient::skyColor},
    {"equatorColor", &Ambient::equatorColor},
    {"Show", &Ambient::Show},
});
static ClassBinding<MapScene, PrefabNode> mapScene("MapScene", {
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
