#include "foundation/singleton.h"

#include <vector>

#include "platform/class_binding.h"

std::recursive_mutex& instanceLock() {
    static std::recursive_mutex lock;
    return lock;
}

static std::vector<void (*)()>& instances() {
    static std::vector<void (*)()> destroyFunctions;
    return destroyFunctions;
}
void registerInstance(void (*destroy)()) { instances().push_back(destroy); }
void unregisterInstance(void (*destroy)()) { std::erase(instances(), destroy); }
void destroyInstances() {
    while (!instances().empty()) instances().back()();
}

SceneObject* Global::GlobalObj() {
    static Ref<SceneObject> object;
    if (!object) try {
            object = &SceneObject::create("Global");
            object->keepAcrossScenes();
        } catch (const std::exception& error) {
            Log::e("e=", error.what());
        }
    return object.get();
}

static ClassBinding<Global> global("Global", {{"GlobalObj", property(&Global::GlobalObj)}});
