#pragma once
#include <memory>
#include <optional>
#include <ranges>
#include <span>
#include <string>
#include <string_view>
#include <typeinfo>
#include <variant>
#include <vector>

#include "foundation/singleton.h"
#include "platform/value.h"

// What every table of the game's data is made of. The tables themselves stand in tables.h.

/// A list of JSON values. Values take many times the room of their text, and most lists are never looked at: a row keeps
/// the text until somebody does.
class JsonList {
   public:
    JsonList() = default;
    JsonList(Value::List list) : mData(std::move(list)) {}
    explicit JsonList(std::string text) : mData(std::move(text)) {}  ///< of a list, and nothing else

    const Value::List& list() const;
    explicit operator bool() const { return mData != decltype(mData)(); }
    Args& operator*() const { return *list(); }
    Args* operator->() const { return list().get(); }

   private:
    mutable std::variant<Value::List, std::string> mData;
};

namespace column {
// A text or list is absent when its row had no cell for it, which is not the same as empty.
using Int = int32_t;
using Long = int64_t;
using Float = float;
using Bool = bool;
using Text = std::optional<std::string>;
using Ints = std::shared_ptr<std::vector<int32_t>>;
using Floats = std::shared_ptr<std::vector<float>>;
using Objects = JsonList;
}  // namespace column

class ConfigItem;
struct FieldType;
/// How one kind of cell is read, printed and handed to scripts.
struct ColumnType {
    const std::type_info* type;                            ///< of the row's member
    void (*read)(std::string_view cell, void* field);      ///< throws a FormatError that says what the cell is not
    void (*print)(const void* field, std::string& into);
    const FieldType* field;
};
struct Column {
    const char* name;
    const ColumnType* type;
    size_t offset;  ///< of the member within its row

    void* addressIn(ConfigItem& row) const { return reinterpret_cast<char*>(&row) + offset; }
    const void* addressIn(const ConfigItem& row) const { return reinterpret_cast<const char*>(&row) + offset; }
    /// The row's value, null when this column holds no T.
    template <class T>
    const T* get(const ConfigItem& row) const {
        return *type->type == typeid(T) ? static_cast<const T*>(addressIn(row)) : nullptr;
    }
};

/// A row of a table. Whoever keeps one has a `RecordPtr<Row>`.
class ConfigItem : public Object {
   public:
    virtual std::span<const Column> columns() const = 0;  ///< the id first
    std::string ToString() const;                         ///< "{ id:1 exp:100}"
};

/// Rows as maps from column name to cell text, the form in which scripts hand them over.
using ConfigRows = std::vector<std::shared_ptr<ValueMap>>;

/// The rows of one table by id, in the file's order. In one piece, which halves the time of a look-up.
using Rows = tsl::ordered_map<int32_t, std::shared_ptr<ConfigItem>, std::hash<int32_t>, std::equal_to<int32_t>,
                              std::allocator<std::pair<int32_t, std::shared_ptr<ConfigItem>>>,
                              std::vector<std::pair<int32_t, std::shared_ptr<ConfigItem>>>>;
/// Scripts may change it, but it takes no rows of other tables from them.
class RowMap : public Rows {
   public:
    void put(int32_t id, std::shared_ptr<ConfigItem> row);
    void replace(const Rows& rows);

   private:
    friend class ConfigBase;
    const Column* mFirstColumn = nullptr;  ///< tells the kinds of rows apart
};

/// What a look-up gives: empty without such a row. It is good as long as the table stays as it is; whoever keeps a row
/// stores it as `RecordPtr<Row>`.
template <class Row>
class RowRef {
   public:
    explicit RowRef(const std::shared_ptr<ConfigItem>* place) : mRow(place) {}
    explicit operator bool() const { return mRow != nullptr; }
    const Row* get() const { return mRow ? static_cast<const Row*>(mRow->get()) : nullptr; }
    const Row* operator->() const {
        if (!mRow) throw NullReference("there is no such row");
        return get();
    }
    const Row& operator*() const { return *operator->(); }
    operator std::shared_ptr<Row>() const { return mRow ? std::static_pointer_cast<Row>(*mRow) : nullptr; }

   private:
    const std::shared_ptr<ConfigItem>* mRow;
};

/// One table, whatever its rows are.
class ConfigBase : public Object {
   public:
    RowMap mCfgDict;

    virtual std::string fileName() const = 0;
    void Clear() { mCfgDict.clear(); }
    /// Adds rows. What cannot be read throws a FormatError that names table, row, column and cell; the rows before it
    /// stay.
    void InitData(const ConfigRows& rows);
    /// The same straight from a file's text: a line of names, two lines that are skipped, a line for each row. Empty
    /// lines do not count, nothing is trimmed, cells beyond the last name are left out.
    void load(std::string_view text);

   protected:
    void setColumns(std::span<const Column> columns) {
        mColumns = columns;
        mCfgDict.mFirstColumn = columns.data();
    }
    /// Rows that come together stand in one piece of memory, which lasts as long as any of them.
    virtual void allocateRows(size_t rows) = 0;
    virtual std::shared_ptr<ConfigItem> nextRow() = 0;
    virtual void releaseRows() = 0;
    const std::shared_ptr<ConfigItem>* find(int32_t id) const {
        const auto found = mCfgDict.find(id);
        return found == mCfgDict.end() ? nullptr : &found->second;
    }

   private:
    struct Cell;
    template <class Add>
    void addRows(size_t maxRows, Add add);
    void addRow(std::span<const Cell> cells);
    const Column* columnOf(std::string_view name) const;

    std::span<const Column> mColumns;
};

template <class T, class Row>
class ConfigTable : public SingletonBase<T, ConfigBase> {
   public:
    ConfigTable() { this->setColumns(Row::allColumns()); }
    RowRef<Row> GetConfigItem(int32_t id) const { return RowRef<Row>(this->find(id)); }
    /// All of them in the file's order, as look-params give them: for (const auto row : RelicConfig::GetInstance().rows())
    auto rows() const {
        return std::views::transform(this->mCfgDict, [](const auto& entry) { return RowRef<Row>(&entry.second); });
    }

   protected:
    void allocateRows(size_t rows) override {
        mRowBlock = std::make_shared<Row[]>(rows);
        mUsedRows = 0;
    }
    std::shared_ptr<ConfigItem> nextRow() override { return {mRowBlock, &mRowBlock[mUsedRows++]}; }
    void releaseRows() override { mRowBlock.reset(); }

   private:
    std::shared_ptr<Row[]> mRowBlock;  // while rows are added
    size_t mUsedRows = 0;
};

/// A table and its rows, from one list of columns in the order of a row's text form. Members, reading, text form and the
/// access of scripts all come from that list.
#define CONFIG_TABLE(Table, Row)                                                  \
    struct Row : ConfigItem {                                                     \
        Table##_COLUMNS(CONFIG_FIELD)                                             \
        static std::span<const Column> allColumns();                              \
        std::span<const Column> columns() const override { return allColumns(); } \
    };                                                                            \
    struct Table : ConfigTable<Table, Row> {                                      \
        std::string fileName() const override { return #Table; }                  \
    };
#define CONFIG_FIELD(Type, name) column::Type name{};
