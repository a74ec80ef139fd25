#pragma once
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "platform/value.h"

/// The owner of a listener: a C++ object or a script's table. Compared by identity. The listeners of a destroyed object
/// are not called any more.
class Receiver {
   public:
    Receiver(std::nullptr_t = nullptr) {}
    Receiver(const Object* object) : mObject(const_cast<Object*>(object)), mIsObject(object != nullptr) {}
    Receiver(const Value& value) {
        if (const auto* ref = std::get_if<Ref<Object>>(&value.data)) *this = Receiver(ref->get());
        else if (const auto* kept = std::get_if<std::shared_ptr<Object>>(&value.data)) *this = Receiver(kept->get());
        else if (const auto* script = std::get_if<ScriptValue>(&value.data)) mScript = *script;
        else mOther = value;
    }
    bool isDestroyed() const { return mIsObject && !mObject; }
    friend bool operator==(const Receiver& a, const Receiver& b) {
        return a.mObject.id() == b.mObject.id() && a.mScript == b.mScript && a.mOther == b.mOther;
    }

   private:
    Ref<Object> mObject;
    ScriptValue mScript;
    Value mOther;
    bool mIsObject = false;
};

/// The listeners of a game event or server message, called in reverse order of registration. UI elements use `HandlerList`.
/// A listener may add and remove others during a call: an added one is first called in the next call, a removed one never.
template <class... A>
class Listeners {
   public:
    using Callback = std::function<void(A...)>;

    bool has(const Receiver& receiver) const { return find(receiver) != nullptr; }
    void add(Receiver receiver, Callback callback) {
        deleteInactive();  // otherwise destroyed receivers of a rare event would pile up
        mListeners.push_back(std::make_unique<Listener>(Listener{std::move(receiver), std::move(callback)}));
    }
    /// `removeLast` and `removeFirst` remove one listener of the receiver at most.
    void removeLast(const Receiver& receiver) {
        for (size_t i = mListeners.size(); i-- > 0;)
            if (mListeners[i]->isActive() && mListeners[i]->receiver == receiver) return remove(*mListeners[i]);
    }
    void removeFirst(const Receiver& receiver) {
        if (Listener* found = find(receiver)) remove(*found);
    }
    void clear() {
        for (const auto& listener : mListeners) listener->isRemoved = true;
        deleteInactive();
    }
    void call(A... arguments) {
        struct Depth {  // removed listeners are deleted when the outermost call ends
            Listeners& owner;
            explicit Depth(Listeners& listeners) : owner(listeners) { ++owner.mDepth; }
            ~Depth() {
                --owner.mDepth;
                owner.deleteInactive();
            }
        } depth(*this);
        for (size_t i = mListeners.size(); i-- > 0;) {
            Listener& listener = *mListeners[i];  // stays valid when the callback adds listeners
            if (listener.isActive()) listener.callback(arguments...);
        }
    }

   private:
    struct Listener {
        Receiver receiver;
        Callback callback;
        bool isRemoved = false;
        bool isActive() const { return !isRemoved && !receiver.isDestroyed(); }
    };
    Listener* find(const Receiver& receiver) const {
        for (const auto& listener : mListeners)
            if (listener->isActive() && listener->receiver == receiver) return listener.get();
        return nullptr;
    }
    void remove(Listener& listener) {
        listener.isRemoved = true;
        deleteInactive();
    }
    void deleteInactive() {
        if (mDepth == 0) std::erase_if(mListeners, [](const auto& listener) { return !listener->isActive(); });
    }
    std::vector<std::unique_ptr<Listener>> mListeners;
    int mDepth = 0;
};
