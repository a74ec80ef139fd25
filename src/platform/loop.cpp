#include "platform/loop.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/coroutine.h"
#include "platform/scripts/report_error.h"

namespace {
Loop* sLoop = nullptr;
}

Loop::Loop() {
    if (sLoop) throw InvalidOperation("there is one loop at a time");
    sLoop = this;
}

Loop& Loop::get() {
    if (!sLoop) throw InvalidOperation("there is no loop yet");
    return *sLoop;
}
bool Loop::exists() { return sLoop != nullptr; }

Loop::~Loop() {
    const auto all = mObjects;
    for (SceneObject* object : all)
        for (size_t i = 0; i < object->mComponents.size(); ++i)
            object->mComponents[i]->callHook("appQuit", &Component::onAppQuit);
    for (size_t i = 0; i < mObjects.size(); ++i)  // destroy hooks may still make objects
        if (!mObjects[i]->parent()) destroyTree(*mObjects[i]);
    releaseHandles();
    deleteDestroyed();
    mPhases = {};  // what they hold may ask for the loop when it goes
    mDelays.clear();
    mMoves.clear();
    sLoop = nullptr;
}

void Loop::runFrame(float dt) {
    ++mTime.frame;
    mTime.unscaledDt = dt;
    mTime.dt = dt * mTime.scale;
    mTime.unscaledNow += mTime.unscaledDt;
    mTime.now += mTime.dt;
    mIsRendered = false;

    runPosted();
    runPhase(Phase::Input);
    startComponents();
    mLastStartFrame = mTime.frame;
    runFixedUpdates();
    runPhase(Phase::Contacts);
    runUpdates(Update, "update", [](Component& component) { component.update(); });
    runDelays();
    runMoves();
    runRoutines(false);
    runUpdates(Animate, "animate", [](Component& component) { component.animate(); });
    runUpdates(LateUpdate, "lateUpdate", [](Component& component) { component.lateUpdate(); });
    runPhase(Phase::Render);
    mIsRendered = true;
    runRoutines(true);
    destroyRequested();
    deleteDestroyed();
}

void Loop::post(std::function<void()> act) {
    std::lock_guard hold(mPostLock);
    mPosted.push_back(std::move(act));
}

void Loop::runPosted() {
    std::vector<std::function<void()>> posted;
    {
        std::lock_guard hold(mPostLock);
        posted.swap(mPosted);
    }
    for (const auto& act : posted) tryRun("posted", act);
}

void Loop::runPhase(Phase phase) {
    const auto& acts = mPhases[size_t(phase)];
    for (size_t i = 0; i < acts.size(); ++i) tryRun("frame", acts[i]);
}

void Loop::startComponents() {
    if (mToStart.empty()) return;
    mStarting.clear();
    mStarting.swap(mToStart);
    std::ranges::sort(mStarting, {}, &Component::mId);
    mStarting.erase(std::unique(mStarting.begin(), mStarting.end()), mStarting.end());
    for (Component* component : mStarting) {
        if (component->mStarted || !component->mIsRunning) continue;  // it comes back when it is switched on
        if (component->mFirstFrame > mTime.frame) {
            mToStart.push_back(component);
            continue;
        }
        component->mStarted = true;
        component->callHook("onStart", &Component::onStart);
    }
}

void Loop::runFixedUpdates() {
    while (mFixedTime + Time::FixedStep <= mTime.now + Time::Tolerance) {
        mFixedTime += Time::FixedStep;
        runUpdates(FixedUpdate, "fixedUpdate", [](Component& component) { component.fixedUpdate(); });
    }
}

template <class Call>
void Loop::runUpdates(UpdateKind step, const char* hook, Call call) {
    const uint32_t frame = mTime.frame;
    for (size_t i = 0, count = mUpdateLists[step].size(); i < count; ++i) {
        Component* component = mUpdateLists[step][i];
        if (component->mFirstFrame > frame) continue;
        try {
            call(*component);
        } catch (const std::exception& error) {
            const auto place = fmt::format("{}.{} on {}", className(*component), hook, component->object().name);
            logErrorThrottled(place + ": " + error.what(), place);
            reportScriptError(error);
        }
    }
}

void Loop::delay(float seconds, PooledRef<Object> owner, std::function<void()> act) {
    mDelays.push_back({mTime.now + seconds, mTime.frame + 1, owner, bool(owner), std::move(act)});
}

void Loop::runDelays() {
    for (size_t i = 0, count = mDelays.size(); i < count; ++i) {
        if (mDelays[i].firstFrame > mTime.frame || mDelays[i].due > mTime.now + Time::Tolerance) continue;
        const auto act = std::exchange(mDelays[i].act, {});
        if (!mDelays[i].hasOwner || mDelays[i].owner) tryRun("delay", act);
    }
    std::erase_if(mDelays, [](const Delay& delay) { return !delay.act; });
}

void Loop::moveTo(Transform& what, Vec3 target, float seconds, std::function<void()> done) {
    stopMoving(what);
    mMoves.push_back({&what, what.position(), target, mTime.now, seconds, std::move(done)});
}

void Loop::stopMoving(Transform& what) {
    for (Move& move : mMoves)
        if (move.what.get() == &what) move.what = nullptr;
}

void Loop::runMoves() {
    for (size_t i = 0, count = mMoves.size(); i < count; ++i) {
        Transform* what = mMoves[i].what.get();
        if (!what) continue;
        const double passed = mTime.now - mMoves[i].startTime;
        const bool over = passed + Time::Tolerance >= mMoves[i].seconds;
        const float part = over ? 1 : static_cast<float>(passed / mMoves[i].seconds);
        what->setPosition(over ? mMoves[i].to : mMoves[i].from + (mMoves[i].to - mMoves[i].from) * part);
        if (!over) continue;
        mMoves[i].what = nullptr;
        if (const auto done = std::exchange(mMoves[i].done, {})) tryRun("move", done);
    }
    std::erase_if(mMoves, [](const Move& move) { return !move.what; });
}

void Loop::notifyAppPause(bool paused) {
    const auto all = mObjects;
    for (SceneObject* object : all)
        for (size_t i = 0; i < object->mComponents.size(); ++i)
            if (Component* component = object->mComponents[i]; component->mIsRunning)
                tryRun("appPause", [&] { component->onAppPause(paused); });
}

void Loop::deleteLater(std::unique_ptr<Object> object) { mToDelete.push_back(std::move(object)); }

void Loop::destroyScene() {
    for (size_t i = 0, count = mObjects.size(); i < count; ++i) {
        SceneObject& object = *mObjects[i];
        if (object.parent() || object.mIsPersistent || object.mIsDestroyed) continue;
        object.setActive(false);
        object.destroy();
    }
}

// ------------------------------------------------------------------ the end of things

/// What the hooks in here ask to be destroyed waits for the next frame.
void Loop::destroyRequested() {
    if (mObjectsToDestroy.empty() && mComponentsToDestroy.empty()) return;
    const auto objects = std::exchange(mObjectsToDestroy, {});
    const auto components = std::exchange(mComponentsToDestroy, {});
    for (SceneObject* object : objects)
        if (!object->mIsDestroyed) destroyTree(*object);
    for (Component* component : components)
        if (!component->mIsDestroyed) destroyComponents({component});

    std::vector<Transform*> parents;
    for (SceneObject* object : objects)
        if (Transform* parent = object->transform().mParent; parent && !parent->mIsDestroyed) parents.push_back(parent);
    std::ranges::sort(parents);
    parents.erase(std::unique(parents.begin(), parents.end()), parents.end());
    for (Transform* parent : parents) std::erase_if(parent->mChildren, [](Transform* child) { return child->mIsDestroyed; });
    releaseHandles();
}

/// Everything in the tree is marked before the first hook runs: a hook may reach its parent or ask for it to end.
void Loop::destroyTree(SceneObject& root) {
    if (root.mIsDestroyed) return;
    std::vector<SceneObject*> objects;
    root.collectTree(objects);
    std::vector<Component*> components;
    for (SceneObject* object : objects) {
        if (object->mIsDestroyed) continue;
        object->mIsDestroyed = true;
        mDestroyedObjects.push_back(object);
        for (Component* component : object->mComponents)
            if (!component->mIsDestroyed) components.push_back(component);
    }
    destroyComponents(components);
}

void Loop::destroyComponents(const std::vector<Component*>& components) {
    for (Component* component : components) {
        component->mIsDestroyed = true;
        mDestroyedComponents.push_back(component);
    }
    for (Component* component : components) component->updateRunningState();
    for (Component* component : components)
        if (component->mAwake) component->callHook("onDestroy", &Component::onDestroy);
}

void Loop::releaseHandles() {
    for (Component* component : mDestroyedComponents) HandleTable::release(*component);
    for (SceneObject* object : mDestroyedObjects) HandleTable::release(*object);
}

void Loop::deleteDestroyed() {
    if (!mDestroyedComponents.empty() || !mDestroyedObjects.empty()) {
        const auto gone = [](const auto* thing) { return thing->mIsDestroyed; };
        for (auto& list : mUpdateLists) std::erase_if(list, gone);
        std::erase_if(mToStart, gone);
        std::erase_if(mComponentsToDestroy, gone);
        std::erase_if(mObjectsToDestroy, gone);
        std::erase_if(mObjects, gone);
        for (Component* component : mDestroyedComponents) {
            if (component->mObject->mIsDestroyed) continue;
            std::erase(component->mObject->mComponents, component);
            std::erase(component->transform().mMoveListeners, component);
        }
        for (Component* component : std::exchange(mDestroyedComponents, {})) delete component;
        for (SceneObject* object : std::exchange(mDestroyedObjects, {})) delete object;
    }
    for (; !mToDelete.empty(); mDeleting.clear()) mToDelete.swap(mDeleting);  // a destructor may bury another object
}
