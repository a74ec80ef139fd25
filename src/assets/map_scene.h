#pragma once
#include <memory>

#include "assets/prefab_node.h"
#include "platform/scene/renderables.h"

/// The colours of one kind of light.
struct Ambient : Object {
    Color groundColor{0, 0, 0, 0}, skyColor{0, 0, 0, 0}, equatorColor{0, 0, 0, 0};
    void Show() const;
};

/// The lobby's map: day, night and rain.
class MapScene : public PrefabNode {
   public:
    Ref<Transform> mMainLight, mFillLight;
    std::shared_ptr<Ambient> mNight = std::make_shared<Ambient>(), mRain = std::make_shared<Ambient>();

    void InitData(Color groundColor, Color skyColor, Color equatorColor);
    void ShowNightAmbient(bool show) { (show && mNight ? *mNight : mDefaultAmbient).Show(); }
    void ShowRainAmbient(bool show) { (show && mRain ? *mRain : mDefaultAmbient).Show(); }
    void resetAmbient() { mDefaultAmbient.Show(); }
    void ShowTime(int32_t) {}

   private:
    Ambient mDefaultAmbient;
};
