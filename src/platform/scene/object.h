#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "platform/math.h"
#include "platform/ref.h"
#include "platform/memory_pool.h"

class Collider;
class Loop;
class SceneObject;
class Transform;
struct CoroutinePromise;

/// The steps that the loop gives to every component which overrides them.
enum UpdateKind : uint8_t { FixedUpdate, Update, Animate, LateUpdate, UpdateKindCount };

/// A piece of behaviour on a scene object. Override the hooks as public members: which ones a class overrides decides
/// which lists of the loop hold it. An error in a hook is logged and ends that call only.
class Component : public Object {
   public:
    SceneObject& object() const { return *mObject; }
    Transform& transform() const;
    Loop& loop() const;

    bool enabled() const { return mEnabled; }
    void setEnabled(bool enabled);
    bool isRunning() const { return mIsRunning; }  ///< enabled, on an active object, and its end has not begun

    /// Asks for its end, which comes with the end of the frame.
    void remove();
    bool isDestroyed() const { return mIsDestroyed; }

    virtual void onAwake() {}      ///< when it is created, on inactive objects too
    virtual void onEnable() {}     ///< each time it begins to run
    virtual void onStart() {}      ///< once, in the frame after it first ran
    virtual void fixedUpdate() {}  ///< every 0.02 s
    virtual void update() {}       ///< every frame
    virtual void animate() {}      ///< every frame, after updates and routines
    virtual void lateUpdate() {}   ///< every frame, after updates, routines and animators
    virtual void onDisable() {}
    virtual void onDestroy() {}
    virtual void onTransformChanged() {}        ///< its object changed its place, once until somebody asks for the place again
    virtual void onContactBegin(Collider&) {}  ///< a collider of its object, one that seeks contacts, begins to touch this one
    virtual void onAppPause(bool) {}
    virtual void onAppQuit() {}

   private:
    friend class SceneObject;
    friend class Loop;
    friend struct CoroutinePromise;
    static constexpr uint32_t Never = ~0u;
    void updateRunningState();
    void callHook(const char* name, void (Component::*hook)());

    SceneObject* mObject = nullptr;
    CoroutinePromise* mRoutines = nullptr;
    uint32_t mId = 0;             // order of creation
    uint32_t mFirstFrame = Never;   // first frame with steps
    uint32_t mPreviousFirstFrame = Never;    // the same before it was switched off, which happened in frame mOffSince
    uint32_t mDisabledFrame = Never;
    bool mEnabled = true, mIsRunning = false, mAwake = false, mStarted = false, mIsDestroyed = false;
};

/// Where a scene object stands, under which parent. Its place in the world is kept until something above it moves, so
/// that reading it again costs nothing.
class Transform final : public Component {
   public:
    Transform* parent() const { return mParent; }
    /// Moves under another parent, last of its children. Null makes it a root.
    void setParent(Transform* parent, bool keepWorldTransform = true);
    const PooledVector<Transform*>& children() const { return mChildren; }
    /// A child by name, or further down by a path with slashes; "" is the object itself, ".." its parent.
    Transform* find(std::string_view path) const;
    int siblingIndex() const;
    void setSiblingIndex(int index);
    void setAsLastSibling() { setSiblingIndex(1 << 30); }

    Vec3 localPosition() const { return mLocal.position; }
    Quat localRotation() const { return mLocal.rotation; }
    Vec3 localScale() const { return mLocal.scale; }
    void setLocalPosition(Vec3 position) { mLocal.position = position, markDirty(); }
    void setLocalRotation(Quat rotation) { mLocal.rotation = rotation, markDirty(); }
    void setLocalScale(Vec3 scale) { mLocal.scale = scale, markDirty(); }

    Vec3 position() const { return world().position; }
    void setPosition(Vec3 world);
    Quat rotation() const { return world().rotation; }
    void setRotation(Quat world);
    Vec3 scale() const { return world().scale; }
    Vec3 forward() const { return rotation() * Vec3{0, 0, 1}; }
    Vec3 toWorld(Vec3 local) const;
    Vec3 toLocal(Vec3 world) const;

   private:
    friend class SceneObject;
    friend class Loop;
    Transform() = default;  // comes with its scene object, and nobody can add another one
    struct TransformData {
        Vec3 position;
        Quat rotation;
        Vec3 scale{1, 1, 1};
    };
    const TransformData& world() const {
        if (mIsDirty) updateWorld();
        return mWorld;
    }
    void updateWorld() const;
    void markDirty() {
        if (!mIsDirty) markTreeDirty();
    }
    void markTreeDirty();

    TransformData mLocal;
    mutable TransformData mWorld;
    mutable bool mIsDirty = true;  // then everything below is stale too
    Transform* mParent = nullptr;
    PooledVector<Transform*> mChildren;  // effects come and go on all units
    std::vector<Component*> mMoveListeners;  // those that want to know when it moves
};

/// Tells the loop which steps a class overrides; the compiler knows it.
constexpr uint8_t TracksTransform = 1 << UpdateKindCount;
template <class T>
constexpr uint8_t updatesOf() {
    uint8_t steps = 0;
    if (!std::is_same_v<decltype(&T::fixedUpdate), void (Component::*)()>) steps |= 1 << FixedUpdate;
    if (!std::is_same_v<decltype(&T::update), void (Component::*)()>) steps |= 1 << Update;
    if (!std::is_same_v<decltype(&T::animate), void (Component::*)()>) steps |= 1 << Animate;
    if (!std::is_same_v<decltype(&T::lateUpdate), void (Component::*)()>) steps |= 1 << LateUpdate;
    if (!std::is_same_v<decltype(&T::onTransformChanged), void (Component::*)()>) steps |= TracksTransform;
    return steps;
}

/// A thing in the scene: a name, a place and components. The loop owns it; hold it by `Ref`.
class SceneObject final : public Object {
   public:
    static SceneObject& create(std::string name = {}, Transform* parent = nullptr);
    /// The first active object of this name, in order of creation.
    static SceneObject* find(std::string_view name);
    static SceneObject* findByTag(std::string_view tag);

    std::string name, tag, layer;

    Transform& transform() const { return *mTransform; }
    SceneObject* parent() const { return mTransform->mParent ? &mTransform->mParent->object() : nullptr; }
    bool active() const { return mActive; }
    bool activeInHierarchy() const { return mActiveInHierarchy; }
    void setActive(bool active);
    /// Survives the loading of another scene, with its children. Roots only.
    void keepAcrossScenes() { mIsPersistent = true; }
    bool isInPool = false;  ///< it waits in a pool for its next use

    template <std::derived_from<Component> T>
    T& add() {
        auto* made = new T;
        attach(made, updatesOf<T>());
        return *made;
    }
    /// The first component that is a T or derives from it; null without one.
    template <class T>
    T* get() const {
        for (Component* component : mComponents)
            if (T* found = component->mIsDestroyed ? nullptr : dynamic_cast<T*>(component)) return found;
        return nullptr;
    }
    template <class T>
    T* getInParents() const {
        for (const SceneObject* at = this; at; at = at->parent())
            if (T* found = at->get<T>()) return found;
        return nullptr;
    }
    template <class T>
    T* getInChildren() const {
        if (T* found = get<T>()) return found;
        for (Transform* child : mTransform->mChildren)
            if (T* found = child->object().getInChildren<T>()) return found;
        return nullptr;
    }
    const std::vector<Component*>& components() const { return mComponents; }

    /// Asks for its end with everything below it, which comes with the end of the frame.
    void destroy();
    /// Runs the hooks and empties the handles now; the memory still waits for the end of the frame.
    void destroyNow();
    bool isDestroyed() const { return mIsDestroyed; }

    // For loaders that build a whole tree and set its fields before the first hook runs: make every object and
    // component held, then wake the root: all awake hooks in the order of creation, then the enable hooks.
    static SceneObject& createDeferred(std::string name, Transform* parent, bool active);
    void attachDeferred(Component* component, uint8_t steps) { attach(component, steps, true); }
    void runAwake();

   private:
    friend class Loop;
    friend class Component;
    friend class Transform;
    SceneObject() = default;
    ~SceneObject() override;
    void attach(Component* component, uint8_t steps, bool deferAwake = false);
    void updateActiveInHierarchy();
    void setActiveInHierarchy(bool inTree, std::vector<Component*>& changed);
    void collectTree(std::vector<SceneObject*>& into);

    Transform* mTransform = nullptr;
    std::vector<Component*> mComponents;
    uint32_t mId = 0;
    bool mActive = true, mActiveInHierarchy = true, mIsPersistent = false, mDestroyRequested = false, mIsDestroyed = false;
};

inline Transform& Component::transform() const { return mObject->transform(); }
