// Protocol messages in scripts. One type of userdata represents all messages and uses their descriptors.
#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>
#include <google/protobuf/unknown_field_set.h>

#include "platform/message.h"
#include "platform/scripts/lua_internal.h"

using google::protobuf::Descriptor;
using google::protobuf::DescriptorPool;
using google::protobuf::FieldDescriptor;
using google::protobuf::Message;
using google::protobuf::Reflection;
using MessagePtr = std::shared_ptr<Message>;

namespace {
const char messageTag = 0;

struct MessageProxy {
    const void* tag;
    MessagePtr message;
};
MessageProxy* toMessage(lua_State* L, int i) { return toUserdata<MessageProxy>(L, i, &messageTag); }

/// Returns the name of a field in scripts: `baseExpPool` is `BaseExpPool`.
std::string propertyName(const FieldDescriptor& field) {
    std::string name = field.name();
    name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
    return name;
}

const FieldDescriptor* findField(const Descriptor& type, std::string_view name) {
    if (name.empty()) return nullptr;
    std::string schemaName(name);
    schemaName[0] = static_cast<char>(std::tolower(static_cast<unsigned char>(schemaName[0])));
    if (const auto* field = type.FindFieldByName(schemaName)) return field;
    return type.FindFieldByName(std::string(name));
}

/// Passes a number or string of a field to `take`: item `at` of a repeated field, or -1 for a single one.
template <class Take>
auto visitScalar(const Message& message, const FieldDescriptor* field, int at, Take take) {
    const Reflection& r = *message.GetReflection();
    const auto pick = [&](auto single, auto repeated) {
        return at < 0 ? (r.*single)(message, field) : (r.*repeated)(message, field, at);
    };
    switch (field->cpp_type()) {
        case FieldDescriptor::CPPTYPE_INT32: return take(pick(&Reflection::GetInt32, &Reflection::GetRepeatedInt32));
        case FieldDescriptor::CPPTYPE_INT64: return take(pick(&Reflection::GetInt64, &Reflection::GetRepeatedInt64));
        case FieldDescriptor::CPPTYPE_ENUM:
            return take(pick(&Reflection::GetEnumValue, &Reflection::GetRepeatedEnumValue));
        case FieldDescriptor::CPPTYPE_BOOL: return take(pick(&Reflection::GetBool, &Reflection::GetRepeatedBool));
        case FieldDescriptor::CPPTYPE_STRING:
            return take(pick(&Reflection::GetString, &Reflection::GetRepeatedString));
        default: throw CastError("scripts cannot use fields of this type: " + field->full_name());
    }
}

void pushScalar(lua_State* L, const Message& message, const FieldDescriptor* field, int at) {
    visitScalar(message, field, at, [L](const auto& value) { Converter<std::decay_t<decltype(value)>>::push(L, value); });
}

int32_t hashOf(const Message& message);

int32_t hashOf(const Message& message, const FieldDescriptor* field, int at) {
    const Reflection& r = *message.GetReflection();
    if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE)
        return hashOf(at < 0 ? r.GetMessage(message, field) : r.GetRepeatedMessage(message, field, at));
    return visitScalar(message, field, at, [](const auto& value) {
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, std::string>)
            return static_cast<int32_t>(std::hash<T>()(value));
        else
            return static_cast<int32_t>(sizeof value > 4 ? value ^ (int64_t{value} >> 32) : value);
    });
}

/// Combines the hashes of all fields that are set, beginning with 1. A number is its own hash. The order of items matters
/// in lists, but not in maps.
int32_t hashOf(const Message& message) {
    const Reflection& r = *message.GetReflection();
    std::vector<const FieldDescriptor*> fields;
    r.ListFields(message, &fields);
    uint32_t hash = 1;
    for (const FieldDescriptor* field : fields) {
        uint32_t items = 0;
        for (int at = 0; field->is_repeated() && at < r.FieldSize(message, field); ++at)
            items = (field->is_map() ? items : items * 31) + static_cast<uint32_t>(hashOf(message, field, at));
        hash ^= field->is_repeated() ? items : static_cast<uint32_t>(hashOf(message, field, -1));
    }
    std::string unknown;
    r.GetUnknownFields(message).SerializeToString(&unknown);
    return static_cast<int32_t>(unknown.empty() ? hash : hash ^ static_cast<uint32_t>(std::hash<std::string>()(unknown)));
}

/// Returns the name of an enumeration's member in scripts: "hpMax" is HpMax, "not_enough" is NotEnough.
std::string enumMemberName(const std::string& schemaName) {
    std::string name;
    unsigned char previous = '_';
    for (const unsigned char character : schemaName) {
        const bool begins = !std::isalpha(previous);
        if (std::isalnum(character))
            name += static_cast<char>(begins                   ? std::toupper(character)
                                      : std::isupper(previous) ? std::tolower(character)
                                                               : character);
        previous = character;
    }
    return name;
}

int enumFrom(lua_State* L, int i, const google::protobuf::EnumDescriptor& type) {
    if (lua_type(L, i) != LUA_TSTRING) return Converter<int>::get(L, i);
    const std::string name = lua_tostring(L, i);
    for (int at = 0; at < type.value_count(); ++at)
        if (const auto& member = *type.value(at); name == member.name() || name == enumMemberName(member.name()))
            return member.number();
    throw FormatError(type.name() + " has no member \"" + name + "\"");
}

void setFieldsOf(lua_State* L, int i, Message& message);

/// Sets a field to the value at `i`, or adds the value to a repeated field. Records are copied.
void setOrAddValue(lua_State* L, int i, Message& message, const FieldDescriptor* field) {
    const Reflection& r = *message.GetReflection();
    const bool isRepeated = field->is_repeated();
    const auto put = [&](auto single, auto repeated, auto value) {
        isRepeated ? (r.*repeated)(&message, field, std::move(value)) : (r.*single)(&message, field, std::move(value));
    };
    switch (field->cpp_type()) {
        case FieldDescriptor::CPPTYPE_INT32:
            return put(&Reflection::SetInt32, &Reflection::AddInt32, Converter<int32_t>::get(L, i));
        case FieldDescriptor::CPPTYPE_INT64:
            return put(&Reflection::SetInt64, &Reflection::AddInt64, Converter<int64_t>::get(L, i));
        case FieldDescriptor::CPPTYPE_ENUM:
            return put(&Reflection::SetEnumValue, &Reflection::AddEnumValue, enumFrom(L, i, *field->enum_type()));
        case FieldDescriptor::CPPTYPE_BOOL:
            return put(&Reflection::SetBool, &Reflection::AddBool, Converter<bool>::get(L, i));
        case FieldDescriptor::CPPTYPE_STRING:
            return put(&Reflection::SetString, &Reflection::AddString, Converter<std::string>::get(L, i));
        case FieldDescriptor::CPPTYPE_MESSAGE: {
            const MessageProxy* from = toMessage(L, i);
            if (!from && !lua_istable(L, i)) throwArgumentError(L, i, field->message_type()->name().c_str());
            if (from && from->message->GetDescriptor() != field->message_type())
                throwArgumentError(L, i, field->message_type()->name().c_str());
            // Complete before the field changes: a table may contain errors, and `from` may be in this very field.
            const MessagePtr source = from ? from->message : newMessage(*field->message_type());
            if (!from) setFieldsOf(L, i, *source);
            (isRepeated ? r.AddMessage(&message, field) : r.MutableMessage(&message, field))->CopyFrom(*source);
            return;
        }
        default: throw CastError("scripts cannot use fields of this type: " + field->full_name());
    }
}

const FieldDescriptor& fieldOf(const MessageList& list) {
    return *list.owner->GetDescriptor()->FindFieldByNumber(list.field);
}
const Reflection& reflectionOf(const MessageList& list) { return *list.owner->GetReflection(); }
const MessageList& listAt(const void* container) { return *static_cast<const MessageList*>(container); }

void pushItem(lua_State* L, const MessageList& list, int at) {
    const FieldDescriptor& field = fieldOf(list);
    if (field.cpp_type() != FieldDescriptor::CPPTYPE_MESSAGE) return pushScalar(L, *list.owner, &field, at);
    pushMessage(L, MessagePtr(list.owner, reflectionOf(list).MutableRepeatedMessage(list.owner.get(), &field, at)));
}

/// Returns the index of a map's key or a list's item, or -1. `wanted` is the stack index of the key or item.
int search(lua_State* L, const MessageList& list, int wanted) {
    const FieldDescriptor& field = fieldOf(list);
    const int count = reflectionOf(list).FieldSize(*list.owner, &field);
    for (int at = 0; at < count; ++at) {
        if (field.is_map()) {
            const Message& entry = reflectionOf(list).GetRepeatedMessage(*list.owner, &field, at);
            pushScalar(L, entry, field.message_type()->map_key(), -1);
        } else {
            pushItem(L, list, at);
        }
        const bool same = lua_compare(L, wanted, -1, LUA_OPEQ);
        lua_pop(L, 1);
        if (same) return at;
    }
    return -1;
}

/// Removes the last item. A removed record stays valid for scripts that still use it, in the arena of the whole message.
void removeLast(const MessageList& list) {
    const FieldDescriptor& field = fieldOf(list);
    if (field.cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE && list.owner->GetArena())
        reflectionOf(list).UnsafeArenaReleaseLast(list.owner.get(), &field);
    else
        reflectionOf(list).RemoveLast(list.owner.get(), &field);
}

void removeAt(const MessageList& list, size_t index) {
    const FieldDescriptor& field = fieldOf(list);
    const Reflection& r = reflectionOf(list);
    for (int at = static_cast<int>(index); at + 1 < r.FieldSize(*list.owner, &field); ++at)
        r.SwapElements(list.owner.get(), &field, at, at + 1);
    removeLast(list);
}

void setEntry(lua_State* L, const MessageList& list, int key, int value) {
    const FieldDescriptor& field = fieldOf(list);
    const Reflection& r = reflectionOf(list);
    if (!field.is_map()) throw InvalidOperation("items of a message's list can be added and removed, but not replaced");
    const MessagePtr entry = newMessage(*field.message_type());  // complete before the map changes
    setOrAddValue(L, key, *entry, field.message_type()->map_key());
    setOrAddValue(L, value, *entry, field.message_type()->map_value());
    const int at = search(L, list, key);
    (at < 0 ? r.AddMessage(list.owner.get(), &field) : r.MutableRepeatedMessage(list.owner.get(), &field, at))->CopyFrom(*entry);
}

CollectionType messageCollection(bool isMap) {
    return {
        .type = typeid(MessageList),
        .isMap = isMap,
        .count = [](const void* container) {
            const MessageList& list = listAt(container);
            return static_cast<size_t>(reflectionOf(list).FieldSize(*list.owner, &fieldOf(list)));
        },
        .pushAt = [](lua_State* L, void* container, size_t i) {
            const MessageList& list = listAt(container);
            const FieldDescriptor& field = fieldOf(list);
            if (!field.is_map()) return pushItem(L, list, static_cast<int>(i));
            const Message& entry = reflectionOf(list).GetRepeatedMessage(*list.owner, &field, static_cast<int>(i));
            pushScalar(L, entry, field.message_type()->map_key(), -1);
            pushScalar(L, entry, field.message_type()->map_value(), -1);
        },
        .find = [](lua_State* L, void* container, int key) {
            const MessageList& list = listAt(container);
            const FieldDescriptor& field = fieldOf(list);
            const int count = reflectionOf(list).FieldSize(*list.owner, &field);
            if (!field.is_map()) return pushItem(L, list, int(checkIndex(L, key, size_t(count)))), true;
            const int at = search(L, list, key);
            if (at < 0) return false;
            pushScalar(L, reflectionOf(list).GetRepeatedMessage(*list.owner, &field, at),
                       field.message_type()->map_value(), -1);
            return true;
        },
        .set = [](lua_State* L, void* container, int key, int value) { setEntry(L, listAt(container), key, value); },
        .add = [](lua_State* L, void* container, int item) {
            setOrAddValue(L, item, *listAt(container).owner, &fieldOf(listAt(container)));
        },
        .removeAt = [](void* container, size_t i) { removeAt(listAt(container), i); },
        .remove = [](lua_State* L, void* container, int item) {
            const int at = search(L, listAt(container), item);
            if (at >= 0) removeAt(listAt(container), static_cast<size_t>(at));
            return at >= 0;
        },
        .contains = [](lua_State* L, void* container, int item) { return search(L, listAt(container), item) >= 0; },
        .clear = [](void* container) {
            const MessageList& list = listAt(container);
            for (int left = reflectionOf(list).FieldSize(*list.owner, &fieldOf(list)); left > 0; --left) removeLast(list);
        },
    };
}

/// Replaces a whole list or map. An invalid item leaves the old one unchanged.
void setItems(lua_State* L, int i, Message& message, const FieldDescriptor* field) {
    const MessagePtr fresh = newMessage(*message.GetDescriptor());
    if (field->is_map()) {
        pushAsTable(L, i);
        const int table = lua_gettop(L);
        for (lua_pushnil(L); lua_next(L, table); lua_pop(L, 1)) setEntry(L, {fresh, field->number()}, table + 1, table + 2);
        lua_settop(L, table - 1);
    } else if (!forEachItem(L, i, [&] { setOrAddValue(L, -1, *fresh, field); })) {
        throwArgumentError(L, i, "list");
    }
    message.GetReflection()->SwapFields(&message, fresh.get(), {field});
}

void setFieldOf(lua_State* L, int i, Message& message, const FieldDescriptor* field) {
    if (field->is_repeated()) return setItems(L, i, message, field);
    if (field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE && lua_isnil(L, i))
        message.GetReflection()->ClearField(&message, field);
    else
        setOrAddValue(L, i, message, field);
}

void setFieldsOf(lua_State* L, int i, Message& message) {
    const DepthGuard level(L);
    i = lua_absindex(L, i);
    for (lua_pushnil(L); lua_next(L, i); lua_pop(L, 1)) {
        const char* name = lua_type(L, -2) == LUA_TSTRING ? lua_tostring(L, -2) : "";
        const FieldDescriptor* field = findField(*message.GetDescriptor(), name);
        if (!field) throw FormatError(message.GetDescriptor()->name() + " has no field " + name);
        setFieldOf(L, -1, message, field);
    }
}

Message& messageAt(lua_State* L, int i) {
    const MessageProxy* proxy = toMessage(L, i);
    if (!proxy) throwArgumentError(L, i, "message");
    return *proxy->message;
}

void parseInto(const std::string& body, Message& message) {
    if (!message.ParseFromString(body)) throw FormatError("these bytes are no such message");
}

int messageToText(lua_State* L) {
    return translateExceptions(L, "message", "ToString", OfMethod, [&] {
        Converter<std::string>::push(L, toText(messageAt(L, 1)));
        return 1;
    });
}

/// The methods of all messages.
const std::pair<const char*, lua_CFunction> messageMethods[] = {
    {"Clone", [](lua_State* L) {
         return translateExceptions(L, "message", "Clone", OfMethod, [&] {
             const MessagePtr copy = newMessage(*messageAt(L, 1).GetDescriptor());
             copy->CopyFrom(messageAt(L, 1));
             pushMessage(L, copy);
             return 1;
         });
     }},
    {"CalculateSize", [](lua_State* L) {
         return translateExceptions(L, "message", "CalculateSize", OfMethod, [&] {
             lua_pushinteger(L, static_cast<lua_Integer>(messageAt(L, 1).ByteSizeLong()));
             return 1;
         });
     }},
    {"Equals", [](lua_State* L) {
         return translateExceptions(L, "message", "Equals", OfMethod, [&] {
             const Message& a = messageAt(L, 1);
             const MessageProxy* b = toMessage(L, 2);
             lua_pushboolean(L, b && b->message->GetDescriptor() == a.GetDescriptor() &&
                                    deterministicBytes(*b->message) == deterministicBytes(a));
             return 1;
         });
     }},
    {"GetHashCode", [](lua_State* L) {
         return translateExceptions(L, "message", "GetHashCode", OfMethod, [&] {
             lua_pushinteger(L, hashOf(messageAt(L, 1)));
             return 1;
         });
     }},
    {"ToString", messageToText},
    {"WriteTo", [](lua_State* L) {  // appends to a table of strings, because scripts have no streams
         return translateExceptions(L, "message", "WriteTo", OfMethod, [&] {
             const std::string bytes = messageAt(L, 1).SerializeAsString();
             if (!lua_istable(L, 2)) throwArgumentError(L, 2, "table");
             Converter<std::string>::push(L, bytes);
             lua_rawseti(L, 2, static_cast<lua_Integer>(lua_rawlen(L, 2)) + 1);
             return 0;
         });
     }},
    {"MergeFrom", [](lua_State* L) {
         return translateExceptions(L, "message", "MergeFrom", OfMethod, [&] {
             Message& message = messageAt(L, 1);
             if (lua_isnoneornil(L, 2)) return 0;
             const MessagePtr from = newMessage(*message.GetDescriptor());
             if (lua_type(L, 2) == LUA_TSTRING)  // serialised data
                 parseInto(Converter<std::string>::get(L, 2), *from);
             else if (messageAt(L, 2).GetDescriptor() == message.GetDescriptor())
                 from->CopyFrom(messageAt(L, 2));  // a copy, because both can be the same message
             else
                 throwArgumentError(L, 2, "message of this type");
             message.MergeFrom(*from);
             return 0;
         });
     }},
};

int readProperty(lua_State* L) {  // __index; upvalue: the table of methods
    lua_pushvalue(L, 2);
    if (lua_rawget(L, lua_upvalueindex(1)) != LUA_TNIL) return 1;
    const char* name = lua_type(L, 2) == LUA_TSTRING ? lua_tostring(L, 2) : "?";
    return translateExceptions(L, "message", name, OfMethod, [&] {
        const MessagePtr& message = toMessage(L, 1)->message;
        const FieldDescriptor* field = findField(*message->GetDescriptor(), name);
        if (!field && std::string_view(name) == "Descriptor") {  // the one of its type
            lua_getglobal(L, message->GetDescriptor()->name().c_str());
            return lua_getfield(L, -1, name), 1;
        }
        if (!field) return lua_pushnil(L), 1;
        if (field->is_repeated())
            pushMessageList(L, {message, field->number()});
        else if (field->cpp_type() != FieldDescriptor::CPPTYPE_MESSAGE)
            pushScalar(L, *message, field, -1);
        else if (message->GetReflection()->HasField(*message, field))
            pushMessage(L, MessagePtr(message, message->GetReflection()->MutableMessage(message.get(), field)));
        else
            lua_pushnil(L);
        return 1;
    });
}

int writeProperty(lua_State* L) {  // __newindex
    const char* name = lua_type(L, 2) == LUA_TSTRING ? lua_tostring(L, 2) : "?";
    return translateExceptions(L, "message", name, OfMethod, [&] {
        Message& message = messageAt(L, 1);
        const FieldDescriptor* field = findField(*message.GetDescriptor(), name);
        if (!field) throw FormatError(message.GetDescriptor()->name() + " has no such field");
        if (field->is_repeated()) throw InvalidOperation("a list field cannot be assigned, change its items");
        setFieldOf(L, 3, message, field);
        return 0;
    });
}

const Descriptor& typeAt(lua_State* L, int i) { return *static_cast<const Descriptor*>(lua_touserdata(L, i)); }

/// Creates the global table of a message type: `Parser`, `Descriptor`, the numbers of its fields and a constructor.
void openMessageClass(lua_State* L, const Descriptor& type) {
    const auto pushType = [&] { lua_pushlightuserdata(L, const_cast<Descriptor*>(&type)); };
    lua_newtable(L);
    lua_newtable(L);  // Parser
    pushType();
    lua_pushcclosure(L, [](lua_State* call) {
        const Descriptor& wanted = typeAt(call, lua_upvalueindex(1));
        return translateExceptions(call, wanted.name().c_str(), "ParseFrom", OfMethod, [&] {
            const MessagePtr message = newMessage(wanted);
            parseInto(Converter<std::string>::get(call, 2), *message);
            pushMessage(call, message);
            return 1;
        });
    }, 1);
    lua_setfield(L, -2, "ParseFrom");
    lua_setfield(L, -2, "Parser");
    lua_newtable(L);
    lua_pushstring(L, type.name().c_str());
    lua_setfield(L, -2, "Name");
    lua_pushinteger(L, type.index());
    lua_setfield(L, -2, "Index");
    lua_setfield(L, -2, "Descriptor");
    for (int i = 0; i < type.field_count(); ++i) {
        lua_pushinteger(L, type.field(i)->number());
        lua_setfield(L, -2, (propertyName(*type.field(i)) + "FieldNumber").c_str());
    }
    lua_newtable(L);
    pushType();
    lua_pushcclosure(L, [](lua_State* call) {  // no argument, a message to copy, or a table of fields
        const Descriptor& wanted = typeAt(call, lua_upvalueindex(1));
        return translateExceptions(call, wanted.name().c_str(), "new", OfMethod, [&] {
            const MessagePtr message = newMessage(wanted);
            if (const MessageProxy* from = toMessage(call, 2)) {
                if (from->message->GetDescriptor() != &wanted) throwArgumentError(call, 2, wanted.name().c_str());
                message->CopyFrom(*from->message);
            } else if (!lua_isnoneornil(call, 2)) {
                if (!lua_istable(call, 2)) throwArgumentError(call, 2, "table of fields");
                setFieldsOf(call, 2, *message);
            }
            pushMessage(call, message);
            return 1;
        });
    }, 1);
    lua_setfield(L, -2, "__call");
    hideMetatable(L);
    lua_setmetatable(L, -2);
    lua_setglobal(L, type.name().c_str());
}
}  // namespace

static std::vector<const char*>& messageFiles() {
    static std::vector<const char*> files;
    return files;
}
void registerMessages(const char* file) { messageFiles().push_back(file); }

void pushMessage(lua_State* L, const MessagePtr& message) {
    if (!message) return lua_pushnil(L);
    pushUserdata(L, MessageProxy{&messageTag, message});
}

MessagePtr readMessage(lua_State* L, int i) {
    if (lua_isnoneornil(L, i)) return nullptr;
    const MessageProxy* proxy = toMessage(L, i);
    if (!proxy) throwArgumentError(L, i, "message");
    return proxy->message;
}

const char* messageNameAt(lua_State* L, int i) {
    const MessageProxy* proxy = toMessage(L, i);
    return proxy ? proxy->message->GetDescriptor()->name().c_str() : nullptr;
}

void pushMessageList(lua_State* L, const MessageList& list) {
    if (!list.owner) return lua_pushnil(L);
    static const CollectionType lists = messageCollection(false), maps = messageCollection(true);
    const auto copy = std::make_shared<MessageList>(list);
    pushCollection(L, fieldOf(list).is_map() ? maps : lists, copy.get(), copy);
}

MessageList readMessageList(lua_State* L, int i) {
    if (const void* container = toCollection(L, i, typeid(MessageList))) return listAt(container);
    MessageList result;  // a new list for a script's sequence of records
    const auto add = [&] {
        if (!result.owner) result = emptyListOf(*messageAt(L, -1).GetDescriptor());
        setOrAddValue(L, -1, *result.owner, &fieldOf(result));
    };
    if (!forEachItem(L, i, add)) throwArgumentError(L, i, "list of a message");
    return result;
}

void openMessages(lua_State* L) {
    lua_newtable(L);
    lua_newtable(L);
    for (const auto& [name, method] : messageMethods) {
        lua_pushcfunction(L, method);
        lua_setfield(L, -2, name);
    }
    lua_pushcclosure(L, readProperty, 1);
    lua_setfield(L, -2, "__index");
    lua_pushcfunction(L, writeProperty);
    lua_setfield(L, -2, "__newindex");
    lua_pushcfunction(L, [](lua_State* call) {
        const MessageProxy* a = toMessage(call, 1);
        const MessageProxy* b = toMessage(call, 2);
        lua_pushboolean(call, a && b && a->message == b->message);
        return 1;
    });
    lua_setfield(L, -2, "__eq");
    lua_pushcfunction(L, messageToText);
    lua_setfield(L, -2, "__tostring");
    lua_pushcfunction(L, freeUserdata<MessageProxy>);
    lua_setfield(L, -2, "__gc");
    hideMetatable(L);
    lua_rawsetp(L, LUA_REGISTRYINDEX, &messageTag);
    for (const char* file : messageFiles()) {
        const auto* schema = DescriptorPool::generated_pool()->FindFileByName(file);
        for (int i = 0; schema && i < schema->message_type_count(); ++i) openMessageClass(L, *schema->message_type(i));
    }
}
