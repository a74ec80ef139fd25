#include "platform/scene/object.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/class.h"
#include "platform/class_binding.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/coroutine.h"
#include "platform/scripts/report_error.h"

// ------------------------------------------------------------------ components

void Component::callHook(const char* name, void (Component::*hook)()) {
    Loop& loop = Loop::get();
    if (loop.mHookDepth >= 64) {
        logError(fmt::format("{} on {}: stopped, because hooks enable and disable each other without end", className(*this),
                             mObject->name));
        return;
    }
    ++loop.mHookDepth;
    struct Leave {
        int& depth;
        ~Leave() { --depth; }
    } leave{loop.mHookDepth};
    try {
        (this->*hook)();
    } catch (const std::exception& error) {
        logErrorThrottled(fmt::format("{}.{} on {}: {}", className(*this), name, mObject->name, error.what()));
        reportScriptError(error);
    }
}

/// Computes whether the component runs, and calls the enable or disable hook if that changed. Nothing else calls them.
void Component::updateRunningState() {
    if (mCoroutines && (mIsDestroyed || !mObject->mActiveInHierarchy)) stopCoroutines(*this);
    const bool isRunning = !mIsDestroyed && mAwake && mEnabled && mObject->mActiveInHierarchy;
    if (isRunning == mIsRunning) return;
    mIsRunning = isRunning;
    const uint32_t frame = loop().time().frame;
    if (isRunning) {
        // A component that is disabled and enabled again within one frame misses none of its updates. Only onStart must
        // come first.
        const bool continues = mDisabledFrame == frame && (mStarted || loop().mLastStartFrame != frame);
        mFirstFrame = continues ? mPreviousFirstFrame : frame + 1;
        if (!mStarted) loop().mToStart.push_back(this);
        callHook("onEnable", &Component::onEnable);
    } else {
        mPreviousFirstFrame = mFirstFrame;
        mDisabledFrame = frame;
        mFirstFrame = Never;
        callHook("onDisable", &Component::onDisable);
    }
}

void Component::setEnabled(bool enabled) {
    mEnabled = enabled;
    updateRunningState();
}

void Component::destroy() {
    if (this == &transform()) throw InvalidOperation("a scene object cannot lose its transform");
    if (!mIsDestroyed) loop().mComponentsToDestroy.push_back(this);
}

// ------------------------------------------------------------------ scene objects

SceneObject& SceneObject::create(std::string name, Transform* parent) {
    SceneObject& object = createDeferred(std::move(name), parent, true);
    object.runAwake();
    return object;
}

SceneObject& SceneObject::createDeferred(std::string name, Transform* parent, bool active) {
    if (parent && parent->isDestroyed()) throw InvalidOperation("a destroyed object cannot get a child");
    Loop& loop = Loop::get();
    auto* object = new SceneObject;
    object->name = std::move(name);
    object->mId = loop.mNextId++;
    object->mActive = active;
    object->mTransform = new Transform;
    object->attachDeferred(object->mTransform, 0);
    if (parent) {
        object->mTransform->mParent = parent;
        parent->mChildren.push_back(object->mTransform);
    }
    object->mActiveInHierarchy = active && (!parent || parent->object().mActiveInHierarchy);
    loop.mObjects.push_back(object);
    return *object;
}

SceneObject::~SceneObject() = default;

void SceneObject::attach(Component* component, uint8_t updates, bool deferAwake) {
    std::unique_ptr<Component> owner(component);
    if (mIsDestroyed) throw InvalidOperation("a destroyed object cannot get a component");
    Loop& loop = Loop::get();
    component->mObject = this;
    component->mId = loop.mNextId++;
    for (int kind = 0; kind < UpdateKindCount; ++kind)
        if (updates >> kind & 1) loop.mUpdateLists[kind].push_back(component);
    if (updates & TracksTransform) mTransform->mTransformListeners.push_back(component);
    mComponents.push_back(owner.release());
    if (deferAwake) return;
    component->mAwake = true;
    component->callHook("onAwake", &Component::onAwake);
    component->updateRunningState();
}

void SceneObject::runAwake() {
    std::vector<SceneObject*> objects;
    collectTree(objects);
    std::vector<Component*> woken;
    for (SceneObject* object : objects)
        for (Component* component : object->mComponents)
            if (!component->mAwake) woken.push_back(component);
    for (Component* component : woken) {
        component->mAwake = true;
        component->callHook("onAwake", &Component::onAwake);
    }
    for (Component* component : woken) component->updateRunningState();
}

void SceneObject::collectTree(std::vector<SceneObject*>& into) {
    into.push_back(this);
    for (Transform* child : mTransform->mChildren) child->object().collectTree(into);
}

SceneObject* SceneObject::find(std::string_view name) {
    for (SceneObject* object : Loop::get().mObjects)
        if (object->mActiveInHierarchy && !object->mIsDestroyed && object->name == name) return object;
    return nullptr;
}

SceneObject* SceneObject::findByTag(std::string_view tag) {
    for (SceneObject* object : Loop::get().mObjects)
        if (object->mActiveInHierarchy && !object->mIsDestroyed && object->tag == tag) return object;
    return nullptr;
}

void SceneObject::setActive(bool active) {
    mActive = active;
    updateActiveInHierarchy();
}

/// Called after the object's own flag or its parent changed. Updates all components below whose object became active or
/// inactive.
void SceneObject::updateActiveInHierarchy() {
    const bool isActive = mActive && (!parent() || parent()->mActiveInHierarchy);
    if (isActive == mActiveInHierarchy) return;
    static std::vector<Component*> changed;  // shared by nested calls from hooks: each uses the end of it
    const size_t first = changed.size();
    setActiveInHierarchy(isActive, changed);
    for (size_t i = first, end = changed.size(); i < end; ++i) changed[i]->updateRunningState();
    changed.resize(first);
}

void SceneObject::setActiveInHierarchy(bool isActive, std::vector<Component*>& changed) {
    mActiveInHierarchy = isActive;
    changed.insert(changed.end(), mComponents.begin(), mComponents.end());
    for (Transform* child : mTransform->mChildren)
        if (child->object().mActive) child->object().setActiveInHierarchy(isActive, changed);
}

void SceneObject::destroy() {
    if (mDestroyRequested || mIsDestroyed) return;
    mDestroyRequested = true;
    Loop::get().mObjectsToDestroy.push_back(this);
}

// ------------------------------------------------------------------ bindings

static const Class& componentClass(const std::string& name) {
    const Class* type = findClass(name);
    if (!type || !type->addComponent) throw ArgumentError("there is no component \"" + name + "\"");
    return *type;
}
Component* findComponent(const SceneObject& object, const Class& wanted) {
    for (Component* component : object.components()) {
        const Class* type = dynamicClassOf(*component);
        if (!component->isDestroyed() && type && type->is(wanted)) return component;
    }
    return nullptr;
}
static Component* componentOf(const SceneObject& object, const std::string& name) {
    return findComponent(object, componentClass(name));
}

static ClassBinding<Component> component("Component", {
    {"gameObject", property(&Component::object)},
    {"transform", property(&Component::transform)},
    {"enabled", property(&Component::enabled, &Component::setEnabled)},
    {"GetComponent", method([](Component& self, const std::string& name) { return componentOf(self.object(), name); })},
});
static ClassBinding<SceneObject> sceneObject("SceneObject", {
    {"new", +[](std::optional<std::string> name) { return &SceneObject::create(name.value_or("")); }},
    {"Find", &SceneObject::find},
    {"name", &SceneObject::name},
    {"tag", &SceneObject::tag},
    {"layer", &SceneObject::layer},
    {"transform", property(&SceneObject::transform)},
    {"activeSelf", property(&SceneObject::active)},
    {"activeInHierarchy", property(&SceneObject::activeInHierarchy)},
    {"SetActive", &SceneObject::setActive},
    {"AddComponent", method([](SceneObject& self, const std::string& name) {
         return &componentClass(name).addComponent(self, false);
     })},
    {"GetComponent", method([](SceneObject& self, const std::string& name) { return componentOf(self, name); })},
    {"Destroy", &SceneObject::destroy},
});
