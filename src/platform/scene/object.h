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

/// The update functions of components, in the order in which a frame calls them.
enum UpdateKind : uint8_t { FixedUpdate, Update, Animate, LateUpdate, UpdateKindCount };

/// A part of a scene object's behaviour. Derive from it and override the hooks as public members: the loop calls only
/// the update functions that a class overrides. An exception in a hook is logged and ends that call only.
class Component : public Object {
   public:
    SceneObject& object() const { return *mObject; }
    Transform& transform() const;
    Loop& loop() const;

    bool enabled() const { return mEnabled; }
    void setEnabled(bool enabled);
    bool isRunning() const { return mIsRunning; }  ///< enabled, on an active object and not destroyed

    /// Destroys the component at the end of the frame.
    void destroy();
    bool isDestroyed() const { return mIsDestroyed; }

    virtual void onAwake() {}      ///< once, when it is created, even on an inactive object
    virtual void onEnable() {}     ///< each time it starts to run
    virtual void onStart() {}      ///< once, before its first update, in the frame after it was first enabled
    virtual void fixedUpdate() {}  ///< every 0.02 s of scaled time: several times in a frame, or not at all
    virtual void update() {}       ///< every frame
    virtual void animate() {}      ///< every frame, after the updates and coroutines
    virtual void lateUpdate() {}   ///< every frame, after all animations
    virtual void onDisable() {}    ///< each time it stops running
    virtual void onDestroy() {}
    /// The object's world transform changed. Called only once until the transform is read again.
    virtual void onTransformChanged() {}
    /// A collider of this object with `touches` began to touch the given one.
    virtual void onContactBegin(Collider&) {}
    virtual void onAppPause(bool) {}  ///< true: the player switched to another program; false: they returned
    virtual void onAppQuit() {}

   private:
    friend class SceneObject;
    friend class Loop;
    friend struct CoroutinePromise;
    static constexpr uint32_t Never = ~0u;
    void updateRunningState();
    void callHook(const char* name, void (Component::*hook)());

    SceneObject* mObject = nullptr;
    CoroutinePromise* mCoroutines = nullptr;  // the first of a linked list
    uint32_t mId = 0;                         // order of creation
    uint32_t mFirstFrame = Never;             // the first frame in which it is updated, Never while it does not run
    uint32_t mPreviousFirstFrame = Never;     // the value of mFirstFrame until it was disabled in frame mDisabledFrame
    uint32_t mDisabledFrame = Never;
    bool mEnabled = true, mIsRunning = false, mAwake = false, mStarted = false, mIsDestroyed = false;
};

/// The position, rotation and scale of a scene object, and its place in the hierarchy. World values are cached until
/// this object or one above it moves.
class Transform final : public Component {
   public:
    Transform* parent() const { return mParent; }
    /// Moves the object under another parent, as its last child. Null makes it a root.
    void setParent(Transform* parent, bool keepWorldTransform = true);
    const PooledVector<Transform*>& children() const { return mChildren; }
    /// Returns a child by its name, or a deeper object by a path with slashes; null if there is none. "" is the object
    /// itself, ".." its parent.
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
    Transform() = default;  // created with its scene object, which has exactly one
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
    mutable bool mIsDirty = true;  // then all transforms below it are dirty, too
    Transform* mParent = nullptr;
    PooledVector<Transform*> mChildren;  // pooled, because effects are attached and removed all the time
    std::vector<Component*> mTransformListeners;  // components that override onTransformChanged()
};

/// The bit of `updatesOf` for classes that override `onTransformChanged`.
constexpr uint8_t TracksTransform = 1 << UpdateKindCount;
/// Returns the update functions that class T overrides, one bit for each `UpdateKind`. Known at compile time.
template <class T>
constexpr uint8_t updatesOf() {
    uint8_t updates = 0;
    if (!std::is_same_v<decltype(&T::fixedUpdate), void (Component::*)()>) updates |= 1 << FixedUpdate;
    if (!std::is_same_v<decltype(&T::update), void (Component::*)()>) updates |= 1 << Update;
    if (!std::is_same_v<decltype(&T::animate), void (Component::*)()>) updates |= 1 << Animate;
    if (!std::is_same_v<decltype(&T::lateUpdate), void (Component::*)()>) updates |= 1 << LateUpdate;
    if (!std::is_same_v<decltype(&T::onTransformChanged), void (Component::*)()>) updates |= TracksTransform;
    return updates;
}

/// An object in the scene: a name, a transform and components. The loop owns it; refer to it by `Ref`.
class SceneObject final : public Object {
   public:
    static SceneObject& create(std::string name = {}, Transform* parent = nullptr);
    /// Returns the first active object with this name, in order of creation, or null.
    static SceneObject* find(std::string_view name);
    /// Returns the first active object with this tag, in order of creation, or null.
    static SceneObject* findByTag(std::string_view tag);

    std::string name, tag, layer;

    Transform& transform() const { return *mTransform; }
    SceneObject* parent() const { return mTransform->mParent ? &mTransform->mParent->object() : nullptr; }
    bool active() const { return mActive; }
    bool activeInHierarchy() const { return mActiveInHierarchy; }
    void setActive(bool active);
    /// Keeps a root object and everything below it when another scene is loaded.
    void keepAcrossScenes() { mIsPersistent = true; }
    bool isInPool = false;  ///< waits in an object pool for its next use

    template <std::derived_from<Component> T>
    T& add() {
        auto* component = new T;
        attach(component, updatesOf<T>());
        return *component;
    }
    /// Returns the first component that is a T or derives from it, or null.
    template <class T>
    T* get() const {
        for (Component* component : mComponents)
            if (T* found = component->mIsDestroyed ? nullptr : dynamic_cast<T*>(component)) return found;
        return nullptr;
    }
    /// Searches this object first, then those above it.
    template <class T>
    T* getInParents() const {
        for (const SceneObject* at = this; at; at = at->parent())
            if (T* found = at->get<T>()) return found;
        return nullptr;
    }
    /// Searches this object first, then those below it.
    template <class T>
    T* getInChildren() const {
        if (T* found = get<T>()) return found;
        for (Transform* child : mTransform->mChildren)
            if (T* found = child->object().getInChildren<T>()) return found;
        return nullptr;
    }
    const std::vector<Component*>& components() const { return mComponents; }

    /// Destroys the object and everything below it at the end of the frame.
    void destroy();
    bool isDestroyed() const { return mIsDestroyed; }

    // For loaders that build a whole tree and set its fields before the first hook runs. Create all objects and
    // components deferred, then call `runAwake` on the root: it runs all onAwake hooks in the order of the tree, then
    // all onEnable hooks.
    static SceneObject& createDeferred(std::string name, Transform* parent, bool active);
    void attachDeferred(Component* component, uint8_t updates) { attach(component, updates, true); }
    void runAwake();

   private:
    friend class Loop;
    friend class Component;
    friend class Transform;
    SceneObject() = default;
    ~SceneObject() override;
    void attach(Component* component, uint8_t updates, bool deferAwake = false);
    void updateActiveInHierarchy();
    void setActiveInHierarchy(bool isActive, std::vector<Component*>& changed);
    void collectTree(std::vector<SceneObject*>& into);

    Transform* mTransform = nullptr;
    std::vector<Component*> mComponents;
    uint32_t mId = 0;
    bool mActive = true, mActiveInHierarchy = true, mIsPersistent = false, mDestroyRequested = false, mIsDestroyed = false;
};

inline Transform& Component::transform() const { return mObject->transform(); }
