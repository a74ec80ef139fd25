#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "foundation/log.h"
#include "platform/class.h"
#include "platform/loop.h"

/// One lock for all types: while an instance is made, its `onCreate` may ask for others from the same thread.
std::recursive_mutex& instanceLock();
/// Remembers how to drop an instance, so that a test or the program's end can drop all, the youngest first.
void registerInstance(void (*destroy)());
void unregisterInstance(void (*destroy)());
void destroyInstances();

/// One instance of T, made on first use from any thread and dropped by `DoDestroyInstance` on the main thread. A new one
/// is made by the next `GetInstance`; use `TryGetInstance` wherever something is being torn down.
template <class T, class Base = Object>
class SingletonBase : public Base {
   public:
    static T& GetInstance() {
        if (T* ready = sReady.load(std::memory_order_acquire)) return *ready;
        std::lock_guard hold(instanceLock());
        if (sInstance) return *sInstance;  // another thread was faster, or its own onCreate asks for it
        sInstance = new T;
        registerInstance(&DoDestroyInstance);
        struct Publish {  // also when onCreate throws: the instance stays, without what was missing
            ~Publish() { sReady.store(sInstance, std::memory_order_release); }
        } publish;
        static_cast<SingletonBase*>(sInstance)->onCreate();
        return *sInstance;
    }
    static T* TryGetInstance() {
        if (T* ready = sReady.load(std::memory_order_acquire)) return ready;
        std::lock_guard hold(instanceLock());
        return sInstance;
    }
    /// The memory goes at the end of the frame, when none of its methods can be running any more.
    static void DoDestroyInstance() {
        std::lock_guard hold(instanceLock());
        if (!sInstance) return;
        static_cast<SingletonBase*>(sInstance)->OnDestory();
        std::unique_ptr<Object> gone(sInstance);
        sReady = nullptr;
        sInstance = nullptr;
        unregisterInstance(&DoDestroyInstance);
        if (Loop::exists()) Loop::get().deleteLater(std::move(gone));
    }

   protected:
    virtual void onCreate() {}
    /// Takes the instance off events and timers.
    virtual void OnDestory() {}

   private:
    inline static T* sInstance = nullptr;
    inline static std::atomic<T*> sReady{nullptr};
};

template <class T>
class Singleton : public SingletonBase<T> {};

/// What the game calls a component of its own.
using ScriptBehaviour = Component;

/// The scene object that carries the component singletons through all scenes. Null, with an error line, when it cannot
/// be made.
struct Global : Object {
    static SceneObject* GlobalObj();
};

/// A component of which there is one. It is added to "Global" on first use; one that a scene brings along takes the
/// free place. Main thread only.
template <class T>
class SingletonScriptBehaviour : public ScriptBehaviour {
   public:
    static T& GetInstance() {
        if (!sInstance) {
            SceneObject* const global = Global::GlobalObj();
            if (!global) throw NullReference("there is no object for single components");
            T& made = global->add<T>();
            sInstance = &made;
            Log::d("sInstance is Null T=", className(made));
        }
        return *sInstance;
    }
    static T* TryGetInstance() { return sInstance.get(); }
    static void DoDestroyInstance() {
        T* instance = sInstance.get();
        if (!instance) return;
        Log::d("Scripte Destroy");
        sInstance = nullptr;
        instance->remove();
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
