// Lists and maps of C++ code in scripts. They have `Count`, indices from 0 or keys, methods such as `Add`, and `pairs`.
#include <fmt/format.h>

#include <unordered_map>
#include <unordered_set>

#include "platform/scripts/lua_internal.h"
#include "platform/scripts/script.h"

namespace {
const char collectionTag = 0;
struct CollectionProxy {
    const void* tag;
    const CollectionType* type;
    void* container;
    std::shared_ptr<void> keep;
    Ref<Object> owner;  // the object whose field this is, unless `keep` keeps it alive
    bool hasOwner;      // also after the owner was destroyed

    bool isDestroyed() const { return hasOwner && !owner; }
};
CollectionProxy* toCollectionProxy(lua_State* L, int i) { return toUserdata<CollectionProxy>(L, i, &collectionTag); }

CollectionProxy& checkCollection(lua_State* L, int i) {
    auto* proxy = toCollectionProxy(L, i);
    if (!proxy) throwArgumentError(L, i, "list or map");
    if (proxy->isDestroyed()) throw NullReference("the object with this list was destroyed");
    return *proxy;
}

std::unordered_set<const void*> containersWithNewMemory;  // since C++ code called the running script, see isFirstMove()

std::unordered_map<std::type_index, const CollectionType*>& collections() {
    static auto& types = *new std::unordered_map<std::type_index, const CollectionType*>;
    return types;
}

using Method = int (*)(lua_State* L, const CollectionType& type, void* container);

int onCollection(lua_State* L, const char* member, Method method) {
    return translateExceptions(L, "list", member, OfMethod, [&] {
        const CollectionProxy& proxy = checkCollection(L, 1);
        return method(L, *proxy.type, proxy.container);
    });
}

int add(lua_State* L, const CollectionType& type, void* container) {
    if (type.isMap)
        type.set(L, container, 2, 3);
    else
        type.add(L, container, 2);
    return 0;
}
int remove(lua_State* L, const CollectionType& type, void* container) {
    lua_pushboolean(L, type.remove(L, container, 2));
    return 1;
}
int removeAt(lua_State* L, const CollectionType& type, void* container) {
    if (type.isMap) throw InvalidOperation("a map has no indices");
    type.removeAt(container, checkIndex(L, 2, type.count(container)));
    return 0;
}
int contains(lua_State* L, const CollectionType& type, void* container) {
    lua_pushboolean(L, type.contains(L, container, 2));
    return 1;
}
int clear(lua_State*, const CollectionType& type, void* container) {
    type.clear(container);
    return 0;
}
int count(lua_State* L, const CollectionType& type, void* container) {
    lua_pushinteger(L, static_cast<lua_Integer>(type.count(container)));
    return 1;
}
int find(lua_State* L, const CollectionType& type, void* container) {
    if (!type.find(L, container, 2)) lua_pushnil(L);
    return 1;
}
int set(lua_State* L, const CollectionType& type, void* container) {
    type.set(L, container, 2, 3);
    return 0;
}

constexpr std::pair<const char*, Method> methods[] = {{"Add", add},           {"Remove", remove},        {"RemoveAt", removeAt},
                                                      {"Contains", contains}, {"ContainsKey", contains}, {"Clear", clear}};

int callCollectionMethod(lua_State* L) {  // upvalue: the index in `methods`
    const auto& [name, method] = methods[lua_tointeger(L, lua_upvalueindex(1))];
    return onCollection(L, name, method);
}

int readItem(lua_State* L) {  // __index; upvalue: the table of methods
    if (lua_type(L, 2) == LUA_TSTRING) {
        const std::string_view name = lua_tostring(L, 2);
        if (name == "Count" || name == "Length") return onCollection(L, "Count", count);
        lua_pushvalue(L, 2);
        if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TNIL) return 1;
        const CollectionProxy* list = toCollectionProxy(L, 1);
        if (list && !list->type->isMap) return noteMissingMember("a list", lua_tostring(L, 2)), 1;
        lua_pop(L, 1);
    }
    return onCollection(L, "[]", find);
}

int nextItem(lua_State* L) {  // the iterator of `pairs`; upvalues: the collection, the next index
    const auto position = static_cast<size_t>(lua_tointeger(L, lua_upvalueindex(2)));
    lua_pushinteger(L, static_cast<lua_Integer>(position) + 1);
    lua_replace(L, lua_upvalueindex(2));
    lua_settop(L, 0);
    lua_pushvalue(L, lua_upvalueindex(1));
    return translateExceptions(L, "list", "pairs", OfMethod, [&] {
        const CollectionProxy& proxy = checkCollection(L, 1);
        if (position >= proxy.type->count(proxy.container)) return lua_pushnil(L), 1;
        if (!proxy.type->isMap) lua_pushinteger(L, static_cast<lua_Integer>(position));
        proxy.type->pushAt(L, proxy.container, position);
        return 2;
    });
}

int startPairs(lua_State* L) {
    lua_settop(L, 1);
    lua_pushinteger(L, 0);
    lua_pushcclosure(L, nextItem, 2);
    return 1;
}

int areSame(lua_State* L) {  // __eq
    const auto* a = toCollectionProxy(L, 1);
    const auto* b = toCollectionProxy(L, 2);
    const auto isMessageList = [](const CollectionProxy* list) { return list && list->type->type == typeid(MessageList); };
    if (isMessageList(a) && isMessageList(b))  // each proxy has its own MessageList
        lua_pushboolean(L, *static_cast<const MessageList*>(a->container) == *static_cast<const MessageList*>(b->container));
    else
        lua_pushboolean(L, a && b && a->container == b->container);
    return 1;
}
}  // namespace

void openCollections(lua_State* L) {
    lua_newtable(L);
    const luaL_Reg metatable[] = {{"__newindex", [](lua_State* call) { return onCollection(call, "[]", set); }},
                                  {"__len", [](lua_State* call) { return onCollection(call, "#", count); }},
                                  {"__pairs", startPairs},
                                  {"__eq", areSame},
                                  {"__gc", freeUserdata<CollectionProxy>},
                                  {nullptr, nullptr}};
    luaL_setfuncs(L, metatable, 0);
    lua_newtable(L);
    for (size_t i = 0; i < std::size(methods); ++i) {
        lua_pushinteger(L, static_cast<lua_Integer>(i));
        lua_pushcclosure(L, callCollectionMethod, 1);
        lua_setfield(L, -2, methods[i].first);
    }
    lua_pushcclosure(L, readItem, 1);
    lua_setfield(L, -2, "__index");
    hideMetatable(L);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &collectionTag);
}

void registerCollection(const CollectionType& type) { collections()[type.type] = new CollectionType(type); }
/// Types that events can pass to scripts before a conversion has registered them.
[[maybe_unused]] static const CollectionType* const preregistered[] = {
    &Converter<std::vector<int32_t>>::collection(), &Converter<std::vector<float>>::collection(),
    &Converter<std::vector<std::string>>::collection()};

void pushCollection(lua_State* L, const CollectionType& type, void* container, std::shared_ptr<void> keep, int owner) {
    Ref<Object> ownerObject;
    if (const Proxy* proxy = owner ? toProxy(L, owner) : nullptr) {
        if (proxy->shared)
            keep = proxy->shared;
        else
            ownerObject = proxy->object;
    }
    const bool hasOwner = bool(ownerObject);
    pushUserdata(L, CollectionProxy{&collectionTag, &type, container, std::move(keep), ownerObject, hasOwner});
}

void pushSharedCollection(lua_State* L, const SharedCollection& collection) {
    const auto type = collections().find(collection.type);
    if (type == collections().end()) throw CastError("scripts cannot use this type of list");
    pushCollection(L, *type->second, collection.items.get(), collection.items);
}

void* toCollection(lua_State* L, int i, std::type_index type, std::shared_ptr<void>* keep) {
    const auto* proxy = toCollectionProxy(L, i);
    if (!proxy || proxy->type->type != type || proxy->isDestroyed()) return nullptr;
    if (keep && proxy->keep) *keep = std::shared_ptr<void>(proxy->keep, proxy->container);
    return proxy->container;
}

const CollectionType* collectionTypeAt(lua_State* L, int i) {
    const auto* proxy = toCollectionProxy(L, i);
    return proxy ? proxy->type : nullptr;
}

Value readCollection(lua_State* L, int i) {
    const CollectionProxy& proxy = checkCollection(L, i);
    Value value;
    if (proxy.type->type == typeid(MessageList))
        value.data = *static_cast<const MessageList*>(proxy.container);
    else if (proxy.keep)
        value.data = SharedCollection{std::shared_ptr<void>(proxy.keep, proxy.container), proxy.type->type};
    else if (proxy.type->copy)
        value = proxy.type->copy(proxy.container);
    else
        throw InvalidOperation("this list belongs to an object; pass a new list");
    return value;
}

bool isFirstMove(const void* container) { return containersWithNewMemory.insert(container).second; }
void forgetMoves() {
    if (!containersWithNewMemory.empty()) containersWithNewMemory = {};
}

size_t checkIndex(lua_State* L, int i, size_t count) {
    const auto index = Converter<int64_t>::get(L, i);
    if (index < 0 || static_cast<size_t>(index) >= count)
        throw RangeError(count ? fmt::format("index {} is outside of 0 to {}", index, count - 1)
                               : fmt::format("index {} of an empty list", index));
    return static_cast<size_t>(index);
}

bool forEachItem(lua_State* L, int i, const std::function<void()>& take) {
    i = lua_absindex(L, i);
    if (toCollectionProxy(L, i)) {
        const CollectionProxy& list = checkCollection(L, i);
        if (list.type->isMap) return false;
        for (size_t at = 0; at < list.type->count(list.container); ++at) {
            list.type->pushAt(L, list.container, at);
            take();
            lua_pop(L, 1);
        }
        return true;
    }
    if (!lua_istable(L, i)) return false;
    for (lua_Integer at = 1, size = static_cast<lua_Integer>(lua_rawlen(L, i)); at <= size; ++at) {
        lua_rawgeti(L, i, at);
        take();
        lua_pop(L, 1);
    }
    return true;
}

void pushAsTable(lua_State* L, int i) {
    if (lua_istable(L, i)) {
        i = lua_absindex(L, i);
        lua_newtable(L);
        for (lua_pushnil(L); lua_next(L, i);) {
            lua_pushvalue(L, -2);
            lua_insert(L, -2);
            lua_rawset(L, -4);
        }
        return;
    }
    const CollectionProxy& from = checkCollection(L, i);
    lua_newtable(L);
    for (size_t at = 0; at < from.type->count(from.container); ++at) {
        if (!from.type->isMap) lua_pushinteger(L, static_cast<lua_Integer>(at) + 1);
        from.type->pushAt(L, from.container, at);
        lua_rawset(L, -3);
    }
}
