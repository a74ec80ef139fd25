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

// The base classes of all tables and their rows. The tables themselves are defined in tables/.

/// A list of JSON values, parsed on first access: most lists are never used, and values need more memory than text.
class JsonList {
   public:
    JsonList() = default;
    JsonList(Value::List list) : mData(std::move(list)) {}
    explicit JsonList(std::string text) : mData(std::move(text)) {}  ///< must be a valid JSON list

    const Value::List& list() const;
    explicit operator bool() const { return mData != decltype(mData)(); }  ///< false if the row has no cell for the list
    Args& operator*() const { return *list(); }
    Args* operator->() const { return list().get(); }

   private:
    mutable std::variant<Value::List, std::string> mData;
};

namespace column {
// A text or list is absent if its row has no cell for it. An empty cell gives an empty text.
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
/// The type of a column: how its cells are parsed, printed and passed to scripts.
struct ColumnType {
    const std::type_info* type;                            ///< type of the row's member
    void (*read)(std::string_view cell, void* field);      ///< throws a FormatError, see cell_parser.h
    void (*print)(const void* field, std::string& into);
    const FieldType* scriptType;                           ///< how scripts read and write the member
};
/// A column: its name in the file, and the member of the row that has its value.
struct Column {
    const char* name;
    const ColumnType* type;
    size_t offset;  ///< of the member in its row

    void* addressIn(ConfigItem& row) const { return reinterpret_cast<char*>(&row) + offset; }
    const void* addressIn(const ConfigItem& row) const { return reinterpret_cast<const char*>(&row) + offset; }
    /// Returns the row's value, or null if the column has another type than T.
    template <class T>
    const T* get(const ConfigItem& row) const {
        return *type->type == typeid(T) ? static_cast<const T*>(addressIn(row)) : nullptr;
    }
};

/// The base class of the rows of all tables. Store a row as `RecordPtr<Row>`.
class ConfigItem : public Object {
   public:
    virtual std::span<const Column> columns() const = 0;  ///< the id first
    std::string ToString() const;                         ///< "{ id:1 exp:100}"
};

/// Rows as maps from column name to cell text, as scripts pass them.
using ConfigRows = std::vector<std::shared_ptr<ValueMap>>;

/// The rows of a table by id, in the order of the file. A vector instead of the map's usual deque halves the time of a
/// look-up.
using Rows = tsl::ordered_map<int32_t, std::shared_ptr<ConfigItem>, std::hash<int32_t>, std::equal_to<int32_t>,
                              std::allocator<std::pair<int32_t, std::shared_ptr<ConfigItem>>>,
                              std::vector<std::pair<int32_t, std::shared_ptr<ConfigItem>>>>;
/// The rows of a table as scripts see them. Scripts may change them, but rows of other tables are rejected.
class RowMap : public Rows {
   public:
    void put(int32_t id, std::shared_ptr<ConfigItem> row);
    void replace(const Rows& rows);

   private:
    friend class ConfigBase;
    const Column* mFirstColumn = nullptr;  ///< identifies the type of the rows
};

/// The result of a look-up, empty if the table has no such row. Valid until the end of the frame, even if a script removes or
/// replaces the row. To keep a row, store it as `RecordPtr<Row>`.
template <class Row>
class RowRef {
   public:
    explicit RowRef(const std::shared_ptr<ConfigItem>* row) : mRow(row) {}
    explicit operator bool() const { return mRow != nullptr; }
    const Row* get() const { return mRow ? static_cast<const Row*>(mRow->get()) : nullptr; }
    const Row* operator->() const {
        if (!mRow) throw NullReference("the table has no such row");
        return static_cast<const Row*>(mRow->get());
    }
    const Row& operator*() const { return *operator->(); }
    operator std::shared_ptr<Row>() const { return mRow ? std::static_pointer_cast<Row>(*mRow) : nullptr; }

   private:
    const std::shared_ptr<ConfigItem>* mRow;  // in the table
};

/// The base class of all tables.
class ConfigBase : public Object {
   public:
    RowMap mCfgDict;

    virtual std::string fileName() const = 0;
    void Clear() { mCfgDict.replace({}); }
    /// Adds rows. An invalid cell throws a FormatError that names table, row, column and cell; the rows before it stay.
    void InitData(const ConfigRows& rows);
    /// Adds the rows of a file; throws like `InitData`. Line 1 has the column names; lines 2 and 3, types and explanations
    /// for readers, are skipped; each further line is a row with tabs between the cells. Cells are not trimmed; empty lines
    /// and cells beyond the last column are ignored.
    void load(std::string_view text);

   protected:
    void setColumns(std::span<const Column> columns) {
        mColumns = columns;
        mCfgDict.mFirstColumn = columns.data();
    }
    /// Rows that are added together share a block of memory, which is freed with the last of them.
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

/// The table T with rows of type `Row`. Define tables with CONFIG_TABLE.
template <class T, class Row>
class ConfigTable : public SingletonBase<T, ConfigBase> {
   public:
    ConfigTable() { this->setColumns(Row::allColumns()); }
    RowRef<Row> GetConfigItem(int32_t id) const { return RowRef<Row>(this->find(id)); }
    /// All rows in the order of the file, as `RowRef`: for (const auto row : RelicConfig::GetInstance().rows())
    auto rows() const {
        return std::views::transform(this->mCfgDict, [](const auto& entry) { return RowRef<Row>(&entry.second); });
    }

   protected:
    void allocateRows(size_t rows) override {
        mRowBlock.reset(new Row[rows], [](Row* block) { releaseLater(std::unique_ptr<Row[]>(block)); });
        mUsedRows = 0;
    }
    std::shared_ptr<ConfigItem> nextRow() override { return {mRowBlock, &mRowBlock[mUsedRows++]}; }
    void releaseRows() override { mRowBlock.reset(); }

   private:
    std::shared_ptr<Row[]> mRowBlock;  // null except while rows are added
    size_t mUsedRows = 0;
};

/// Defines a table and its row type from the list `Table##_COLUMNS`. Members, parsing, text form (in the order of the
/// list) and script bindings are generated from that list.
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
