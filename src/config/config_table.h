#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/singleton.h"
#include "platform/value.h"

// What every table of the game's data is made of. The tables themselves stand in tables.h.

namespace column {
// A text or list is absent when its row had no cell for it, which is not the same as empty.
using Int = int32_t;
using Long = int64_t;
using Float = float;
using Bool = bool;
using Text = std::optional<std::string>;
using Ints = std::shared_ptr<std::vector<int32_t>>;
using Floats = std::shared_ptr<std::vector<float>>;
using Objects = std::shared_ptr<Args>;
}  // namespace column

struct FieldType;
/// How one kind of cell is read, printed and handed to scripts.
struct ColumnType {
    void (*read)(std::string_view cell, void* field);  ///< throws a FormatError that says what is wrong
    void (*print)(const void* field, std::string& into);
    const FieldType* field;
};
struct Column {
    const char* name;
    const ColumnType* type;
    size_t offset;  ///< of the member within its row
};

/// A row of a table. Whoever keeps one copies the `shared_ptr`.
class ConfigItem : public Object {
   public:
    virtual std::span<const Column> columns() const = 0;
    std::string ToString() const;  ///< "{ id:1 exp:100}"
};

/// Rows as maps from column name to cell text, the form in which scripts hand them over.
using ConfigRows = std::vector<std::shared_ptr<ValueMap>>;

/// What a look-up gives: empty without such a row. It is good as long as the table stays as it is; whoever keeps a row
/// stores it as `std::shared_ptr<Row>`.
template <class Row>
class RowRef {
   public:
    explicit RowRef(const std::shared_ptr<ConfigItem>* place) : mPlace(place) {}
    explicit operator bool() const { return mPlace != nullptr; }
    const Row* get() const { return mPlace ? static_cast<const Row*>(mPlace->get()) : nullptr; }
    const Row* operator->() const {
        if (!mPlace) throw NullReference("there is no such row");
        return get();
    }
    const Row& operator*() const { return *operator->(); }
    operator std::shared_ptr<Row>() const { return mPlace ? std::static_pointer_cast<Row>(*mPlace) : nullptr; }

   private:
    const std::shared_ptr<ConfigItem>* mPlace;
};

/// One table, whatever its rows are.
class ConfigBase : public Object {
   public:
    OrderedMap<int32_t, std::shared_ptr<ConfigItem>> mCfgDict;  ///< in the file's order

    virtual std::string fileName() const = 0;
    void Clear() { mCfgDict.clear(); }
    /// Adds rows; a bad cell or a repeated id throws, and what came before it stays.
    void InitData(const ConfigRows& rows);
    /// The same straight from a file's text: a line of names, two lines that are skipped, a line for each row.
    void load(std::string_view text);

   protected:
    virtual std::shared_ptr<ConfigItem> makeRow() const = 0;
    const std::shared_ptr<ConfigItem>* find(int32_t id) const {
        const auto found = mCfgDict.find(id);
        return found == mCfgDict.end() ? nullptr : &found->second;
    }

   private:
    void add(std::shared_ptr<ConfigItem> row);
};

template <class T, class Row>
class ConfigTable : public SingletonBase<T, ConfigBase> {
   public:
    RowRef<Row> GetConfigItem(int32_t id) const { return RowRef<Row>(this->find(id)); }

   protected:
    std::shared_ptr<ConfigItem> makeRow() const override { return std::make_shared<Row>(); }
};
