#pragma once
#include <string>
#include <vector>

/// Reads the plain tables of a folder into the program's own, in place of what they held. Gives one line for each that
/// is missing or cannot be read.
std::vector<std::string> loadTables(const std::string& folder);

/// What the loaded tables need of each other and do not have, one line each: "RelicConfig, row 11, column path: there is
/// no row 5 in RelicConfig".
std::vector<std::string> brokenRelations();
