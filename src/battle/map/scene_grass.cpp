#include "battle/map/scene_grass.h"

#include "platform/class_binding.h"

void SceneGrass::onAwake() {
    mBound = {transform().position(), {mWidth * 0.5f, 2, mHeight * 0.5f}};
    SceneItemMgr::GetInstance().AddGrass(*this);
}

static ClassBinding<SceneGrass, Component> sceneGrass("SceneStatic.SceneGrass", {
    {"mWidth", &SceneGrass::mWidth},
    {"mHeight", &SceneGrass::mHeight},
    {"mBound", property(+[](SceneGrass& self) { return std::make_shared<Bounds>(self.mBound); })},
    {"mBuildCount", &SceneGrass::mBuildCount},
    {"Show", &SceneGrass::Show},
    {"Hide", &SceneGrass::Hide},
});
static ClassBinding<SceneNode> sceneNode("SceneStatic.SceneNode", {
    {"mId", &SceneNode::mId},
    {"size", &SceneNode::size},
    {"center", &SceneNode::center},
    {"mDataLst", property(&SceneNode::items)},
    {"Add", method([](SceneNode& self, SceneGrass& grass) { self.Add(grass); })},
    {"Trigger", method([](SceneNode& self, RecordPtr<Bounds> detector, std::function<void(SceneGrass*)> handler) {
         self.Trigger(*detector, [&](SceneGrass& grass) { handler(&grass); });
     })},
});
static ClassBinding<SceneItemMgr> sceneItemMgr("SceneStatic.SceneItemMgr", {
    {"GetInstance", property(&SceneItemMgr::GetInstance)},
    {"mNodeDict", property(+[](SceneItemMgr& self) { return self.nodes().all(); })},
    {"AddGrass", &SceneItemMgr::AddGrass},
    {"AddBuild", method([](SceneItemMgr& self, RecordPtr<Bounds> bound) { self.AddBuild(*bound); })},
    {"RemoveBuild", method([](SceneItemMgr& self, RecordPtr<Bounds> bound) { self.RemoveBuild(*bound); })},
    {"Clear", &SceneItemMgr::Clear},
});

// ------------------------------------------------------------------ what scenes say about doors and levers, for scripts

namespace {
struct MapController;
struct MapControllerData : Object {
    int32_t mState = 0;
    Ref<MapController> mController;
};
struct MapControlled : Component {
    std::vector<std::shared_ptr<MapControllerData>> mControllerLst;
};
struct MapController : Component {
    int32_t mDefaultState = 0, mMaxState = 0, mResetTime = 5;
    bool mLoop = false;
    std::vector<Ref<MapControlled>> mControlledLst;
};
struct MapObstruct : Component {
    int32_t mType = 0, mId = 0;
};
struct DoorController : Component {};

ClassBinding<MapControllerData> controllerData("MapComponent.MapControllerData", {
    {"mState", &MapControllerData::mState},
    {"mController", &MapControllerData::mController},
});
ClassBinding<MapControlled, Component> controlled("MapComponent.MapControlled", {{"mControllerLst", &MapControlled::mControllerLst}});
ClassBinding<MapController, Component> controller("MapComponent.MapController", {
    {"mDefaultState", &MapController::mDefaultState},
    {"mMaxState", &MapController::mMaxState},
    {"mLoop", &MapController::mLoop},
    {"mResetTime", &MapController::mResetTime},
    {"mControlledLst", &MapController::mControlledLst},
});
ClassBinding<MapObstruct, Component> obstruct("MapComponent.MapObstruct", {{"mType", &MapObstruct::mType}, {"mId", &MapObstruct::mId}});
ClassBinding<DoorController, Component> door("MapComponent.DoorController", {});
}  // namespace
