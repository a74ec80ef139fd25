#include "config/tables.h"

#include <charconv>
#include <cstddef>

#include "platform/class_table.h"
#include "platform/json.h"

namespace {
template <class T>
void readNumber(std::string_view cell, T& into) {
    if (cell.empty()) return;
    const auto [end, error] = std::from_chars(cell.data(), cell.data() + cell.size(), into);
    if (error != std::errc() || end != cell.data() + cell.size()) throw FormatError("no number");
}
void readCell(std::string_view cell, int32_t& into) { readNumber(cell, into); }
void readCell(std::string_view cell, int64_t& into) { readNumber(cell, into); }
void readCell(std::string_view cell, float& into) { readNumber(cell, into); }
void readCell(std::string_view cell, bool& into) { into = cell == "1"; }
void readCell(std::string_view cell, column::Text& into) { into = std::string(cell); }
template <class T>
void readCell(std::string_view cell, std::shared_ptr<std::vector<T>>& into) {
    const Value all = parseJson(cell, "list");
    into = std::make_shared<std::vector<T>>();
    for (const Value& item : all.as<Value::List>() ? *all.as<Value::List>() : Args()) {
        if constexpr (std::is_same_v<T, Value>)
            into->push_back(item);
        else
            into->push_back(static_cast<T>(numberOf(item)));
    }
}

template <class T>
void printCell(const T& value, std::string& into) {
    if constexpr (std::is_same_v<T, column::Text>)
        into += value.value_or("");
    else if constexpr (std::is_arithmetic_v<T>)
        into += toText(Value(value));
    else if (value)
        into += "list";
}

template <class T>
constexpr ColumnType columnType{
    [](std::string_view cell, void* field) { readCell(cell, *static_cast<T*>(field)); },
    [](const void* field, std::string& into) { printCell(*static_cast<const T*>(field), into); }, &fieldType<T>};
}  // namespace

#pragma GCC diagnostic ignored "-Winvalid-offsetof"  // rows have a base class, and g++ lays them out plainly
#define COLUMN(Type, name) {#name, &columnType<column::Type>, offsetof(Self, name)},
#define TABLE(Table, Row)                                          \
    std::span<const Column> Row::columns() const {                 \
        using Self = Row;                                          \
        static constexpr Column all[] = {Table##_COLUMNS(COLUMN)}; \
        return all;                                                \
    }
CONFIG_TABLES(TABLE)
#undef TABLE
#undef COLUMN

OrderedMap<std::string, ConfigBase*>& ConfigRes::configRes() {
    static OrderedMap<std::string, ConfigBase*> all;
    return all;
}

void ConfigRes::CreateConfigRes() {
#define TABLE(Table, Row) configRes()[#Table] = &Table::GetInstance();
    CONFIG_TABLES(TABLE)
#undef TABLE
}

static std::vector<Member> membersOf(const ConfigItem& row) {
    std::vector<Member> members;
    for (const Column& column : row.columns())
        members.emplace_back(column.name, *column.type->field, static_cast<ptrdiff_t>(column.offset));
    return members;
}
#define TABLE(Table, Row)                                               \
    static Define<Row, ConfigItem> define##Row(#Row, membersOf(Row())); \
    static Define<Table, ConfigBase> define##Table(#Table, {{"GetInstance", getter(&Table::GetInstance)}});
CONFIG_TABLES(TABLE)
