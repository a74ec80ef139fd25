#pragma once
#include <atomic>
#include <memory>
#include <mutex>

#include "foundation/log.h"
#include "platform/class.h"
#include "platform/loop.h"

/// The lock for creating and destroying all singletons. Recursive, because an instance may create others in `onCreate`.
std::recursive_mutex& instanceLock();
/// Registers the function that destroys an instance, for `destroyInstances`.
void registerInstance(void (*destroy)());
void unregisterInstance(void (*destroy)());
/// Destroys all singletons, the newest first. For the end of the program and of each test.
void destroyInstances();

/// The base class of singletons. `GetInstance` creates the instance on first use, from any thread; `DoDestroyInstance`
/// destroys it, on the main thread only. Clean-up code uses `TryGetInstance`, which never creates one.
template <class T, class Base = Object>
class SingletonBase : public Base {
   public:
    static T& GetInstance() {
        if (T* ready = sReady.load(std::memory_order_acquire)) return *ready;
        std::lock_guard hold(instanceLock());
        if (sInstance) return *sInstance;  // created by another thread meanwhile, or called from its own onCreate
        sInstance = new T;
        registerInstance(&DoDestroyInstance);
        struct Publish {  // also if onCreate throws: the instance stays, partly initialised
            ~Publish() { sReady.store(sInstance, std::memory_order_release); }
        } publish;
        static_cast<SingletonBase*>(sInstance)->onCreate();
        return *sInstance;
    }
    /// Returns null if there is no instance.
    static T* TryGetInstance() {
        if (T* ready = sReady.load(std::memory_order_acquire)) return ready;
        std::lock_guard hold(instanceLock());
        return sInstance;
    }
    /// Frees the memory at the end of the frame, because one of the instance's methods may be running.
    static void DoDestroyInstance() {
        std::lock_guard hold(instanceLock());
        if (!sInstance) return;
        static_cast<SingletonBase*>(sInstance)->OnDestory();
        std::unique_ptr<Object> instance(sInstance);
        sReady = nullptr;
        sInstance = nullptr;
        unregisterInstance(&DoDestroyInstance);
        Loop::deleteLater(std::move(instance));
    }

   protected:
    virtual void onCreate() {}
    /// Ends what the instance has started. Its listeners need not be removed: events do not reach destroyed objects.
    virtual void OnDestory() {}

   private:
    inline static T* sInstance = nullptr;
    inline static std::atomic<T*> sReady{nullptr};
};

template <class T>
class Singleton : public SingletonBase<T> {};

/// The base class of the game's own components.
using ScriptBehaviour = Component;

/// The scene object "Global", which has the component singletons and survives scene changes. If it cannot be created,
/// the error is logged and `GlobalObj` returns null.
struct Global : Object {
    static SceneObject* GlobalObj();
};

/// The base class of component singletons. `GetInstance` adds the component to "Global" on first use, unless a scene
/// already has one. Main thread only.
template <class T>
class SingletonScriptBehaviour : public ScriptBehaviour {
   public:
    static T& GetInstance() {
        if (!sInstance) {
            SceneObject* const global = Global::GlobalObj();
            if (!global) throw NullReference("cannot create the object for component singletons");
            T& component = global->add<T>();
            sInstance = &component;
            Log::d("sInstance is Null T=", className(component));
        }
        return *sInstance;
    }
    static T* TryGetInstance() { return sInstance.get(); }
    static void DoDestroyInstance() {
        T* instance = sInstance.get();
        if (!instance) return;
        Log::d("Scripte Destroy");
        sInstance = nullptr;
        instance->destroy();
    }

   protected:
    void onAwake() override {
        if (!sInstance) sInstance = static_cast<T*>(this);
    }
    void onDestroy() override {
        if (sInstance.get() == this) sInstance = nullptr;
    }

   private:
    inline static Ref<T> sInstance;
};
