#include "platform/loop.h"

#include <algorithm>

#include "platform/log.h"
#include "platform/coroutine.h"
#include "platform/scripts/report_error.h"

namespace {
Loop* sLoop = nullptr;
thread_local Loop* sLoopOfThread = nullptr;  // the same on the game's thread, null on all others
}  // namespace

Loop::Loop() {
    if (sLoop) throw InvalidOperation("there can be only one Loop");
    sLoop = sLoopOfThread = this;
}

Loop& Loop::get() {
    if (!sLoop) throw InvalidOperation("there is no Loop");
    return *sLoop;
}
bool Loop::exists() { return sLoop != nullptr; }

Loop::~Loop() {
    const auto objects = mObjects;  // a copy, because hooks can create objects
    for (SceneObject* object : objects)
        for (size_t i = 0; i < object->mComponents.size(); ++i)
            object->mComponents[i]->callHook("onAppQuit", &Component::onAppQuit);
    for (size_t i = 0; i < mObjects.size(); ++i)  // onDestroy hooks can still create objects
        if (!mObjects[i]->parent()) destroyTree(*mObjects[i]);
    releaseHandles();
    deleteDestroyed();
    // Before sLoop is reset, because destructors of these functions can still use the loop.
    mPhases = {};
    mDelays.clear();
    mMoves.clear();
    sLoop = sLoopOfThread = nullptr;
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
    runCoroutines(false);
    runUpdates(Animate, "animate", [](Component& component) { component.animate(); });
    runUpdates(LateUpdate, "lateUpdate", [](Component& component) { component.lateUpdate(); });
    runPhase(Phase::Render);
    mIsRendered = true;
    runCoroutines(true);
    destroyRequested();
    deleteDestroyed();
}

void Loop::post(std::function<void()> action) {
    std::lock_guard hold(mPostLock);
    mPosted.push_back(std::move(action));
}

void Loop::runPosted() {
    std::vector<std::function<void()>> posted;
    {
        std::lock_guard hold(mPostLock);
        posted.swap(mPosted);
    }
    for (const auto& action : posted) tryRun("posted function", action);
}

void Loop::runPhase(Phase phase) {
    static constexpr std::array<const char*, size_t(Phase::Count)> names{"input phase", "contact phase", "render phase"};
    const auto& actions = mPhases[size_t(phase)];
    for (size_t i = 0; i < actions.size(); ++i) tryRun(names[size_t(phase)], actions[i]);
}

void Loop::startComponents() {
    if (mToStart.empty()) return;
    mStarting.clear();
    mStarting.swap(mToStart);
    std::ranges::sort(mStarting, {}, &Component::mId);
    mStarting.erase(std::unique(mStarting.begin(), mStarting.end()), mStarting.end());
    for (Component* component : mStarting) {
        if (component->mStarted || !component->mIsRunning) continue;  // a disabled component is added again when it is enabled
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
void Loop::runUpdates(UpdateKind kind, const char* hook, Call call) {
    const uint32_t frame = mTime.frame;
    for (size_t i = 0, count = mUpdateLists[kind].size(); i < count; ++i) {
        Component* component = mUpdateLists[kind][i];
        if (component->mFirstFrame > frame) continue;
        try {
            call(*component);
        } catch (const std::exception& error) {
            reportHookError(*component, hook, error);
        }
    }
}

void Loop::delay(float seconds, PooledRef<Object> owner, std::function<void()> action) {
    mDelays.push_back({mTime.now + seconds, mTime.frame + 1, owner, bool(owner), std::move(action)});
}

void Loop::runDelays() {
    for (size_t i = 0, count = mDelays.size(); i < count; ++i) {
        if (mDelays[i].firstFrame > mTime.frame || mDelays[i].due > mTime.now + Time::Tolerance) continue;
        const auto action = std::exchange(mDelays[i].action, {});
        if (!mDelays[i].hasOwner || mDelays[i].owner) tryRun("delayed function", action);
    }
    std::erase_if(mDelays, [](const Delay& delay) { return !delay.action; });
}

void Loop::moveTo(Transform& transform, Vec3 target, float seconds, std::function<void()> done) {
    stopMoving(transform);
    mMoves.push_back({&transform, transform.position(), target, mTime.now, seconds, std::move(done)});
}

void Loop::stopMoving(Transform& transform) {
    for (Move& move : mMoves)
        if (move.transform.get() == &transform) move.transform = nullptr;
}

void Loop::runMoves() {
    for (size_t i = 0, count = mMoves.size(); i < count; ++i) {
        Transform* transform = mMoves[i].transform.get();
        if (!transform) continue;
        const double passed = mTime.now - mMoves[i].startTime;
        const bool isDone = passed + Time::Tolerance >= mMoves[i].seconds;
        const float t = isDone ? 1 : static_cast<float>(passed / mMoves[i].seconds);
        transform->setPosition(isDone ? mMoves[i].to : mMoves[i].from + (mMoves[i].to - mMoves[i].from) * t);
        if (!isDone) continue;
        mMoves[i].transform = nullptr;
        if (const auto done = std::exchange(mMoves[i].done, {})) tryRun("end of a move", done);
    }
    std::erase_if(mMoves, [](const Move& move) { return !move.transform; });
}

void Loop::notifyAppPause(bool paused) {
    const auto objects = mObjects;  // a copy, because hooks can create objects
    for (SceneObject* object : objects)
        for (size_t i = 0; i < object->mComponents.size(); ++i)
            if (Component* component = object->mComponents[i]; component->mIsRunning)
                tryRun("onAppPause", [&] { component->onAppPause(paused); });
}

void Loop::deleteLater(Garbage garbage) {
    if (sLoopOfThread) sLoopOfThread->mToDelete.push_back(std::move(garbage));
}

void Loop::destroyScene() {
    for (size_t i = 0, count = mObjects.size(); i < count; ++i) {
        SceneObject& object = *mObjects[i];
        if (object.parent() || object.mIsPersistent || object.mIsDestroyed) continue;
        object.setActive(false);
        object.destroy();
    }
}

// ------------------------------------------------------------------ destruction

/// Destroys the requested objects and components. Requests from their hooks wait for the next frame.
void Loop::destroyRequested() {
    if (mObjectsToDestroy.empty() && mComponentsToDestroy.empty()) return;
    const auto objects = std::exchange(mObjectsToDestroy, {});
    const auto components = std::exchange(mComponentsToDestroy, {});
    for (SceneObject* object : objects) destroyTree(*object);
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

/// Marks the whole tree as destroyed before the first hook runs, so that hooks neither find nor destroy other objects in it.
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
        const auto isDestroyed = [](const auto* item) { return item->mIsDestroyed; };
        for (auto& list : mUpdateLists) std::erase_if(list, isDestroyed);
        std::erase_if(mToStart, isDestroyed);
        std::erase_if(mComponentsToDestroy, isDestroyed);
        std::erase_if(mObjectsToDestroy, isDestroyed);
        std::erase_if(mObjects, isDestroyed);
        for (Component* component : mDestroyedComponents) {
            if (component->mObject->mIsDestroyed) continue;
            std::erase(component->mObject->mComponents, component);
            std::erase(component->transform().mTransformListeners, component);
        }
        for (Component* component : std::exchange(mDestroyedComponents, {})) delete component;
        for (SceneObject* object : std::exchange(mDestroyedObjects, {})) delete object;
    }
    for (; !mToDelete.empty(); mDeleting.clear()) mToDelete.swap(mDeleting);  // a destructor can add more
}
