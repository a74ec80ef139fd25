#include "platform/files/json.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <regex>

namespace {
using Json = nlohmann::ordered_json;
constexpr size_t MaxDepth = 100;

/// Builds values during parsing, so that text nested too deeply is rejected before it uses much memory.
class Reader : public nlohmann::json_sax<Json> {
   public:
    explicit Reader(std::string file) : mFile(std::move(file)) {}
    Value result;

    bool null() override { return put({}); }
    bool boolean(bool v) override { return put(v); }
    bool number_integer(number_integer_t v) override { return put(int64_t{v}); }
    bool number_unsigned(number_unsigned_t v) override {
        return v <= uint64_t{INT64_MAX} ? put(static_cast<int64_t>(v)) : put(static_cast<double>(v));
    }
    bool number_float(number_float_t v, const string_t&) override { return put(v); }
    bool string(string_t& v) override { return put(std::move(v)); }
    bool binary(binary_t&) override { return false; }
    bool key(string_t& name) override {
        mOpen.back().key = std::move(name);
        return true;
    }
    bool start_object(size_t) override { return open(std::make_shared<ValueMap>()); }
    bool start_array(size_t) override { return open(std::make_shared<Args>()); }
    bool end_object() override { return close(); }
    bool end_array() override { return close(); }
    /// Throws the parser's message without the quoted text, which may be a secret. Says in plain words where a comma is wrong.
    bool parse_error(size_t, const std::string&, const nlohmann::detail::exception& error) override {
        std::string_view reason = error.what();
        if (const size_t kind = reason.find("] "); kind != reason.npos) reason.remove_prefix(kind + 2);
        reason = reason.substr(0, reason.find("; last read"));
        static const std::regex surplusComma(R"(unexpected ','|object key - unexpected '\}'|value - unexpected '\]')"),
            missingComma(R"((object|array) - unexpected (string|number|'\[|'\{))");
        const std::string place(reason.substr(0, reason.find("syntax error")));
        std::string message(reason);
        if (std::regex_search(message, surplusComma))
            message = place + "there is a comma too many before this place";
        else if (std::regex_search(message, missingComma))
            message = place + "a comma is missing before this place";
        throw FormatError(mFile + ": " + message);
    }

   private:
    struct Container {
        Value value;
        std::string key;  // of the next member of a map
    };
    bool put(Value value) {
        if (mOpen.empty()) {
            result = std::move(value);
        } else if (const auto* list = std::get_if<Value::List>(&mOpen.back().value.data)) {
            (*list)->push_back(std::move(value));
        } else {
            (*std::get<Value::Map>(mOpen.back().value.data))[mOpen.back().key] = std::move(value);
        }
        return true;
    }
    bool open(Value value) {
        if (mOpen.size() == MaxDepth) throw FormatError(mFile + ": nested too deeply");
        mOpen.push_back({std::move(value), {}});
        return true;
    }
    bool close() {
        Value value = std::move(mOpen.back().value);
        mOpen.pop_back();
        return put(std::move(value));
    }

    std::string mFile;
    std::vector<Container> mOpen;  // the containers around the current position
};

Json toTree(const Value& value) {
    if (value.isNull()) return nullptr;
    if (const auto* v = std::get_if<bool>(&value.data)) return *v;
    if (const auto* v = std::get_if<int32_t>(&value.data)) return *v;
    if (const auto* v = std::get_if<int64_t>(&value.data)) return *v;
    if (const auto* v = std::get_if<float>(&value.data)) return *v;
    if (const auto* v = std::get_if<double>(&value.data)) return *v;
    if (const auto* v = std::get_if<std::string>(&value.data)) return *v;
    if (const auto* v = std::get_if<Value::List>(&value.data)) {
        Json list = Json::array();
        for (const Value& item : **v) list.push_back(toTree(item));
        return list;
    }
    if (const auto* v = std::get_if<Value::Map>(&value.data)) {
        Json map = Json::object();
        for (const auto& [name, item] : **v) map[name] = toTree(item);
        return map;
    }
    throwTypeMismatch(value, "number, text, list or map");
}
}  // namespace

Value parseJson(std::string_view text, const std::string& file) {
    Reader reader(file);
    Json::sax_parse(text, &reader, nlohmann::detail::input_format_t::json, true, true);
    return std::move(reader.result);
}

std::string toJson(const Value& value, int indent) {
    return toTree(value).dump(indent, ' ', false, Json::error_handler_t::replace);
}

const Value& memberOf(const Value& map, std::string_view name) {
    static const Value none;
    const auto* members = std::get_if<Value::Map>(&map.data);
    if (!members) return none;
    const auto found = (*members)->find(std::string(name));
    return found == (*members)->end() ? none : found->second;
}

const Args& listOf(const Value& list) {
    static const Args none;
    if (list.isNull()) return none;
    const auto* items = std::get_if<Value::List>(&list.data);
    if (!items) throwTypeMismatch(list, "list");
    return **items;
}

const ValueMap& mapOf(const Value& map) {
    static const ValueMap none;
    if (map.isNull()) return none;
    const auto* members = std::get_if<Value::Map>(&map.data);
    if (!members) throwTypeMismatch(map, "map");
    return **members;
}

double numberOf(const Value& value, double fallback) {
    if (value.isNull()) return fallback;
    if (const auto* v = std::get_if<int64_t>(&value.data)) return static_cast<double>(*v);
    return value.as<double>();
}

std::string textOf(const Value& value, std::string_view fallback) {
    return value.isNull() ? std::string(fallback) : value.as<std::string>();
}

void rejectUnknownKeys(const Value& map, std::initializer_list<std::string_view> known) {
    for (const auto& [key, value] : mapOf(map))
        if (std::ranges::find(known, key) == known.end()) throw FormatError("unknown key \"" + key + "\"");
}
