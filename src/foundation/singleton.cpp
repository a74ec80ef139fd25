#include "foundation/singleton.h"

#include <vector>

#include "platform/class_table.h"

std::recursive_mutex& instanceLock() {
    static std::recursive_mutex lock;
    return lock;
}

static std::vector<void (*)()>& instances() {
    static std::vector<void (*)()> made;
    return made;
}
void rememberInstance(void (*drop)()) { instances().push_back(drop); }
void forgetInstance(void (*drop)()) { std::erase(instances(), drop); }
void dropInstances() {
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

static Define<Global> global("Global", {{"GlobalObj", getter(&Global::GlobalObj)}});
