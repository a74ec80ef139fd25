#include "platform/loop.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/class.h"
#include "platform/log.h"
#include "platform/routine.h"
#include "platform/scripts/caught.h"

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
            object->mComponents[i]->callHook("appQuit", &Component::appQuit);
    for (size_t i = 0; i < mObjects.size(); ++i)  // destroy hooks may still make objects
        if (!mObjects[i]->parent()) endTree(*mObjects[i]);
    emptyHandles();
    freeMemory();
    mPhases = {};  // what they hold may ask for the loop when it goes
    mDelays.clear();
    mMoves.clear();
    sLoop = nullptr;
}

void Loop::frame(float dt) {
    ++mTime.frame;
    mTime.unscaledDt = dt;
    mTime.dt = dt * mTime.scale;
    mTime.unscaledNow += mTime.unscaledDt;
    mTime.now += mTime.dt;
    mPainted = false;

    runPosted();
    runPhase(Phase::Input);
    startComponents();
    mStartsOver = mTime.frame;
    fixedSteps();
    runPhase(Phase::Contacts);
    step(Update, "update", [](Component& component) { component.update(); });
    runDelays();
    runMoves();
    runRoutines(false);
    step(Animate, "animate", [](Component& component) { component.animate(); });
    step(LateUpdate, "lateUpdate", [](Component& component) { component.lateUpdate(); });
    runPhase(Phase::Paint);
    mPainted = true;
    runRoutines(true);
    endWhatWasAsked();
    freeMemory();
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
    for (const auto& act : posted) guarded("posted", act);
}

void Loop::runPhase(Phase phase) {
    const auto& acts = mPhases[size_t(phase)];
    for (size_t i = 0; i < acts.size(); ++i) guarded("frame", acts[i]);
}

void Loop::startComponents() {
    if (mToStart.empty()) return;
    mStarting.clear();
    mStarting.swap(mToStart);
    std::ranges::sort(mStarting, {}, &Component::mId);
    mStarting.erase(std::unique(mStarting.begin(), mStarting.end()), mStarting.end());
    for (Component* component : mStarting) {
        if (component->mStarted || !component->mOn) continue;  // it comes back when it is switched on
        if (component->mRunsFrom > mTime.frame) {
            mToStart.push_back(component);
            continue;
        }
        component->mStarted = true;
        component->callHook("onStart", &Component::onStart);
    }
}

void Loop::fixedSteps() {
    while (mFixedDue + Time::Fixed <= mTime.now + Time::Early) {
        mFixedDue += Time::Fixed;
        step(FixedUpdate, "fixedUpdate", [](Component& component) { component.fixedUpdate(); });
    }
}

template <class Call>
void Loop::step(Step step, const char* hook, Call call) {
    const uint32_t frame = mTime.frame;
    for (size_t i = 0, count = mSteps[step].size(); i < count; ++i) {
        Component* component = mSteps[step][i];
        if (component->mRunsFrom > frame) continue;
        try {
            call(*component);
        } catch (const std::exception& error) {
            const auto place = fmt::format("{}.{} on {}", className(*component), hook, component->object().name);
            logRepeating(place + ": " + error.what(), place);
            tellScripts(error);
        }
    }
}

void Loop::delay(float seconds, Lease<Object> owner, std::function<void()> act) {
    mDelays.push_back({mTime.now + seconds, mTime.frame + 1, owner, bool(owner), std::move(act)});
}

void Loop::runDelays() {
    for (size_t i = 0, count = mDelays.size(); i < count; ++i) {
        if (mDelays[i].notBefore > mTime.frame || mDelays[i].due > mTime.now + Time::Early) continue;
        const auto act = std::exchange(mDelays[i].act, {});
        if (!mDelays[i].owned || mDelays[i].owner) guarded("delay", act);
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
        const double passed = mTime.now - mMoves[i].began;
        const bool over = passed + Time::Early >= mMoves[i].seconds;
        const float part = over ? 1 : static_cast<float>(passed / mMoves[i].seconds);
        what->setPosition(over ? mMoves[i].to : mMoves[i].from + (mMoves[i].to - mMoves[i].from) * part);
        if (!over) continue;
        mMoves[i].what = nullptr;
        if (const auto done = std::exchange(mMoves[i].done, {})) guarded("move", done);
    }
    std::erase_if(mMoves, [](const Move& move) { return !move.what; });
}

void Loop::pause(bool paused) {
    const auto all = mObjects;
    for (SceneObject* object : all)
        for (size_t i = 0; i < object->mComponents.size(); ++i)
            if (Component* component = object->mComponents[i]; component->mOn)
                guarded("appPause", [&] { component->appPause(paused); });
}

void Loop::bury(std::unique_ptr<Object> object) { mGrave.push_back(std::move(object)); }

void Loop::destroyScene() {
    for (size_t i = 0, count = mObjects.size(); i < count; ++i) {
        SceneObject& object = *mObjects[i];
        if (object.parent() || object.mKept || object.mGone) continue;
        object.setActive(false);
        object.destroy();
    }
}

// ------------------------------------------------------------------ the end of things

/// What the hooks in here ask to be destroyed waits for the next frame.
void Loop::endWhatWasAsked() {
    if (mAskedObjects.empty() && mAskedComponents.empty()) return;
    const auto objects = std::exchange(mAskedObjects, {});
    const auto components = std::exchange(mAskedComponents, {});
    for (SceneObject* object : objects)
        if (!object->mGone) endTree(*object);
    for (Component* component : components)
        if (!component->mGone) endComponents({component});

    std::vector<Transform*> parents;
    for (SceneObject* object : objects)
        if (Transform* parent = object->transform().mParent; parent && !parent->mGone) parents.push_back(parent);
    std::ranges::sort(parents);
    parents.erase(std::unique(parents.begin(), parents.end()), parents.end());
    for (Transform* parent : parents) std::erase_if(parent->mChildren, [](Transform* child) { return child->mGone; });
    emptyHandles();
}

/// Everything in the tree is marked before the first hook runs: a hook may reach its parent or ask for it to end.
void Loop::endTree(SceneObject& root) {
    if (root.mGone) return;
    std::vector<SceneObject*> objects;
    root.collect(objects);
    std::vector<Component*> components;
    for (SceneObject* object : objects) {
        if (object->mGone) continue;
        object->mGone = true;
        mEndedObjects.push_back(object);
        for (Component* component : object->mComponents)
            if (!component->mGone) components.push_back(component);
    }
    endComponents(components);
}

void Loop::endComponents(const std::vector<Component*>& components) {
    for (Component* component : components) {
        component->mGone = true;
        mEndedComponents.push_back(component);
    }
    for (Component* component : components) component->settle();
    for (Component* component : components)
        if (component->mAwake) component->callHook("onDestroy", &Component::onDestroy);
}

void Loop::emptyHandles() {
    for (Component* component : mEndedComponents) Handles::release(*component);
    for (SceneObject* object : mEndedObjects) Handles::release(*object);
}

void Loop::freeMemory() {
    if (!mEndedComponents.empty() || !mEndedObjects.empty()) {
        const auto gone = [](const auto* thing) { return thing->mGone; };
        for (auto& list : mSteps) std::erase_if(list, gone);
        std::erase_if(mToStart, gone);
        std::erase_if(mAskedComponents, gone);
        std::erase_if(mAskedObjects, gone);
        std::erase_if(mObjects, gone);
        for (Component* component : mEndedComponents) {
            if (component->mObject->mGone) continue;
            std::erase(component->mObject->mComponents, component);
            std::erase(component->transform().mFollowers, component);
        }
        for (Component* component : std::exchange(mEndedComponents, {})) delete component;
        for (SceneObject* object : std::exchange(mEndedObjects, {})) delete object;
    }
    for (; !mGrave.empty(); mDying.clear()) mGrave.swap(mDying);  // a destructor may bury another object
}
