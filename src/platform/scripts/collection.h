#pragma once
#include <algorithm>

#include "platform/scripts/conversion.h"

// Lists and maps in scripts: live, not copied. Included through class_table.h.

/// What a script can do with a list or a map, whatever it holds.
struct CollectionType {
    std::type_index type = typeid(void);
    bool isMap = false;
    size_t (*count)(const void* all) = nullptr;
    void (*pushAt)(lua_State* L, void* all, size_t index) = nullptr;  ///< of a map: key, then value
    bool (*find)(lua_State* L, void* all, int key) = nullptr;         ///< of a map: pushes the value
    void (*set)(lua_State* L, void* all, int key, int value) = nullptr;
    void (*add)(lua_State* L, void* all, int item) = nullptr;
    void (*removeAt)(void* all, size_t index) = nullptr;
    bool (*remove)(lua_State* L, void* all, int keyOrItem) = nullptr;
    bool (*contains)(lua_State* L, void* all, int keyOrItem) = nullptr;
    void (*clear)(void* all) = nullptr;
    std::shared_ptr<void> (*copy)(const void* all) = nullptr;  ///< for whoever keeps it longer than its owner lives
};
/// The collection at `all`, kept by `keep`, or a field of the object at stack index `owner`.
void pushCollection(lua_State* L, const CollectionType& type, void* all, std::shared_ptr<void> keep, int owner = 0);
/// Null when something else stands there; `keep` takes the ownership, if it is shared.
void* toCollection(lua_State* L, int i, std::type_index type, std::shared_ptr<void>* keep = nullptr);
void registerCollection(const CollectionType& type);  ///< so that a Value can hold one
/// Calls `take` with each item of the script's sequence or the list at `i` on top of the stack; false for other things.
bool forEachItem(lua_State* L, int i, const std::function<void()>& take);
/// Pushes a new script table with the items of the list at `i` from 1 on, or of the map or table by their keys.
void pushAsTable(lua_State* L, int i);

/// The position that a script gave at `i`, which must be one of `count`.
size_t checkIndex(lua_State* L, int i, size_t count);

/// What a script puts into a list or a map. The program uses it without a look, so no pointer and no record there is null.
template <class T>
T itemAt(lua_State* L, int i) {
    T item = Conv<T>::get(L, i);
    if constexpr (std::is_pointer_v<T> || requires { item.use_count(); })
        if (!item) throwArgumentError(L, i, "item");
    return item;
}

template <class T>
struct Conv<std::vector<T>> {
    using List = std::vector<T>;
    static List& at(void* all) { return *static_cast<List*>(all); }
    static typename List::iterator search(lua_State* L, void* all, int item) {
        if constexpr (std::equality_comparable<T>) {
            if (Conv<T>::fits(L, item)) return std::find(at(all).begin(), at(all).end(), Conv<T>::get(L, item));
        }
        return at(all).end();
    }
    static const CollectionType& collection() {
        static const CollectionType known = [] {
            const CollectionType made{
                .type = typeid(List),
                .count = [](const void* all) { return static_cast<const List*>(all)->size(); },
                .pushAt = [](lua_State* L, void* all, size_t i) { Conv<T>::push(L, at(all)[i]); },
                .find = [](lua_State* L, void* all, int key) {
                    Conv<T>::push(L, at(all)[checkIndex(L, key, at(all).size())]);
                    return true;
                },
                .set = [](lua_State* L, void* all, int key, int value) {
                    at(all)[checkIndex(L, key, at(all).size())] = itemAt<T>(L, value);
                },
                .add = [](lua_State* L, void* all, int item) { at(all).push_back(itemAt<T>(L, item)); },
                .removeAt = [](void* all, size_t i) { at(all).erase(at(all).begin() + static_cast<ptrdiff_t>(i)); },
                .remove = [](lua_State* L, void* all, int item) {
                    const auto found = search(L, all, item);
                    if (found == at(all).end()) return false;
                    at(all).erase(found);
                    return true;
                },
                .contains = [](lua_State* L, void* all, int item) { return search(L, all, item) != at(all).end(); },
                .clear = [](void* all) { at(all).clear(); },
                .copy = [](const void* all) -> std::shared_ptr<void> {
                    return std::make_shared<List>(*static_cast<const List*>(all));
                },
            };
            registerCollection(made);
            return made;
        }();
        return known;
    }
    static bool fits(lua_State* L, int i) {
        return lua_istable(L, i) || toCollection(L, i, typeid(List)) != nullptr;
    }
    static List get(lua_State* L, int i) {
        if (const void* all = toCollection(L, i, typeid(List))) return *static_cast<const List*>(all);
        List made;
        if (!forEachItem(L, i, [&] { made.push_back(itemAt<T>(L, -1)); })) throwArgumentError(L, i, "list");
        return made;
    }
    /// A script may keep the list longer than what is in it lives: then it finds nil there.
    static void push(lua_State* L, List v) {
        if constexpr (std::is_pointer_v<T>) {
            Conv<std::vector<Ref<std::remove_pointer_t<T>>>>::push(L, {v.begin(), v.end()});
        } else {
            const auto shared = std::make_shared<List>(std::move(v));
            pushCollection(L, collection(), shared.get(), shared);
        }
    }
    static void pushField(lua_State* L, List& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

template <class K, class V>
struct Conv<OrderedMap<K, V>> {
    using Map = OrderedMap<K, V>;
    static Map& at(void* all) { return *static_cast<Map*>(all); }
    static const CollectionType& collection() {
        static const CollectionType known = [] {
            const CollectionType made{
                .type = typeid(Map),
                .isMap = true,
                .count = [](const void* all) { return static_cast<const Map*>(all)->size(); },
                .pushAt = [](lua_State* L, void* all, size_t i) {
                    const auto found = at(all).nth(i);
                    Conv<K>::push(L, found->first);
                    Conv<V>::push(L, found->second);
                },
                .find = [](lua_State* L, void* all, int key) {
                    if (!Conv<K>::fits(L, key)) return false;
                    const auto found = at(all).find(Conv<K>::get(L, key));
                    if (found == at(all).end()) return false;
                    Conv<V>::push(L, found->second);
                    return true;
                },
                .set = [](lua_State* L, void* all, int key, int value) {
                    V item = itemAt<V>(L, value);  // first: a refused one leaves no empty place behind
                    at(all)[Conv<K>::get(L, key)] = std::move(item);
                },
                .remove = [](lua_State* L, void* all, int key) {
                    return Conv<K>::fits(L, key) && at(all).erase(Conv<K>::get(L, key)) > 0;
                },
                .contains = [](lua_State* L, void* all, int key) {
                    return Conv<K>::fits(L, key) && at(all).count(Conv<K>::get(L, key)) > 0;
                },
                .clear = [](void* all) { at(all).clear(); },
                .copy = [](const void* all) -> std::shared_ptr<void> {
                    return std::make_shared<Map>(*static_cast<const Map*>(all));
                },
            };
            registerCollection(made);
            return made;
        }();
        return known;
    }
    static bool fits(lua_State* L, int i) { return lua_istable(L, i) || toCollection(L, i, typeid(Map)) != nullptr; }
    static Map get(lua_State* L, int i) {
        if (const void* all = toCollection(L, i, typeid(Map))) return *static_cast<const Map*>(all);
        if (!lua_istable(L, i)) throwArgumentError(L, i, "map");
        Map made;
        i = lua_absindex(L, i);
        for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) made[Conv<K>::get(L, -2)] = Conv<V>::get(L, -1);
        return made;
    }
    static void push(lua_State* L, Map v) {
        const auto shared = std::make_shared<Map>(std::move(v));
        pushCollection(L, collection(), shared.get(), shared);
    }
    static void pushField(lua_State* L, Map& field, int owner) { pushCollection(L, collection(), &field, {}, owner); }
};

/// Shared lists and maps: an absent one is nil.
template <class T>
    requires requires { Conv<T>::collection(); }
struct Conv<std::shared_ptr<T>> {
    static bool fits(lua_State* L, int i) { return lua_isnoneornil(L, i) || Conv<T>::fits(L, i); }
    static std::shared_ptr<T> get(lua_State* L, int i) {
        if (lua_isnoneornil(L, i)) return nullptr;
        std::shared_ptr<void> keep;
        if (toCollection(L, i, typeid(T), &keep) && keep) return std::static_pointer_cast<T>(keep);
        return std::make_shared<T>(Conv<T>::get(L, i));
    }
    static void push(lua_State* L, const std::shared_ptr<T>& v) {
        if (v)
            pushCollection(L, Conv<T>::collection(), v.get(), v);
        else
            lua_pushnil(L);
    }
};
