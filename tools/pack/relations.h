#pragma once
#include <string>
#include <vector>

struct TableFaults {
    std::vector<std::string> missing;     ///< their names: the game takes them for empty
    std::vector<std::string> unreadable;  ///< one line each: the game cannot start
};
/// Reads the plain tables of a folder into the program's own, in place of what they held.
TableFaults loadTables(const std::string& folder);

/// What the loaded tables need of each other and do not have, one line each: "RelicConfig, row 11, column path: there is
/// no row 5 in RelicConfig".
std::vector<std::string> brokenRelations();
