#include "platform/value.h"

#include <fmt/format.h>

#include "platform/message.h"

const char* EnumType::nameOf(int64_t value) const {
    for (const auto& [member, number] : members)
        if (number == value) return member;
    return nullptr;
}

std::optional<int64_t> EnumType::valueOf(std::string_view member) const {
    for (const auto& [memberName, number] : members)
        if (memberName == member) return number;
    return std::nullopt;
}

std::string enumText(const EnumType& type, int64_t value) {
    const char* name = type.nameOf(value);
    return name ? name : std::to_string(value);
}

std::string toText(double value) { return fmt::format("{}", value); }
std::string toText(Vec3 v) { return fmt::format("({}, {}, {})", v.x, v.y, v.z); }

namespace {
template <class... F>
struct Overloaded : F... {
    using F::operator()...;
};
}  // namespace

std::string toText(const Value& value) {
    return std::visit(Overloaded{
                          [](std::monostate) { return std::string(); },
                          [](bool v) { return std::string(v ? "True" : "False"); },
                          [](int32_t v) { return std::to_string(v); },
                          [](int64_t v) { return std::to_string(v); },
                          [](float v) { return fmt::format("{}", v); },
                          [](double v) { return toText(v); },
                          [](const std::string& v) { return v; },
                          [](Vec3 v) { return toText(v); },
                          [](const EnumValue& v) { return enumText(*v.type, v.value); },
                          [](const std::shared_ptr<google::protobuf::Message>& v) { return toText(*v); },
                          [&](const auto&) { return std::string(typeNameOf(value)); },
                      },
                      value.data);
}

const char* typeNameOf(const Value& value) {
    static constexpr const char* names[] = {"nothing", "bool",   "int32",  "int64",  "float",   "double",
                                            "text",    "vector", "enum",   "list",   "map",     "object",
                                            "record",  "message", "message list", "shared list", "script value"};
    static_assert(std::size(names) == std::variant_size_v<Value::Data>);
    return names[value.data.index()];
}

void throwTypeMismatch(const Value& value, const char* wanted) {
    const std::string_view got = typeNameOf(value);
    if (got == wanted) throw CastError(fmt::format("this {} has another class or no longer exists", wanted));
    throw CastError(fmt::format("{} expected, got {}", wanted, got));
}
