#pragma once
#include "config/config_table.h"

// Parses the cells of tables, independent of the system's locale. An invalid cell throws a FormatError such as "is not an
// integer": the caller puts the cell in front of this text.

void parseCell(std::string_view cell, column::Int& into);    ///< 0 for an empty cell; ignores surrounding blanks
void parseCell(std::string_view cell, column::Long& into);   ///< like Int
void parseCell(std::string_view cell, column::Float& into);  ///< accepts "1,000.5" and "2e3", but not "inf" and "nan"
void parseCell(std::string_view cell, column::Bool& into);   ///< true for "1" only
void parseCell(std::string_view cell, column::Text& into);   ///< the unchanged cell
void parseCell(std::string_view cell, column::Ints& into);   ///< a JSON list; fractions are rounded, halves to even
void parseCell(std::string_view cell, column::Floats& into);
void parseCell(std::string_view cell, column::Objects& into);
