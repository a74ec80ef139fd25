#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct TableErrors {
    std::vector<std::string> missing;     ///< their names: the game takes them for empty
    std::vector<std::string> unreadable;  ///< one line each: the game cannot start
};
/// Reads the plain tables of a folder into the program's own, in place of what they held.
TableErrors loadTables(const std::string& folder);

/// A cell of the loaded tables, as a broken one is named.
struct CellRef {
    std::string_view table;
    int32_t row;
    std::string_view column;
};
std::string formatError(const CellRef& place, std::string_view what);
/// Adds a line where this row names one of another table that is not there.
void requireRow(std::vector<std::string>& faults, const char* table, int32_t id, const CellRef& from);

/// What the loaded tables need of each other and do not have, one line each: "RelicConfig, row 11, column path: there is
/// no row 5 in RelicConfig".
std::vector<std::string> validateTables();
/// The same for what they name in the bundles that were packed into this folder. Needs a loop.
std::vector<std::string> validateModels(const std::string& out);
/// The part of it that is about a battle: which bullet fits which cast, which skills a monster needs.
void validateBattleTables(std::vector<std::string>& faults);
