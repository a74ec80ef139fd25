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
        logError(fmt::format("{} on {}: hooks that switch each other on and off; stopped", className(*this),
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

/// The only place that calls the enable and disable hooks.
void Component::updateRunningState() {
    if (mRoutines && (mIsDestroyed || !mObject->mActiveInHierarchy)) stopCoroutines(*this);
    const bool on = !mIsDestroyed && mAwake && mEnabled && mObject->mActiveInHierarchy;
    if (on == mIsRunning) return;
    mIsRunning = on;
    const uint32_t frame = loop().time().frame;
    if (on) {
        // Off and on again within a frame loses no step, but the start comes first.
        const bool goesOn = mDisabledFrame == frame && (mStarted || loop().mLastStartFrame != frame);
        mFirstFrame = goesOn ? mPreviousFirstFrame : frame + 1;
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

void Component::remove() {
    if (this == &transform()) throw InvalidOperation("a scene object cannot lose its transform");
    if (!mIsDestroyed) loop().mComponentsToDestroy.push_back(this);
}

// ------------------------------------------------------------------ scene objects

SceneObject& SceneObject::create(std::string name, Transform* parent) {
    SceneObject& made = createDeferred(std::move(name), parent, true);
    made.runAwake();
    return made;
}

SceneObject& SceneObject::createDeferred(std::string name, Transform* parent, bool active) {
    if (parent && parent->isDestroyed()) throw InvalidOperation("an object that ends takes no child");
    Loop& loop = Loop::get();
    auto* made = new SceneObject;
    made->name = std::move(name);
    made->mId = loop.mNextId++;
    made->mActive = active;
    made->mTransform = new Transform;
    made->attachDeferred(made->mTransform, 0);
    if (parent) {
        made->mTransform->mParent = parent;
        parent->mChildren.push_back(made->mTransform);
    }
    made->mActiveInHierarchy = active && (!parent || parent->object().mActiveInHierarchy);
    loop.mObjects.push_back(made);
    return *made;
}

SceneObject::~SceneObject() = default;

void SceneObject::attach(Component* component, uint8_t steps, bool deferAwake) {
    std::unique_ptr<Component> owner(component);
    if (mIsDestroyed) throw InvalidOperation("an object that ends takes no component");
    Loop& loop = Loop::get();
    component->mObject = this;
    component->mId = loop.mNextId++;
    for (int step = 0; step < UpdateKindCount; ++step)
        if (steps >> step & 1) loop.mUpdateLists[step].push_back(component);
    if (steps & TracksTransform) mTransform->mMoveListeners.push_back(component);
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

/// The own flag or the parent changed: switches every component whose object came into the running tree or left it.
void SceneObject::updateActiveInHierarchy() {
    const bool inTree = mActive && (!parent() || parent()->mActiveInHierarchy);
    if (inTree == mActiveInHierarchy) return;
    static std::vector<Component*> changed;  // hooks may switch others meanwhile: each call has its own end of it
    const size_t first = changed.size();
    setActiveInHierarchy(inTree, changed);
    for (size_t i = first, end = changed.size(); i < end; ++i) changed[i]->updateRunningState();
    changed.resize(first);
}

void SceneObject::setActiveInHierarchy(bool inTree, std::vector<Component*>& changed) {
    mActiveInHierarchy = inTree;
    changed.insert(changed.end(), mComponents.begin(), mComponents.end());
    for (Transform* child : mTransform->mChildren)
        if (child->object().mActive) child->object().setActiveInHierarchy(inTree, changed);
}

void SceneObject::destroy() {
    if (mDestroyRequested || mIsDestroyed) return;
    mDestroyRequested = true;
    Loop::get().mObjectsToDestroy.push_back(this);
}

void SceneObject::destroyNow() {
    if (mIsDestroyed) return;
    Loop& loop = Loop::get();
    loop.destroyTree(*this);
    if (Transform* parent = mTransform->mParent) std::erase(parent->mChildren, mTransform);
    std::vector<SceneObject*> objects;
    collectTree(objects);
    for (SceneObject* object : objects) {
        for (Component* component : object->mComponents) HandleTable::release(*component);
        HandleTable::release(*object);
    }
}

// ------------------------------------------------------------------ for scripts and templates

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
    {"AddComponent", method([](SceneObject& self, const std::string& name) { return &componentClass(name).addComponent(self, false); })},
    {"GetComponent", method([](SceneObject& self, const std::string& name) { return componentOf(self, name); })},
    {"Destroy", &SceneObject::destroy},
});
