#pragma once
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

struct TableErrors {
    std::vector<std::string> missing;     ///< names of tables without a file; the game uses empty ones instead
    std::vector<std::string> unreadable;  ///< errors that prevent the game from starting
    std::vector<std::string> warnings;    ///< rows and encodings that are probably mistakes
};
/// Loads the tables of a folder into the global tables, such as `ItemConfig::GetInstance()`.
TableErrors loadTables(const std::string& folder);

/// Names a cell of the loaded tables in an error.
struct CellRef {
    std::string_view table;
    int32_t row;
    std::string_view column;
};
std::string formatError(const CellRef& cell, std::string_view message);
/// Runs the check of a cell. An exception means that the cell contains another kind of values: adds the error `expected`.
template <class Check>
void checkCell(std::vector<std::string>& errors, const CellRef& cell, std::string_view expected, Check check) {
    try {
        check();
    } catch (const std::runtime_error&) {
        errors.push_back(formatError(cell, expected));
    }
}
/// Adds an error if `table` has no row with this id. `from` is the cell that refers to it.
void requireRow(std::vector<std::string>& errors, const char* table, int32_t id, const CellRef& from);

/// A row that the program uses by its id.
struct RequiredRow {
    const char* table;
    int32_t id;
};
void requireRows(std::vector<std::string>& errors, std::span<const RequiredRow> rows);  ///< adds an error for each missing row

/// Checks the references between the loaded tables and returns an error for each invalid cell: "RelicConfig, row 11, column path:
/// there is no row 5 in RelicConfig".
std::vector<std::string> validateTables();
/// Checks that the built content in the folder `out` has the assets that the tables name, and that the models of bullets can hit
/// their targets. Needs a `Loop`.
std::vector<std::string> validateModels(const std::string& out);
/// Checks the tables of the battle, as a part of `validateTables`: whether bullets fit the skills that fire them, and so on.
void validateBattleTables(std::vector<std::string>& errors);
