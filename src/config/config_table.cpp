#include "config/config_table.h"

#include <fmt/format.h>

#include <algorithm>
#include <cstddef>

#include "platform/class_binding.h"

std::string ConfigItem::ToString() const {
    std::string text = "{";
    for (const Column& column : columns()) {
        text += ' ';
        text += column.name;
        text += ':';
        column.type->print(column.addressIn(*this), text);
    }
    return text + "}";
}

// ------------------------------------------------------------------ RowMap

void RowMap::put(int32_t id, std::shared_ptr<ConfigItem> row) {
    if (!row || row->columns().data() != mFirstColumn) throw CastError("the row belongs to another table");
    (*this)[id] = std::move(row);
}

void RowMap::replace(const Rows& rows) {
    RowMap checked;
    checked.mFirstColumn = mFirstColumn;
    for (const auto& [id, row] : rows) checked.put(id, row);
    releaseLater(std::exchange(*this, std::move(checked)));
}

// ------------------------------------------------------------------ loading

struct ConfigBase::Cell {
    std::string_view name, text;
    const Column* column;  ///< null for an unknown column, which is an error once a row has a cell for it
    size_t duplicate = 0;  ///< index of the next column of this name, whose cell replaces this one; 0 for none
};

const Column* ConfigBase::columnOf(std::string_view name) const {
    const auto found = std::ranges::find(mColumns, name, &Column::name);
    return found == mColumns.end() ? nullptr : &*found;
}

/// Shortens a cell for the log and makes visible what some editors add: byte order marks and carriage returns.
static std::string printable(std::string_view cell) {
    constexpr size_t MaxLength = 60;
    constexpr std::string_view ByteOrderMark = "\uFEFF";
    size_t end = std::min(cell.size(), MaxLength);
    while (end > 0 && end < cell.size() && (cell[end] & 0xC0) == 0x80) --end;  // not inside a UTF-8 character
    std::string text;
    if (cell.starts_with(ByteOrderMark)) text = "\\uFEFF";
    for (const char c : cell.substr(0, end).substr(text.empty() ? 0 : ByteOrderMark.size())) {
        if (c == '\r')
            text += "\\r";
        else
            text += c;
    }
    return text + (end < cell.size() ? "..." : "");
}

template <class Add>
void ConfigBase::addRows(size_t maxRows, Add add) {
    struct RowBlockGuard {
        ConfigBase& table;
        ~RowBlockGuard() { table.releaseRows(); }
    } const guard{*this};
    allocateRows(maxRows);
    withMovableItems<RowMap>(&mCfgDict).reserve(mCfgDict.size() + maxRows);
    add();
}

void ConfigBase::addRow(std::span<const Cell> cells) {
    auto row = nextRow();
    for (const Cell& cell : cells) {
        if (cell.duplicate && cell.duplicate < cells.size()) continue;
        try {
            if (!cell.column) throw FormatError("is in an unknown column");
            cell.column->type->read(cell.text, cell.column->addressIn(*row));
        } catch (const FormatError& error) {
            const auto id = std::ranges::find(cells, "id", &Cell::name);
            throw FormatError(fmt::format("{}, row {}, column {}: \"{}\" {}", fileName(),
                                          id == cells.end() ? "without id" : printable(id->text), printable(cell.name),
                                          printable(cell.text), error.what()));
        }
    }
    const int32_t id = *mColumns.front().get<column::Int>(*row);
    if (!mCfgDict.try_emplace(id, std::move(row)).second)
        throw FormatError(fmt::format("{}, row {}, column id: a row with this id exists already", fileName(), id));
}

void ConfigBase::InitData(const ConfigRows& rows) {
    addRows(rows.size(), [&] {
        std::vector<Cell> cells;
        for (const auto& row : rows) {
            if (!row) throw FormatError(fileName() + ": a row is null");
            cells.clear();
            for (const auto& [name, text] : *row) {
                const auto* cell = std::get_if<std::string>(&text.data);
                if (!cell) throw FormatError(fmt::format("{}, column {}: a cell must be a string", fileName(), name));
                cells.push_back({name, *cell, columnOf(name)});
            }
            addRow(cells);
        }
    });
}

/// Calls `callback` with the index and the text of each cell of a line, including empty ones.
template <class Callback>
static void forEachCell(std::string_view line, Callback callback) {
    for (size_t at = 0, i = 0; at <= line.size(); ++i) {
        const size_t end = std::min(line.find('\t', at), line.size());
        callback(i, line.substr(at, end - at));
        at = end + 1;
    }
}

void ConfigBase::load(std::string_view text) {
    std::vector<Cell> cells;  // the columns of the file, with the cells of the current row
    const auto parseLine = [&](std::string_view line, int number) {
        if (line.empty() || number == 1 || number == 2) return;
        if (number == 0) return forEachCell(line, [&](size_t i, std::string_view name) {
            for (Cell& earlier : cells)
                if (earlier.name == name && !earlier.duplicate) earlier.duplicate = i;
            cells.push_back({name, {}, columnOf(name)});
        });
        size_t count = 0;
        forEachCell(line, [&](size_t i, std::string_view cell) {
            if (i < cells.size()) cells[count++].text = cell;
        });
        addRow(std::span(cells).first(count));
    };
    const auto lineBreaks = static_cast<size_t>(std::ranges::count(text, '\n'));
    addRows(std::max(lineBreaks, size_t{2}) - 2, [&] {  // at most: one line more than line breaks, of which three are not rows
        for (int number = 0; !text.empty(); ++number) {
            const std::string_view line = text.substr(0, text.find('\n'));
            text.remove_prefix(std::min(line.size() + 1, text.size()));
            parseLine(line, number);
        }
    });
}

// ------------------------------------------------------------------ script bindings

using RowConverter = Converter<std::shared_ptr<ConfigItem>>;

/// The access of scripts to a table's rows; `all` points to the RowMap.
static const CollectionType rowCollection{
    .type = typeid(RowMap),
    .isMap = true,
    .count = [](const void* all) { return static_cast<const RowMap*>(all)->size(); },
    .pushAt = [](lua_State* L, void* all, size_t i) {
        const auto& [id, row] = *static_cast<RowMap*>(all)->nth(i);
        lua_pushinteger(L, id);
        RowConverter::push(L, row);
    },
    .find = [](lua_State* L, void* all, int key) {
        const RowMap& rows = *static_cast<RowMap*>(all);
        const auto found = Converter<int32_t>::fits(L, key) ? rows.find(Converter<int32_t>::get(L, key)) : rows.end();
        if (found != rows.end()) RowConverter::push(L, found->second);
        return found != rows.end();
    },
    .set = [](lua_State* L, void* all, int key, int value) {
        auto row = RowConverter::get(L, value);
        withMovableItems<RowMap>(all).put(Converter<int32_t>::get(L, key), std::move(row));
    },
    .remove = [](lua_State* L, void* all, int key) {
        return Converter<int32_t>::fits(L, key) && withMovableItems<RowMap>(all).erase(Converter<int32_t>::get(L, key)) > 0;
    },
    .contains = [](lua_State* L, void* all, int key) {
        return Converter<int32_t>::fits(L, key) && static_cast<RowMap*>(all)->contains(Converter<int32_t>::get(L, key));
    },
    .clear = [](void* all) { static_cast<RowMap*>(all)->replace({}); },
};
static const FieldType rowsField{
    [](lua_State* L, void* field, int owner) { pushCollection(L, rowCollection, field, {}, owner); },
    [](lua_State* L, int i, void* field) {
        Rows rows;
        if (const void* all = toCollection(L, i, typeid(RowMap)))
            rows = *static_cast<const RowMap*>(all);
        else
            for (const auto& [id, row] : Converter<OrderedMap<int32_t, std::shared_ptr<ConfigItem>>>::get(L, i)) rows[id] = row;
        static_cast<RowMap*>(field)->replace(rows);
    }};

#pragma GCC diagnostic ignored "-Winvalid-offsetof"  // g++ supports offsetof for classes with a base class
static ClassBinding<ConfigItem> item("ConfigItem", {{"ToString", &ConfigItem::ToString}});
static ClassBinding<ConfigBase> base("ConfigBase", {
    {"fileName", property(&ConfigBase::fileName, +[](ConfigBase&, const std::string&) {})},  // assigning it has no effect
    {"Clear", &ConfigBase::Clear},
    {"InitData", &ConfigBase::InitData},
    {"mCfgDict", rowsField, offsetof(ConfigBase, mCfgDict)},
    {"GetConfigItem", method([](ConfigBase& self, int32_t id) {
         const auto found = self.mCfgDict.find(id);
         return found == self.mCfgDict.end() ? nullptr : found->second;
     })},
});
