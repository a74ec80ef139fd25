#include "platform/scene/object.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/class.h"
#include "platform/class_table.h"
#include "platform/log.h"
#include "platform/loop.h"
#include "platform/routine.h"
#include "platform/scripts/caught.h"

// ------------------------------------------------------------------ components

void Component::callHook(const char* name, void (Component::*hook)()) {
    Loop& loop = Loop::get();
    if (loop.mDepth >= 64) {
        logError(fmt::format("{} on {}: hooks that switch each other on and off; stopped", className(*this),
                             mObject->name));
        return;
    }
    ++loop.mDepth;
    struct Leave {
        int& depth;
        ~Leave() { --depth; }
    } leave{loop.mDepth};
    try {
        (this->*hook)();
    } catch (const std::exception& error) {
        logRepeating(fmt::format("{}.{} on {}: {}", className(*this), name, mObject->name, error.what()));
        tellScripts(error);
    }
}

/// The only place that calls the enable and disable hooks.
void Component::settle() {
    if (mRoutines && (mGone || !mObject->mInTree)) stopRoutines(*this);
    const bool on = !mGone && mAwake && mEnabled && mObject->mInTree;
    if (on == mOn) return;
    mOn = on;
    const uint32_t frame = loop().time().frame;
    if (on) {
        // Off and on again within a frame loses no step, but the start comes first.
        const bool goesOn = mOffSince == frame && (mStarted || loop().mStartsOver != frame);
        mRunsFrom = goesOn ? mRanFrom : frame + 1;
        if (!mStarted) loop().mToStart.push_back(this);
        callHook("onEnable", &Component::onEnable);
    } else {
        mRanFrom = mRunsFrom;
        mOffSince = frame;
        mRunsFrom = Never;
        callHook("onDisable", &Component::onDisable);
    }
}

void Component::setEnabled(bool enabled) {
    mEnabled = enabled;
    settle();
}

void Component::remove() {
    if (this == &transform()) throw InvalidOperation("a scene object cannot lose its transform");
    if (!mGone) loop().mAskedComponents.push_back(this);
}

// ------------------------------------------------------------------ scene objects

SceneObject& SceneObject::create(std::string name, Transform* parent) {
    SceneObject& made = createHeld(std::move(name), parent, true);
    made.wake();
    return made;
}

SceneObject& SceneObject::createHeld(std::string name, Transform* parent, bool active) {
    if (parent && parent->ended()) throw InvalidOperation("an object that ends takes no child");
    Loop& loop = Loop::get();
    auto* made = new SceneObject;
    made->name = std::move(name);
    made->mId = loop.mNextId++;
    made->mActive = active;
    made->mTransform = new Transform;
    made->attachHeld(made->mTransform, 0);
    if (parent) {
        made->mTransform->mParent = parent;
        parent->mChildren.push_back(made->mTransform);
    }
    made->mInTree = active && (!parent || parent->object().mInTree);
    loop.mObjects.push_back(made);
    return *made;
}

SceneObject::~SceneObject() = default;

void SceneObject::attach(Component* component, uint8_t steps, bool held) {
    std::unique_ptr<Component> owner(component);
    if (mGone) throw InvalidOperation("an object that ends takes no component");
    Loop& loop = Loop::get();
    component->mObject = this;
    component->mId = loop.mNextId++;
    for (int step = 0; step < StepCount; ++step)
        if (steps >> step & 1) loop.mSteps[step].push_back(component);
    if (steps & FollowsMoves) mTransform->mFollowers.push_back(component);
    mComponents.push_back(owner.release());
    if (held) return;
    component->mAwake = true;
    component->callHook("onAwake", &Component::onAwake);
    component->settle();
}

void SceneObject::wake() {
    std::vector<SceneObject*> objects;
    collect(objects);
    std::vector<Component*> woken;
    for (SceneObject* object : objects)
        for (Component* component : object->mComponents)
            if (!component->mAwake) woken.push_back(component);
    for (Component* component : woken) {
        component->mAwake = true;
        component->callHook("onAwake", &Component::onAwake);
    }
    for (Component* component : woken) component->settle();
}

void SceneObject::collect(std::vector<SceneObject*>& into) {
    into.push_back(this);
    for (Transform* child : mTransform->mChildren) child->object().collect(into);
}

SceneObject* SceneObject::find(std::string_view name) {
    for (SceneObject* object : Loop::get().mObjects)
        if (object->mInTree && !object->mGone && object->name == name) return object;
    return nullptr;
}

SceneObject* SceneObject::findByTag(std::string_view tag) {
    for (SceneObject* object : Loop::get().mObjects)
        if (object->mInTree && !object->mGone && object->tag == tag) return object;
    return nullptr;
}

void SceneObject::setActive(bool active) {
    mActive = active;
    refresh();
}

/// The own flag or the parent changed: switches every component whose object came into the running tree or left it.
void SceneObject::refresh() {
    const bool inTree = mActive && (!parent() || parent()->mInTree);
    if (inTree == mInTree) return;
    static std::vector<Component*> changed;  // hooks may switch others meanwhile: each call has its own end of it
    const size_t first = changed.size();
    setInTree(inTree, changed);
    for (size_t i = first, end = changed.size(); i < end; ++i) changed[i]->settle();
    changed.resize(first);
}

void SceneObject::setInTree(bool inTree, std::vector<Component*>& changed) {
    mInTree = inTree;
    changed.insert(changed.end(), mComponents.begin(), mComponents.end());
    for (Transform* child : mTransform->mChildren)
        if (child->object().mActive) child->object().setInTree(inTree, changed);
}

void SceneObject::destroy() {
    if (mAsked || mGone) return;
    mAsked = true;
    Loop::get().mAskedObjects.push_back(this);
}

void SceneObject::destroyNow() {
    if (mGone) return;
    Loop& loop = Loop::get();
    loop.endTree(*this);
    if (Transform* parent = mTransform->mParent) std::erase(parent->mChildren, mTransform);
    std::vector<SceneObject*> objects;
    collect(objects);
    for (SceneObject* object : objects) {
        for (Component* component : object->mComponents) Handles::release(*component);
        Handles::release(*object);
    }
}

// ------------------------------------------------------------------ for scripts and templates

static const Class& componentClass(const std::string& name) {
    const Class* type = findClass(name);
    if (!type || !type->addTo) throw ArgumentError("there is no component \"" + name + "\"");
    return *type;
}
Component* findComponent(const SceneObject& object, const Class& wanted) {
    for (Component* component : object.components()) {
        const Class* type = classFor(*component);
        if (!component->ended() && type && type->is(wanted)) return component;
    }
    return nullptr;
}
static Component* componentOf(const SceneObject& object, const std::string& name) {
    return findComponent(object, componentClass(name));
}

static Define<Component> component("Component", {
    {"gameObject", getter(&Component::object)},
    {"transform", getter(&Component::transform)},
    {"enabled", getter(&Component::enabled, &Component::setEnabled)},
    {"GetComponent", method([](Component& self, const std::string& name) { return componentOf(self.object(), name); })},
});
static Define<SceneObject> sceneObject("SceneObject", {
    {"new", +[](std::optional<std::string> name) { return &SceneObject::create(name.value_or("")); }},
    {"Find", &SceneObject::find},
    {"name", &SceneObject::name},
    {"tag", &SceneObject::tag},
    {"layer", &SceneObject::layer},
    {"transform", getter(&SceneObject::transform)},
    {"activeSelf", getter(&SceneObject::active)},
    {"activeInHierarchy", getter(&SceneObject::activeInTree)},
    {"SetActive", &SceneObject::setActive},
    {"AddComponent", method([](SceneObject& self, const std::string& name) { return &componentClass(name).addTo(self, false); })},
    {"GetComponent", method([](SceneObject& self, const std::string& name) { return componentOf(self, name); })},
    {"Destroy", &SceneObject::destroy},
});
