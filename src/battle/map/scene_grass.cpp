#include "battle/map/scene_grass.h"

#include "platform/class_binding.h"

void SceneGrass::onAwake() {
    *mBound = {transform().position(), {mWidth * 0.5f, 2, mHeight * 0.5f}};
    SceneItemMgr::GetInstance().AddGrass(*this);
}

static ClassBinding<SceneGrass, Component> sceneGrass("SceneStatic.SceneGrass", {
    {"mWidth", &SceneGrass::mWidth},
    {"mHeight", &SceneGrass::mHeight},
    {"mBound", &SceneGrass::mBound},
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
