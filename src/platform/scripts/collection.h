#pragma once
#include <algorithm>

#include "platform/scripts/conversion.h"

// Lists and maps in scripts, which work on the C++ container itself and not on a copy. Included by class_binding.h.

/// The operations on one type of list or map. The int parameters are stack indices.
struct CollectionType {
    std::type_index type = typeid(void);
    bool isMap = false;
    size_t (*count)(const void* container) = nullptr;
    void (*pushAt)(lua_State* L, void* container, size_t index) = nullptr;  ///< of a map: pushes the key, then the value
    bool (*find)(lua_State* L, void* container, int key) = nullptr;         ///< pushes an item; false if there is none
    void (*set)(lua_State* L, void* container, int key, int value) = nullptr;
    void (*add)(lua_State* L, void* container, int item) = nullptr;
    void (*removeAt)(void* container, size_t index) = nullptr;
    bool (*remove)(lua_State* L, void* container, int keyOrItem) = nullptr;
    bool (*contains)(lua_State* L, void* container, int keyOrItem) = nullptr;
    void (*clear)(void* container) = nullptr;
    Value (*copy)(const void* container) = nullptr;  ///< for values that outlive the container's owner
};
/// Pushes a container. `keep` shares its ownership; without it, the container is a field of the object at stack index
/// `owner`.
void pushCollection(lua_State* L, const CollectionType& type, void* container, std::shared_ptr<void> keep, int owner = 0);
/// Returns the container at `i`, or null if it is another value or its owner was destroyed. `keep` receives the shared
/// ownership, if there is any.
void* toCollection(lua_State* L, int i, std::type_index type, std::shared_ptr<void>* keep = nullptr);
void registerCollection(const CollectionType& type);  ///< allows a `Value` to hold this type
/// Calls `take` for each item of the sequence or list at `i`, with the item on top of the stack. Returns false for other values.
bool forEachItem(lua_State* L, int i, const std::function<void()>& take);
/// Pushes a new table with the items of the list, map or table at `i`. Items of a list have keys from 1.
void pushAsTable(lua_State* L, int i);

// C++ code that waits for a script can be in a loop over a container, or hold references to its items. So scripts change the
// items only in ways that such code tolerates: a replaced value lives until the end of the frame, and so does the memory of a
// container whose items move.

/// Assigns a script's value to a field or an item. The old value lives until the end of the frame.
template <class T, class V>
void replaceValue(T& field, V value) {
    if constexpr (std::is_trivially_destructible_v<T> || !std::convertible_to<V, T>)
        field = value;
    else
        releaseLater(std::exchange(field, std::move(value)));
}

/// Returns true at the first call for a container since C++ code called the running script.
bool isFirstMove(const void* container);
/// Prepares a container for a change that moves or destroys items. The first one in each call of a script copies the items to new
/// memory; those after it cannot affect C++ code, which has seen only the old memory.
template <class C>
C& withMovableItems(void* container) {
    C& items = *static_cast<C*>(container);
    if (isFirstMove(container)) releaseLater(std::exchange(items, C(items)));
    return items;
}
/// Adds an item. Only a vector without spare capacity gets new memory, so that adding stays fast in long lists.
template <class T>
void addItem(std::vector<T>& items, T item) {
    if (items.size() == items.capacity()) {
        std::vector<T> larger;
        larger.reserve(std::max<size_t>(4, 2 * items.size()));
        larger.insert(larger.end(), items.begin(), items.end());
        releaseLater(std::exchange(items, std::move(larger)));
    }
    items.push_back(std::move(item));
}

/// Reads an index, which begins at 0. Throws a RangeError if it is not below `count`.
size_t checkIndex(lua_State* L, int i, size_t count);

/// Reads an item for a list or map. Throws for null, because C++ code uses these items without a check.
template <class T>
T itemAt(lua_State* L, int i) {
    T item = Converter<T>::get(L, i);
    if constexpr (std::is_pointer_v<T> || requires { item.use_count(); })
        if (!item) throwArgumentError(L, i, "item");
    return item;
}

template <class T>
struct Converter<std::vector<T>> {
    using List = std::vector<T>;
    /// The type of copies of a list of pointers. Scripts can keep a copy longer than its objects live; these then read as nil.
    using Refs = std::vector<Ref<std::remove_pointer_t<T>>>;
    static List& at(void* container) { return *static_cast<List*>(container); }
    static typename List::iterator search(lua_State* L, void* container, int item) {
        if constexpr (std::equality_comparable<T>) {
            if (Converter<T>::fits(L, item))
                return std::find(at(container).begin(), at(container).end(), Converter<T>::get(L, item));
        }
        return at(container).end();
    }
    static void removeAt(void* container, size_t i) {
        List& items = withMovableItems<List>(container);
        items.erase(items.begin() + static_cast<ptrdiff_t>(i));
    }
    static const CollectionType& collection() {
        static const CollectionType type = [] {
            const CollectionType result{
                .type = typeid(List),
                .count = [](const void* container) { return static_cast<const List*>(container)->size(); },
                .pushAt = [](lua_State* L, void* container, size_t i) { Converter<T>::push(L, at(container)[i]); },
                .find = [](lua_State* L, void* container, int key) {
                    Converter<T>::push(L, at(container)[checkIndex(L, key, at(container).size())]);
                    return true;
                },
                .set = [](lua_State* L, void* container, int key, int value) {
                    T item = itemAt<T>(L, value);
                    replaceValue(at(container)[checkIndex(L, key, at(container).size())], std::move(item));
                },
                .add = [](lua_State* L, void* container, int item) {
                    T added = itemAt<T>(L, item);  // may change the list
                    addItem(at(container), std::move(added));
                },
                .removeAt = removeAt,
                .remove = [](lua_State* L, void* container, int item) {
                    const auto i = search(L, container, item) - at(container).begin();
                    if (i == std::ssize(at(container))) return false;
                    removeAt(container, static_cast<size_t>(i));
                    return true;
                },
                .contains = [](lua_State* L, void* container, int item) {
                    return search(L, container, item) != at(container).end();
                },
                .clear = [](void* container) { releaseLater(std::exchange(at(container), {})); },
                .copy = [](const void* container) -> Value {
                    const List& items = *static_cast<const List*>(container);
                    if constexpr (std::is_pointer_v<T>) {
                        Converter<Refs>::collection();  // registers the type
                        return makeRecord<Refs>(items.begin(), items.end());
                    } else {
                        return makeRecord<List>(items);
                    }
                },
            };
            registerCollection(result);
            return result;
        }();
        return type;
    }
    static bool fits(lua_State* L, int i) {
        return lua_istable(L, i) || toCollection(L, i, typeid(List)) != nullptr;
    }
    static List get(lua_State* L, int i) {
        if (const void* container = toCollection(L, i, typeid(List))) return *static_cast<const List*>(container);
        List result;
        if (!forEachItem(L, i, [&] { result.push_back(itemAt<T>(L, -1)); })) throwArgumentError(L, i, "list");
        return result;
    }
    static void push(lua_State* L, List v) {
        if constexpr (std::is_pointer_v<T>) {
            Converter<Refs>::push(L, {v.begin(), v.end()});
        } else {
            const auto shared = makeRecord<List>(std::move(v));
            pushCollection(L, collection(), shared.get(), shared);
        }
    }
    static void pushField(lua_State* L, List& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

template <class K, class V>
struct Converter<OrderedMap<K, V>> {
    using Map = OrderedMap<K, V>;
    static Map& at(void* container) { return *static_cast<Map*>(container); }
    static const CollectionType& collection() {
        static const CollectionType type = [] {
            const CollectionType result{
                .type = typeid(Map),
                .isMap = true,
                .count = [](const void* container) { return static_cast<const Map*>(container)->size(); },
                .pushAt = [](lua_State* L, void* container, size_t i) {
                    const auto found = at(container).nth(i);
                    Converter<K>::push(L, found->first);
                    Converter<V>::push(L, found->second);
                },
                .find = [](lua_State* L, void* container, int key) {
                    if (!Converter<K>::fits(L, key)) return false;
                    const auto found = at(container).find(Converter<K>::get(L, key));
                    if (found == at(container).end()) return false;
                    Converter<V>::push(L, found->second);
                    return true;
                },
                .set = [](lua_State* L, void* container, int key, int value) {
                    V item = itemAt<V>(L, value);  // an invalid value must not leave an empty entry
                    K itemKey = Converter<K>::get(L, key);
                    if (auto found = at(container).find(itemKey); found != at(container).end())
                        replaceValue(found.value(), std::move(item));
                    else
                        withMovableItems<Map>(container).insert({std::move(itemKey), std::move(item)});
                },
                .remove = [](lua_State* L, void* container, int key) {
                    return Converter<K>::fits(L, key) && withMovableItems<Map>(container).erase(Converter<K>::get(L, key)) > 0;
                },
                .contains = [](lua_State* L, void* container, int key) {
                    return Converter<K>::fits(L, key) && at(container).count(Converter<K>::get(L, key)) > 0;
                },
                .clear = [](void* container) { releaseLater(std::exchange(at(container), {})); },
                .copy = [](const void* container) -> Value {
                    return makeRecord<Map>(*static_cast<const Map*>(container));
                },
            };
            registerCollection(result);
            return result;
        }();
        return type;
    }
    static bool fits(lua_State* L, int i) { return lua_istable(L, i) || toCollection(L, i, typeid(Map)) != nullptr; }
    static Map get(lua_State* L, int i) {
        if (const void* container = toCollection(L, i, typeid(Map))) return *static_cast<const Map*>(container);
        if (!lua_istable(L, i)) throwArgumentError(L, i, "map");
        Map result;
        i = lua_absindex(L, i);
        for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) result[Converter<K>::get(L, -2)] = Converter<V>::get(L, -1);
        return result;
    }
    static void push(lua_State* L, Map v) {
        const auto shared = makeRecord<Map>(std::move(v));
        pushCollection(L, collection(), shared.get(), shared);
    }
    static void pushField(lua_State* L, Map& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

/// Shared lists and maps. Null is nil.
template <class T>
    requires requires { Converter<T>::collection(); }
struct Converter<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || Converter<T>::fits(L, i); }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        std::shared_ptr<void> keep;
        if (toCollection(L, i, typeid(T), &keep) && keep) return std::static_pointer_cast<T>(keep);
        return makeRecord<T>(Converter<T>::get(L, i));
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        if (v)
            pushCollection(L, Converter<T>::collection(), v.get(), v);
        else
            lua_pushnil(L);
    }
};
