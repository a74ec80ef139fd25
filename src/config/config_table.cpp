#include "config/config_table.h"

#include "platform/class_table.h"

std::string ConfigItem::ToString() const {
    std::string text = "{";
    for (const Column& column : columns()) {
        text += ' ';
        text += column.name;
        text += ':';
        column.type->print(reinterpret_cast<const char*>(this) + column.offset, text);
    }
    return text + "}";
}

static const Column& columnOf(const ConfigItem& row, std::string_view name) {
    for (const Column& column : row.columns())
        if (column.name == name) return column;
    throw FormatError("there is no column " + std::string(name));
}

void ConfigBase::add(std::shared_ptr<ConfigItem> row) {
    const Column& first = row->columns().front();  // the id
    const int32_t id = *reinterpret_cast<const int32_t*>(reinterpret_cast<const char*>(row.get()) + first.offset);
    if (!mCfgDict.try_emplace(id, std::move(row)).second) throw FormatError("an id stands there twice");
}

void ConfigBase::InitData(const ConfigRows& rows) {
    for (const auto& cells : rows) {
        auto row = makeRow();
        for (const auto& [name, cell] : *cells) {
            const Column& column = columnOf(*row, name);
            column.type->read(cell.as<std::string>(), reinterpret_cast<char*>(row.get()) + column.offset);
        }
        add(std::move(row));
    }
}

void ConfigBase::load(std::string_view text) {
    std::vector<std::string_view> names;
    const auto split = [](std::string_view line) {
        std::vector<std::string_view> cells;
        for (size_t at = 0; at <= line.size();) {
            const size_t tab = std::min(line.find('\t', at), line.size());
            cells.push_back(line.substr(at, tab - at));
            at = tab + 1;
        }
        return cells;
    };
    for (int number = 0; !text.empty(); ++number) {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || number == 1 || number == 2) continue;
        const auto cells = split(line);
        if (number == 0) {
            names = cells;
            continue;
        }
        auto row = makeRow();
        for (size_t i = 0; i < std::min(cells.size(), names.size()); ++i) {
            const Column& column = columnOf(*row, names[i]);
            column.type->read(cells[i], reinterpret_cast<char*>(row.get()) + column.offset);
        }
        add(std::move(row));
    }
}

static Define<ConfigItem> item("ConfigItem", {{"ToString", &ConfigItem::ToString}});
static Define<ConfigBase> base("ConfigBase", {
    {"fileName", getter(&ConfigBase::fileName, +[](ConfigBase&, const std::string&) {})},
    {"Clear", &ConfigBase::Clear},
    {"InitData", &ConfigBase::InitData},
    {"mCfgDict", &ConfigBase::mCfgDict},
    {"GetConfigItem", method([](ConfigBase& self, int32_t id) {
         const auto found = self.mCfgDict.find(id);
         return found == self.mCfgDict.end() ? nullptr : found->second;
     })},
});
